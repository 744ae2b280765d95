import { completeAddress, hasScheme } from '../../shared/addresses';

/** This computer, an address of numbers, or a port: no file is called so. */
const CERTAIN_HOST =
  /^(?:localhost|\[[\da-f:.]+\]|\d{1,3}(?:\.\d{1,3}){3}|[^\s:/?#\\]+:\d{1,5})(?:[:/?#]|$)/i;
const DOMAIN = /^(?:[^\s.:/?#\\]+\.)+[a-z]{2,}(?:[/?#]|$)/i;
const PAGE_FILE = /\.x?html?(?:[?#]|$)/i;

export const isWebAddress = (address: string) => /^https?:\/\//i.test(address);

/** Completes what can only be an address of the web; anything else names a file. */
export const readPageAddress = (text: string): string =>
  CERTAIN_HOST.test(text.trim()) ? completeAddress(text) : text.trim();

/** The same for what the user types, where a domain is meant unless it ends like a page's file. */
export function readTypedPageAddress(text: string): string {
  const isDomain = !hasScheme(text) && DOMAIN.test(text.trim()) && !PAGE_FILE.test(text.trim());
  return isDomain ? completeAddress(text) : readPageAddress(text);
}
