/** The text that an encoded one stands for; one with a stray percent sign stays as it is. */
export const decodePercent = (text: string): string => decodeOrKeep(text, decodeURIComponent);

/** The same for a whole address, in which the signs that divide it stay encoded. */
export const decodeAddress = (text: string): string => decodeOrKeep(text, decodeURI);

export const hasScheme = (address: string): boolean => /^[a-z][a-z\d+.-]*:\/\//i.test(address);

function decodeOrKeep(text: string, decode: (text: string) => string): string {
  try {
    return decode(text);
  } catch {
    return text;
  }
}
