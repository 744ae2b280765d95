const LATIN = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ';
/** Without the letters that nobody counts with. */
const RUSSIAN = 'АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЫЭЮЯ';

/** After Z come AA and BB. */
const writeLetters = (count: number, alphabet = LATIN): string =>
  alphabet.charAt((count - 1) % alphabet.length).repeat(Math.ceil(count / alphabet.length));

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

const writeDigits = (count: number, digits: string): string =>
  [...String(count)].map((digit) => digits.charAt(Number(digit))).join('');

const KANA = 'アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン';
const OLD_KANA =
  'イロハニホヘトチリヌルヲワカヨタレソツネナラムウヰノオクヤマケフコエテアサキユメミシヱヒモセスン';

/** Korean, Chinese and Japanese lists may have a sign for each number. */
const signs = new Map([
  ['ganada', '가나다라마바사아자차카타파하'],
  ['chosung', 'ㄱㄴㄷㄹㅁㅂㅅㅇㅈㅊㅋㅌㅍㅎ'],
  ['ideographTraditional', '甲乙丙丁戊己庚辛壬癸'],
  ['ideographZodiac', '子丑寅卯辰巳午未申酉戌亥'],
  ['aiueo', KANA],
  ['aiueoFullWidth', KANA],
  ['iroha', OLD_KANA],
  ['irohaFullWidth', OLD_KANA],
]);

/** How numbers are written, in Chinese and other ways, each up to the last one that anybody would write so. */
const forms = new Map<string, readonly [last: number, write: (count: number) => string]>([
  ['decimal', [0, String]],
  ['decimalHalfWidth', [0, String]],
  ['decimalFullWidth', [0, String]],
  ['decimalFullWidth2', [0, String]],
  ['decimalZero', [9, (count) => `0${count}`]],
  ['upperLetter', [780, (count) => writeLetters(count)]],
  ['lowerLetter', [780, (count) => writeLetters(count).toLowerCase()]],
  ['russianUpper', [780, (count) => writeLetters(count, RUSSIAN)]],
  ['russianLower', [780, (count) => writeLetters(count, RUSSIAN).toLowerCase()]],
  ['upperRoman', [3999, writeRoman]],
  ['lowerRoman', [3999, (count) => writeRoman(count).toLowerCase()]],
  ['chineseCounting', [9999, writeChinese]],
  ['chineseCountingThousand', [9999, writeChinese]],
  ['taiwaneseCounting', [9999, writeChinese]],
  ['taiwaneseCountingThousand', [9999, writeChinese]],
  ['japaneseCounting', [9999, writeChinese]],
  ['decimalEnclosedCircle', [20, writeCircled]],
  ['decimalEnclosedCircleChinese', [20, writeCircled]],
  ['decimalEnclosedParen', [20, (count) => '⑴⑵⑶⑷⑸⑹⑺⑻⑼⑽⑾⑿⒀⒁⒂⒃⒄⒅⒆⒇'.charAt(count - 1)]],
  ['decimalEnclosedFullstop', [20, (count) => '⒈⒉⒊⒋⒌⒍⒎⒏⒐⒑⒒⒓⒔⒕⒖⒗⒘⒙⒚⒛'.charAt(count - 1)]],
  ['thaiNumbers', [Number.MAX_SAFE_INTEGER, (count) => writeDigits(count, '๐๑๒๓๔๕๖๗๘๙')]],
  ['ideographDigital', [Number.MAX_SAFE_INTEGER, (count) => writeDigits(count, '〇一二三四五六七八九')]],
  ['numberInDash', [Number.MAX_SAFE_INTEGER, (count) => `- ${count} -`]],
]);

/** A number as a list in a Word file shows it; null where that isn't known, as of ordinals, which each language has its own way with. */
export function showCount(count: number, form: string): string | null {
  if (form === 'bullet' || form === 'none') return '';
  const known = forms.get(form);
  if (!known) return signs.get(form)?.[count - 1] ?? null;
  const [last, write] = known;
  return count >= 1 && count <= last ? write(count) : String(count);
}
