import { redactProxyAddress } from '../../common/proxy_credentials';
import { requiredId, trimmedText } from './request_checks';

const ALLOWED_SCHEMES = ['http:', 'https:', 'socks5:', 'socks5h:'];

/** The proxy that a provider is to use; null clears it. */
export function proxyBody(input: unknown): { providerName: string; proxy: string | null } {
  const providerName = requiredId(input, 'providerName');
  const proxy = trimmedText(input, 'proxy');
  if (proxy === '') return { providerName, proxy: null };
  if (!URL.canParse(proxy)) throw new Error(`Invalid proxy URL: '${redactProxyAddress(proxy)}'`);
  const { protocol } = new URL(proxy);
  if (!ALLOWED_SCHEMES.includes(protocol)) {
    throw new Error(`Unsupported proxy protocol '${protocol}'. Allowed: http, https, socks5, socks5h.`);
  }
  return { providerName, proxy };
}
