import { completeAddress, hasScheme } from '../../../shared/addresses';
import { trimmed } from '../../../shared/api/json_value';

const ADDRESS_BAR_SEARCH_BASE_URL = 'https://www.bing.com/search?q=';

const HOST_LIKE_PATTERN =
  /^(?:(?:[a-z0-9](?:[a-z0-9-]*[a-z0-9])?\.)+[a-z]{2,63}|localhost|\d{1,3}(?:\.\d{1,3}){3})(?::\d{1,5})?(?:[/?#].*)?$/is;
/** Hosts that seldom have a certificate. */
const LOOPBACK_PATTERN = /^(?:localhost|\d{1,3}(?:\.\d{1,3}){3})(?:[:/?#]|$)/i;

/** Turns what the user typed into an address: as it stands, completed, or as a web search. */
export function resolveAddressBarInput(raw: unknown): string | null {
  const text = trimmed(raw);
  if (!text) return null;
  if (hasScheme(text)) return text;
  if (!HOST_LIKE_PATTERN.test(text)) return `${ADDRESS_BAR_SEARCH_BASE_URL}${encodeURIComponent(text)}`;
  return LOOPBACK_PATTERN.test(text) ? `http://${text}` : completeAddress(text);
}
