import type { AttachmentStore, DocumentText } from './attachment_store';
import { findAnnotations, joinText } from './pdf_entries';

/** More than any model has room for. */
const MOST_CHARACTERS = 8_000_000;

/** Some signs stand in files as others that only look the same. */
const LOOKALIKES = /[\u2e80-\u2fdf\ufb00-\ufb06]/g;

export const isPdf = ({ name, mime_type: type }: { name: string; mime_type: string }): boolean =>
  type === 'application/pdf' || /\.pdf$/i.test(name);

/** The library asks for a table when a document needs one. They are large, too. */
class CharacterTables {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const { readCharacterTable } = await import('./character_tables');
    return readCharacterTable(filename);
  }
}

export async function drawText(bytes: Uint8Array, signal: AbortSignal): Promise<DocumentText> {
  // The library is large, and most starts of the daemon never need it. Its versions after 1.7 need Node 22.
  const { getDocumentProxy, getResolvedPDFJS } = await import('unpdf');
  let document: Awaited<ReturnType<typeof getDocumentProxy>>;
  try {
    document = await getDocumentProxy(new Uint8Array(bytes), {
      verbosity: 0,
      BinaryDataFactory: CharacterTables,
    });
  } catch {
    return { text: '', pages: 0 };
  }
  const texts: string[] = [];
  let length = 0;
  try {
    const annotations = await findAnnotations(document, await getResolvedPDFJS());
    for (let number = 1; number <= document.numPages && length < MOST_CHARACTERS; number += 1) {
      signal.throwIfAborted();
      const page = await document.getPage(number);
      const { items } = await page.getTextContent();
      const text = joinText(page, items, annotations.get(number - 1) ?? []);
      length += text.length;
      texts.push(text.replace(LOOKALIKES, (sign) => sign.normalize('NFKC')));
      page.cleanup();
    }
  } catch (error) {
    signal.throwIfAborted();
    // The pages before a damaged one are worth having.
    console.error(error);
  } finally {
    await document.destroy();
  }
  return { text: texts.join('\n\n').trim(), pages: document.numPages };
}

/** Draws the text out of those attachments that are PDFs, once for each. */
export async function readPdfs(
  attachments: AttachmentStore,
  sessionId: string,
  ids: readonly string[],
  signal: AbortSignal,
): Promise<void> {
  for (const id of ids) {
    const record = attachments.find(sessionId, id);
    if (!record || !isPdf(record) || attachments.textOf(sessionId, id)) continue;
    attachments.keepText(sessionId, id, await drawText(attachments.read(sessionId, id), signal));
  }
}
