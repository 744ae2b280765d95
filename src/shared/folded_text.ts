/**
 * What searches compare. A letter can be one sign or two, Turkish has an “i” with a dot and one without, and Greek has an “σ” for
 * the end of words.
 */
export const foldText = (text: string): string =>
  text
    .normalize()
    .toLowerCase()
    .replace(/i\u0307|ı/g, 'i')
    .replaceAll('ς', 'σ');
