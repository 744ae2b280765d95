/*
 * Judges whether an address is a picture by the ending of its path, by what the resource addresses
 * make of it, and by whether the URL filter leaves it unchanged.
 */
import { parseResourceLocator, wholePathOf } from '../../resources/resource_address';
import { toResourceHref } from '../../resources/resource_path';
import { isSafeMarkdownUrl } from '../markdown/url_filter';

/**
 * A name must stand before the dot, so `img/.png` doesn't count.
 */
const IMAGE_EXTENSION = /[^\\/]\.(?:png|jpg|jpeg|webp|gif|svg|bmp|ico|avif)$/i;

/** Whether an address leads to a picture that the page may show. */
export function isImageHref(href = ''): boolean {
  const text = href.trim();
  const path = text.replace(/[?#].*$/s, '');
  if (/\p{Cc}/u.test(text) || !IMAGE_EXTENSION.test(path)) return false;
  const address = toResourceHref(text, false);
  const { kind } = parseResourceLocator(address);
  const isShown = (kind !== 'rejected' && kind !== 'unsupported') || wholePathOf(address) !== null;
  return isShown && isSafeMarkdownUrl(text) === text;
}
