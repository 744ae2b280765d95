import { decodeAddress } from '../../../shared/addresses';

/** The destination of an address: a tab, the system's own program for it, or none. */
export type UrlNavigation =
  | { action: 'in-app-tab'; url: string }
  | { action: 'external-system'; url: string }
  | { action: 'deny'; reason: string };

const ALLOWED_IN_APP_PROTOCOLS: readonly string[] = ['http:', 'https:'];

const KNOWN_AUTH_HOSTNAMES: readonly string[] = [
  'auth.openai.com',
  'chatgpt.com',
  'platform.openai.com',
  'oaistatic.com',
  'auth0.openai.com',
  'accounts.google.com',
  'appleid.apple.com',
  'login.microsoftonline.com',
  'login.live.com',
];
const AUTH_PARENT_DOMAINS: readonly string[] = ['.chatgpt.com', '.oaistatic.com'];
const AUTH_HOST_PREFIXES: readonly string[] = ['auth.', 'login.', 'sso.', 'oauth.', 'oauth2.'];
const AUTH_PATHNAME_PATTERNS: readonly string[] = [
  '/oauth/',
  '/oauth2/',
  '/authorize',
  '/activate',
  '/login/oauth',
  '/device/code',
  '/login',
  '/v1/auth/',
];

export function classifyUrlNavigation(rawUrl: unknown): UrlNavigation {
  if (typeof rawUrl !== 'string') return { action: 'deny', reason: 'non-string-url' };
  const text = rawUrl.trim();
  if (!text) return { action: 'deny', reason: 'empty-url' };
  if (!URL.canParse(text)) return { action: 'deny', reason: 'invalid-url' };
  const url = new URL(text);
  if (url.protocol === 'mailto:') return { action: 'external-system', url: url.href };
  if (!ALLOWED_IN_APP_PROTOCOLS.includes(url.protocol)) {
    return { action: 'deny', reason: `disallowed-protocol:${url.protocol}` };
  }
  return { action: isOAuthOrExternalAuthUrl(url) ? 'external-system' : 'in-app-tab', url: url.href };
}

/** Whether a tab could show it; some such addresses belong elsewhere all the same. */
export function isAllowedHttpUrl(
  navigation: UrlNavigation,
): navigation is Exclude<UrlNavigation, { action: 'deny' }> {
  return navigation.action !== 'deny' && /^https?:\/\//.test(navigation.url);
}

/** Sign-in pages belong in the browser where the user is signed in already. */
export function isOAuthOrExternalAuthUrl(url: unknown): boolean {
  const parsed = typeof url === 'string' && URL.canParse(url.trim()) ? new URL(url.trim()) : url;
  if (!(parsed instanceof URL)) return false;
  const host = parsed.hostname.toLowerCase().replace(/\.$/, '');
  const path = decodeAddress(parsed.pathname).toLowerCase();
  const isGitHub = host === 'github.com' || host.endsWith('.github.com');
  return (
    KNOWN_AUTH_HOSTNAMES.includes(host) ||
    AUTH_PARENT_DOMAINS.some((domain) => host.endsWith(domain)) ||
    AUTH_HOST_PREFIXES.some((prefix) => host.startsWith(prefix)) ||
    (isGitHub && path.includes('/oauth')) ||
    AUTH_PATHNAME_PATTERNS.some((pattern) => path.includes(pattern))
  );
}
