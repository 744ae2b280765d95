import { decodeText } from '../../shared/text_decoding';
import { getPage } from '../data/page';

/** The text of a file as models are given it; null when it holds none. */
export async function findFileText(file: Blob): Promise<string | null> {
  const decoded = decodeText(new Uint8Array(await file.arrayBuffer()), getPage()?.navigator.language);
  return decoded ? decoded.text.replace(/^\ufeff/, '') : null;
}

/** The same; of what is no text, the signs that can be read. */
export const readFileText = async (file: Blob): Promise<string> => (await findFileText(file)) ?? file.text();
