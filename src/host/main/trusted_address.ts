import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

export interface OwnAddresses {
  activeDevServerOrigins: ReadonlySet<string>;
  /** Entry pages of the interface: the active one and the one shipped with the application. */
  resolveIndexPaths(): string[];
  /** Whether an address lies inside the installed interface bundles. */
  isRuntimeRendererUrl(url: string): boolean;
}

/** Whether an address is a page of this application; only such pages may use the bridge. */
export function createTrustedAddressCheck(own: OwnAddresses): (url: string) => boolean {
  return (text) => {
    if (!URL.canParse(text)) return false;
    const url = new URL(text);
    if (url.protocol === 'http:' || url.protocol === 'https:')
      return own.activeDevServerOrigins.has(url.origin);
    if (url.protocol !== 'file:') return false;
    let path: string;
    try {
      path = resolve(fileURLToPath(url));
    } catch {
      return false; // A file address of another computer, or with an encoded separator.
    }
    return own.resolveIndexPaths().some((index) => resolve(index) === path) || own.isRuntimeRendererUrl(text);
  };
}
