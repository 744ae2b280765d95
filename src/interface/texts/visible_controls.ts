import { type BilingualText, inLocale } from './bilingual_text';
import { counted } from './counted';

/** Signs without a shape. Joiners and selectors of variants are a part of the letters and pictures beside them. */
const SHAPELESS =
  /(?:(?!\r\n|[\t\n\u200c\u200d]|\p{Variation_Selector})[\p{Cc}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}])+/gu;
/** Nobody reads the numbers of more signs in a row, and what follows them would stand screens below. */
const MOST_IN_A_ROW = 1000;

/** A text may be full of them. */
const signNames = new Map<string, string>();

function nameSign(sign: string): string {
  const known = signNames.get(sign);
  if (known) return known;
  const name = `[U+${sign.codePointAt(0)?.toString(16).toUpperCase().padStart(4, '0')}]`;
  signNames.set(sign, name);
  return name;
}

function nameSigns(signs: string): string {
  const { length } = signs;
  if (length <= MOST_IN_A_ROW) return Array.from(signs, nameSign).join('');
  return inLocale({ zh: `[${length} 个不可见字符]`, en: `[${length} invisible characters]` });
}

/**
 * Shows the signs that nobody would see, by their numbers: some turn the direction of what follows, so that the name of
 * a program reads as that of a document.
 */
export const showControls = (text: string): string => text.replace(SHAPELESS, nameSigns);

/** The same for what stands on one line, as names do: what breaks lines elsewhere would look like a blank there. */
export const showName = (name: string): string => showControls(name).replace(/[\t\r\n]/g, nameSign);

const EMPTY = String.raw`[\s\u2800\u200c\u200d\p{Variation_Selector}]`;
const GAP = String.raw`(?!\n)${EMPTY}`;
const BLANK_LINE = new RegExp(`^(?:${GAP})*$`, 'u');
const LONG_GAP = new RegExp(`(?:${GAP}){100,}`, 'gu');
/** As many blank lines still show that the text goes on. */
export const MOST_BLANK_LINES = 4;
/** All but the first lines in one go: there may be a million. */
const BLANK_LINES = new RegExp(
  `(?<=^|\\n)(?:(?:${GAP})*\\n){${MOST_BLANK_LINES + 1}}(?:${EMPTY}*\\n)?`,
  'gu',
);

export const isBlankLine = (line: string): boolean => BLANK_LINE.test(line);

export const blankLinesText = (count: number): BilingualText => ({
  zh: `[${count} 个空行]`,
  en: `[${counted(count, 'blank line')}]`,
});

/** A line without the gap that would push its end out of sight. */
export const foldGaps = (line: string): string =>
  line.replace(LONG_GAP, ({ length }) => inLocale({ zh: `[${length} 个空格]`, en: `[${length} blanks]` }));

/** A text of which nothing stands so far below the rest that it is taken for the end. */
export const foldBlankLines = (text: string): string =>
  foldGaps(
    text.replace(BLANK_LINES, (lines) => {
      const { length } = lines.replace(/[^\n]/g, '');
      return `${inLocale(blankLinesText(length))}\n`;
    }),
  );
