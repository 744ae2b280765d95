import type { DocumentText } from './attachment_store';
import { findAnnotations, joinText } from './pdf_entries';
import { isPicture } from './pdf_pictures';

/** More than any model has room for. */
const MOST_CHARACTERS = 8_000_000;

/** Fonts that were read stay in memory until they are put away, and to read them anew takes long. */
const MUCH_MEMORY = 500_000_000;
const PAGES_AT_A_STRETCH = 20;

/** Some signs stand in files as others that only look the same. */
const LOOKALIKES = /[\u2e80-\u2fdf\ufb00-\ufb06]/g;

/** A scan has no more words than a stamp. */
const FEW_CHARACTERS = 200;
/** To look for pictures in a drawing of a million lines would take a gigabyte. */
const MARKS_OF_PICTURES = ['/Subtype/Image', '/Subtype /Image'];

export const isPdf = ({ name, mime_type: type }: { name: string; mime_type?: string }): boolean =>
  type === 'application/pdf' || /\.pdf$/i.test(name);

/** The library asks for a table when a document needs one. They are large, too. */
class CharacterTables {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const { readCharacterTable } = await import('./character_tables');
    return readCharacterTable(filename);
  }
}

export async function drawText(bytes: Buffer, signal: AbortSignal): Promise<DocumentText> {
  // The library is large, and most starts of the daemon never need it. Its versions after 1.7 need Node 22.
  const { getDocumentProxy, getResolvedPDFJS } = await import('unpdf');
  let document: Awaited<ReturnType<typeof getDocumentProxy>>;
  try {
    document = await getDocumentProxy(new Uint8Array(bytes), {
      verbosity: 0,
      maxImageSize: 0,
      BinaryDataFactory: CharacterTables,
    });
  } catch {
    return { text: '', pages: 0 };
  }
  const texts: string[] = [];
  let length = 0;
  const stamps: string[] = [];
  const hasPictures = MARKS_OF_PICTURES.some((mark) => bytes.includes(mark));
  try {
    const library = await getResolvedPDFJS();
    const annotations = await findAnnotations(document, library);
    for (let number = 1; number <= document.numPages && length < MOST_CHARACTERS; number += 1) {
      signal.throwIfAborted();
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      const printed = items.map((item) => ('str' in item ? item.str : '')).join('');
      if (
        hasPictures &&
        printed.length < FEW_CHARACTERS &&
        (await isPicture(page, library).catch(() => false))
      )
        stamps.push(printed.replace(/[\d\s]/g, ''));
      const text = joinText(page, items, annotations.get(number - 1) ?? []);
      length += text.length;
      texts.push(text.replace(LOOKALIKES, (sign) => sign.normalize('NFKC')));
      page.cleanup();
      if (number % PAGES_AT_A_STRETCH === 0 && process.memoryUsage.rss() > MUCH_MEMORY)
        await document.cleanup();
    }
  } catch (error) {
    signal.throwIfAborted();
    // The pages before a damaged one are worth having.
    console.error(error);
  } finally {
    await document.destroy();
  }
  // Slides may have a picture behind them, too, but words of their own.
  const isScan = (stamp: string) =>
    stamp === '' || document.numPages === 1 || stamps.indexOf(stamp) !== stamps.lastIndexOf(stamp);
  const picturePages = stamps.filter(isScan).length;
  return { text: texts.join('\n\n').trim(), pages: document.numPages, picturePages };
}
