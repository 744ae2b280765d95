import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

interface OwnAddresses {
  activeDevServerOrigins: ReadonlySet<string>;
  /** The entry page of the interface that came with the application. */
  bundledIndexPath: string;
  /** Whether an address lies inside the interface bundles that updates installed. */
  isRuntimeRendererUrl(url: string): boolean;
}

/** Whether an address is a page of this application; only such pages may use the bridge. */
export function createTrustedAddressCheck(own: OwnAddresses): (url: string) => boolean {
  const bundledIndexPath = resolve(own.bundledIndexPath);
  return (text) => {
    if (!URL.canParse(text)) return false;
    const url = new URL(text);
    if (url.protocol === 'http:' || url.protocol === 'https:')
      return own.activeDevServerOrigins.has(url.origin);
    if (url.protocol !== 'file:') return false;
    try {
      // Every request of a page is checked, so the usual page is known without a look at the disk.
      return resolve(fileURLToPath(url)) === bundledIndexPath || own.isRuntimeRendererUrl(text);
    } catch {
      return false; // A file address of another computer, or with an encoded separator.
    }
  };
}
