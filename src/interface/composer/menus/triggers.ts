/** A last word that opens a menu: where it begins and what stands behind its first character. */
export interface Trigger {
  start: number;
  query: string;
}

export type TriggerCharacter = '/' | '@' | '#';

const isSpace = (character: string) => character <= ' ' || (character > '~' && /\s/.test(character));

/** Chinese is written without blanks, so a word may begin behind any of its characters and marks. */
const CHINESE = /[\p{Script=Han}\u3000-\u303f\uff00-\uffef]/u;

function beginsWord(text: string, start: number, character: TriggerCharacter): boolean {
  // Rare characters take two units.
  const before = [...text.slice(Math.max(0, start - 2), start)].at(-1) ?? ' ';
  if (isSpace(before)) return true;
  // "和/或" names two things and calls for no command.
  return CHINESE.test(before) && !(character === '/' && CHINESE.test(text.charAt(start + 1)));
}

export function findTrigger(text: string, character: TriggerCharacter): Trigger | null {
  // A million Chinese letters may be one word, which takes its time to walk through.
  if (!text.includes(character)) return null;
  let wordStart = text.length;
  while (wordStart > 0 && !isSpace(text.charAt(wordStart - 1))) wordStart -= 1;
  // Behind the first slash there may be others, as in a path.
  let start = character === '/' ? text.indexOf(character, wordStart) : text.lastIndexOf(character);
  while (start > wordStart && !beginsWord(text, start, character))
    start = text.lastIndexOf(character, start - 1);
  const query = text.slice(start + 1);
  if (start < wordStart || (character === '#' && query.includes('#'))) return null;
  return { start, query };
}

/** Adds a word or its first character at the end, parted from what is there. */
export const appendWord = (text: string, word: string): string =>
  text === '' || /\s$/.test(text) ? text + word : `${text} ${word}`;

/** The text before the command that is being typed. */
export function textBeforeCommand(text: string): string {
  const trigger = findTrigger(text, '/');
  return trigger ? text.slice(0, trigger.start) : text;
}

/** Puts the whole word and a space in the place of the trigger. */
export const completeTrigger = (text: string, { start }: Trigger, word: string): string =>
  `${text.slice(0, start)}${word} `;

export function splitFilePath(path: string): { name: string; folder: string } {
  const slash = path.lastIndexOf('/');
  return { name: path.slice(slash + 1), folder: path.slice(0, Math.max(0, slash)) };
}
