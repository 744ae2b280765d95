import { decodeText } from '../../shared/text_decoding';
import { getPage } from '../data/page';

/** The text of a file as models are given it; of what is none, the signs that can be read. */
export async function readFileText(file: Blob): Promise<string> {
  const decoded = decodeText(new Uint8Array(await file.arrayBuffer()), getPage()?.navigator.language);
  return decoded ? decoded.text.replace(/^\ufeff/, '') : file.text();
}
