const LETTERS_IN_ALPHABET = 26;

/** After Z come AA and BB. */
const writeLetters = (count: number): string =>
  String.fromCharCode(65 + ((count - 1) % LETTERS_IN_ALPHABET)).repeat(
    Math.ceil(count / LETTERS_IN_ALPHABET),
  );

const ROMAN: readonly [number, string][] = [
  [1000, 'M'],
  [900, 'CM'],
  [500, 'D'],
  [400, 'CD'],
  [100, 'C'],
  [90, 'XC'],
  [50, 'L'],
  [40, 'XL'],
  [10, 'X'],
  [9, 'IX'],
  [5, 'V'],
  [4, 'IV'],
  [1, 'I'],
];

function writeRoman(count: number): string {
  let [rest, text] = [count, ''];
  for (const [value, sign] of ROMAN) {
    text += sign.repeat(Math.floor(rest / value));
    rest %= value;
  }
  return text;
}

/** The Chinese words for the digits. */
const DIGITS = '零一二三四五六七八九';
/** The Chinese words for the places of digits, from the last one on. */
const PLACES = ['', '十', '百', '千'];

function writeChinese(count: number): string {
  const digits = [...String(count)].map(Number);
  const words = digits.map((digit, index) =>
    digit === 0 ? DIGITS.charAt(0) : DIGITS.charAt(digit) + PLACES[digits.length - 1 - index],
  );
  return words
    .join('')
    .replace(/零+$/, '')
    .replace(/零+/, DIGITS.charAt(0))
    .replace(/^一(?=十)/, '');
}

const writeCircled = (count: number): string => String.fromCharCode(0x2460 + count - 1);

/** How numbers are written that aren't in digits, each up to the last one that anybody would write so. */
const forms = new Map<string, readonly [last: number, write: (count: number) => string]>([
  ['decimalZero', [9, (count) => `0${count}`]],
  ['upperLetter', [780, writeLetters]],
  ['lowerLetter', [780, (count) => writeLetters(count).toLowerCase()]],
  ['upperRoman', [3999, writeRoman]],
  ['lowerRoman', [3999, (count) => writeRoman(count).toLowerCase()]],
  ['chineseCounting', [9999, writeChinese]],
  ['chineseCountingThousand', [9999, writeChinese]],
  ['taiwaneseCounting', [9999, writeChinese]],
  ['taiwaneseCountingThousand', [9999, writeChinese]],
  ['japaneseCounting', [9999, writeChinese]],
  ['decimalEnclosedCircle', [20, writeCircled]],
  ['decimalEnclosedCircleChinese', [20, writeCircled]],
]);

/** A number as a list in a Word file shows it. */
export function showCount(count: number, form: string): string {
  if (form === 'bullet' || form === 'none') return '';
  const [last, write] = forms.get(form) ?? [0, String];
  return count >= 1 && count <= last ? write(count) : String(count);
}
