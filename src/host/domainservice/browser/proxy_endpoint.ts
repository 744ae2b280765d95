import { createHash } from 'node:crypto';
import { decodePercent } from '../../../shared/addresses';
import type { BrowserProxyScheme } from '../../../shared/api/browser_records';
import { findProxyScheme, isProxyPort } from '../../call/storage/browser_proxy_storage';
import { redactProxyAddress } from '../../common/proxy_credentials';
import { proxyTexts } from '../../common/texts/proxy_texts';

export interface ProxyEndpoint {
  scheme: BrowserProxyScheme;
  host: string;
  port: number;
  username?: string;
  bypassRules?: string;
}

export interface ParsedProxyUrl extends Omit<ProxyEndpoint, 'bypassRules'> {
  password?: string;
}

const invalid = (reason: string) => new Error(`[PROXY_INVALID] ${reason}`);

/** Reads a proxy's address, which has to name a port and nothing behind it. */
export function parseProxyUrl(text: string): ParsedProxyUrl {
  const texts = proxyTexts();
  const address = text.trim();
  const shown = redactProxyAddress(address);
  if (!address) throw invalid(texts.noAddress);
  const [, schemeText = '', rest = ''] = /^([a-z][a-z0-9+.-]*):\/\/(.*)$/is.exec(address) ?? [];
  if (!schemeText) throw invalid(texts.noScheme(shown));
  const scheme = findProxyScheme(schemeText);
  if (!scheme) throw invalid(texts.unknownScheme(schemeText.toLowerCase()));
  if (!URL.canParse(`http://${rest}`)) throw invalid(texts.unreadable(shown));
  const url = new URL(`http://${rest}`);
  if (!url.hostname) throw invalid(texts.noHost(shown));
  // The parser drops a port that is the standard one of its scheme.
  const portText = /:(\d+)$/.exec(rest.split(/[/?#]/, 1)[0] ?? '')?.[1];
  if (!portText) throw invalid(texts.noPort(shown));
  const port = Number(portText);
  if (!isProxyPort(port)) throw invalid(texts.portOutOfRange(port));
  if (url.pathname !== '/' || url.search || url.hash) throw invalid(texts.hasPath(shown));
  return {
    scheme,
    host: url.hostname.replace(/^\[|\]$/g, '').toLowerCase(),
    port,
    ...(url.username && { username: decodePercent(url.username) }),
    ...(url.password && { password: decodePercent(url.password) }),
  };
}

/** One partition for every way to the network, so that cookies and storage never cross from one to another. */
export function computeProxyPartition(endpoint: ProxyEndpoint): { proxyKey: string; partition: string } {
  const { scheme, username = '', host, port, bypassRules = '' } = endpoint;
  const text = [scheme, username, host.toLowerCase(), port, bypassRules.trim()].join('|');
  const proxyKey = `proxy_${createHash('sha256').update(text).digest('hex').slice(0, 12)}`;
  return { proxyKey, partition: `persist:${proxyKey}` };
}

const formatHostPort = ({ host, port }: Pick<ProxyEndpoint, 'host' | 'port'>) =>
  `${host.includes(':') ? `[${host}]` : host}:${port}`;

/** The endpoint as it may be shown. */
export function formatRedactedProxyEndpoint(endpoint: ProxyEndpoint): string {
  const { scheme, username } = endpoint;
  return `${scheme}://${username ? `${username}:***@` : ''}${formatHostPort(endpoint)}`;
}

/** The endpoint as the browser takes it, which looks up names through the proxy in any case. */
export function buildProxyRules(endpoint: ProxyEndpoint): string {
  return `${endpoint.scheme === 'socks5h' ? 'socks5' : endpoint.scheme}://${formatHostPort(endpoint)}`;
}
