/** The login in an address. Where no port can stand, a slash may belong to the password. */
const credentialsPattern =
  /((?:https?|socks5h?):\/\/(?!\[)[^:/?#\s]*):(?:[^/?#\s]+|(?!\d*(?:[/?#\s]|$))\S{1,256})@/gi;

/** Hides the password in every address of the text. */
export const redactProxyCredentials = (text: string): string => text.replace(credentialsPattern, '$1:***@');

/** Leaves of every address in the text only where it leads: what else stands in it opens accounts as well. */
export const withoutAddressDetails = (text: string): string =>
  redactProxyCredentials(text)
    .replace(/\b([a-z][a-z\d+.-]*:\/\/)[^\s/?#"'<>\\]*@/gi, '$1')
    .replace(/\b((?:https?|wss?):\/\/[^\s?#"'<>\\]*)[?#][^\s"'<>\\]*/gi, '$1');

/** Hides the passwords in every text of a record that is about to leave as JSON. */
export const withoutCredentials = <Value>(value: Value): Value =>
  JSON.parse(
    JSON.stringify(value, (_name, member) =>
      typeof member === 'string' ? redactProxyCredentials(member) : member,
    ),
  );

/**
 * Hides the password in what somebody entered as one proxy's address. It may lack its beginning, hold signs that end a
 * password anywhere else, or name the login last, as lists of proxies do: behind the host's colon only a port is shown.
 */
export function redactProxyAddress(address: string): string {
  const [, scheme = '', login = '', place = ''] =
    /^([a-z][a-z0-9+.-]*:\/\/)?(.*@)?(.*)$/is.exec(address) ?? [];
  const [, host = '', port = '', rest = ''] = /^(\[[^\]]*\]|[^:/?#]*)(:\d+)?(.*)$/s.exec(place) ?? [];
  const isPlain = rest === '' || /^[/?#]/.test(rest);
  return `${scheme}${login.replace(/:.*@$/s, ':***@')}${isPlain ? place : `${host}${port}:***`}`;
}
