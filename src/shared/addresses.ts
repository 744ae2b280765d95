/** The text that an encoded one stands for; one with a stray percent sign stays as it is. */
export const decodePercent = (text: string): string => decodeOrKeep(text, decodeURIComponent);

/** The same for a whole address, in which the signs that divide it stay encoded. */
export const decodeAddress = (text: string): string => decodeOrKeep(text, decodeURI);

export const hasScheme = (address: string): boolean => /^[a-z][a-z\d+.-]*:\/\//i.test(address);

/** This computer and those beside it, which seldom have a certificate: names without a dot, and addresses of their own. */
const NEAR_HOST =
  /^(?:[^.:/?#]+|\[[^\]]*\]|[^:/?#]+\.(?:local|lan|home|internal)|(?:127|10|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01]))(?:\.\d+)+)(?:[:/?#]|$)/i;

/** An address as it was meant, also where its scheme is missing. */
export function completeAddress(typed: string, [near, far] = ['http', 'https']): string {
  const text = typed.trim();
  if (text === '' || hasScheme(text)) return text;
  return `${NEAR_HOST.test(text) ? near : far}://${text}`;
}

/** The same for a proxy, which speaks plain HTTP wherever it is, unless its address says otherwise. */
export const completeProxyAddress = (typed: string): string => completeAddress(typed, ['http', 'http']);

/** An address as anybody may see it: a name and a password in it are for its server alone. */
export function withoutLogin(address: string): string {
  if (!URL.canParse(address)) return address;
  const url = new URL(address);
  if (url.username === '' && url.password === '') return address;
  url.username = '';
  url.password = '';
  return url.href;
}

const isReadable = (text: string, pattern: RegExp) =>
  text.trim() === '' || (pattern.test(text.trim()) && URL.canParse(text));

/** Whether requests can go to a service's address, or through a proxy's; none at all will do. */
export const isServiceAddress = (text = ''): boolean => isReadable(text, /^https?:\/\/[^\s/]/i);
export const isProxyAddress = (text = ''): boolean => isReadable(text, /^(https?|socks5?):\/\/[^\s/]/i);

function decodeOrKeep(text: string, decode: (text: string) => string): string {
  try {
    return decode(text);
  } catch {
    return text;
  }
}
