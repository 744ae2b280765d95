import { findRequest } from './bridge_operation';
import { getPage } from './page';

export async function writeClipboardText(text: string): Promise<void> {
  const write = findRequest('writeClipboardText');
  if (write) return write(text);
  const clipboard = getPage()?.navigator.clipboard;
  if (!clipboard?.writeText) throw new Error('Clipboard write not available');
  return clipboard.writeText(text);
}

/** Beside the text goes what it looks like, for programs that take it. */
export async function writeClipboardContent(text: string, html: string): Promise<void> {
  const typed = (type: string, content: string) => [type, new Blob([content], { type })] as const;
  const item = Object.fromEntries([typed('text/plain', text), typed('text/html', html)]);
  try {
    await navigator.clipboard.write([new ClipboardItem(item)]);
  } catch {
    await writeClipboardText(text);
  }
}

/** Takes the bytes of a PNG image; answers whether they are on the clipboard now. */
export async function writeClipboardImage(bytes: Uint8Array<ArrayBuffer>): Promise<boolean> {
  try {
    const write = findRequest('writeClipboardImage');
    if (write) return await write(bytes);
    const clipboard = getPage()?.navigator.clipboard;
    if (!clipboard?.write) return false;
    await clipboard.write([new ClipboardItem({ 'image/png': new Blob([bytes], { type: 'image/png' }) })]);
    return true;
  } catch {
    return false;
  }
}

/** Opens an address outside the application. */
export async function openDesktopExternalUrl(address: string): Promise<void> {
  const open = findRequest('openExternal');
  if (open) return open(address);
  getPage()?.open(address, '_blank', 'noopener,noreferrer');
}

export { openDesktopExternalUrl as openExternal };
