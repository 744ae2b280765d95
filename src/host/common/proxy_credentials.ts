const credentialsPattern = /((?:https?|socks5h?):\/\/[^:@/\s]*):[^@/\s]+@/gi;

/** Hides the password in every proxy address of the text. */
export const redactProxyCredentials = (text: string): string => text.replace(credentialsPattern, '$1:***@');

/**
 * Hides the password in what somebody entered as one proxy's address. It may lack its beginning, or hold signs that
 * end a password anywhere else.
 */
export const redactProxyAddress = (address: string): string =>
  address.replace(/^((?:[a-z][a-z0-9+.-]*:\/\/)?[^:]*):.*@/is, '$1:***@');
