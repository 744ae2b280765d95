import { createHash } from 'node:crypto';
import type { BrowserProxyScheme } from '../../../shared/api/browser_records';
import { findProxyScheme, isProxyPort } from '../../call/storage/browser_proxy_storage';
import { redactProxyCredentials } from '../../common/proxy_credentials';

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

const invalid = (message: string, detail: unknown) =>
  new Error(
    `[PROXY_INVALID] ${message} ${typeof detail === 'string' ? redactProxyCredentials(detail) : detail}`,
  );

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text; // A percent sign that stands for itself.
  }
}

/** Reads a proxy's address, which has to name a port and nothing behind it. */
export function parseProxyUrl(text: string): ParsedProxyUrl {
  const address = text.trim();
  if (!address) throw new Error('[PROXY_INVALID] 代理地址不能为空');
  const [, schemeText = '', rest = ''] = /^([a-z][a-z0-9+.-]*):\/\/(.*)$/is.exec(address) ?? [];
  if (!schemeText) throw invalid('代理地址缺少协议头（支持 http/https/socks5/socks5h）:', address);
  const scheme = findProxyScheme(schemeText);
  if (!scheme)
    throw new Error(
      `[PROXY_INVALID] 不支持的代理协议 '${schemeText.toLowerCase()}'，仅支持 http/https/socks5/socks5h`,
    );
  if (!URL.canParse(`http://${rest}`)) throw invalid('无法解析代理地址:', address);
  const url = new URL(`http://${rest}`);
  if (!url.hostname) throw invalid('代理地址缺少主机名:', address);
  // The parser drops a port that is the standard one of its scheme.
  const portText = /:(\d+)$/.exec(rest.split(/[/?#]/, 1)[0] ?? '')?.[1];
  if (!portText) throw invalid('代理地址必须显式指定端口 (1-65535):', address);
  const port = Number(portText);
  if (!isProxyPort(port)) throw invalid('代理端口越界:', port);
  if (url.pathname !== '/' || url.search || url.hash)
    throw invalid('代理地址不应包含路径或查询参数:', address);
  return {
    scheme,
    host: url.hostname.replace(/^\[|\]$/g, '').toLowerCase(),
    port,
    ...(url.username && { username: decode(url.username) }),
    ...(url.password && { password: decode(url.password) }),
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
