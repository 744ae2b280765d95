const credentialsPattern = /((?:https?|socks5h?):\/\/[^:@/\s]*):[^@/\s]+@/gi;

/** Hides the password in every proxy address of the text. */
export const redactProxyCredentials = (text: string): string => text.replace(credentialsPattern, '$1:***@');
