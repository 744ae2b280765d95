import { parseResourceLocator } from '../../resources/resource_address';
import { toResourceHref } from '../../resources/resource_path';
import { isSafeMarkdownUrl } from '../markdown/url_filter';

const IMAGE_EXTENSION = /[^\\/]\.(?:png|jpg|jpeg|webp|gif|svg|bmp|ico|avif)$/i;

/** Whether an address leads to a picture that the page may show. */
export function isImageHref(address = ''): boolean {
  const text = address.trim();
  const path = text.replace(/[?#].*$/s, '');
  if (/\p{Cc}/u.test(text) || !IMAGE_EXTENSION.test(path)) return false;
  const { kind } = parseResourceLocator(toResourceHref(text, false));
  return kind !== 'rejected' && kind !== 'unsupported' && isSafeMarkdownUrl(text) === text;
}
