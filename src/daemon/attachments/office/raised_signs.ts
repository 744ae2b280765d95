/** Around raised text, until its paragraph has ended. No text of an XML file holds them. */
const [START, END] = ['\u0001', '\u0002'];
const DIGITS = '⁰¹²³⁴⁵⁶⁷⁸⁹';

export const markRaised = (text: string): string => (text === '' ? '' : START + text + END);

/** Letters stay, but for the power of n. */
const raise = (text: string): string =>
  text
    .replace(/(?<!\p{L})n(?!\p{L})/gu, 'ⁿ')
    .replace(/(?<![a-z])[-–−]|[-–−](?=\d)/gi, '⁻')
    .replaceAll('+', '⁺')
    .replace(/\d/g, (digit) => DIGITS[Number(digit)] ?? digit);

/** Raised digits as such: 3·10⁸ would read as 3·108. */
export function showRaised(text: string): string {
  // Programs cut a word into pieces.
  const [before = '', ...pieces] = text.replaceAll(END + START, '').split(START);
  const shown = pieces.map((piece) => {
    const [raised = '', ...behind] = piece.split(END);
    return raise(raised) + behind.join('');
  });
  return before + shown.join('');
}
