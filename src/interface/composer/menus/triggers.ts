/** A last word that opens a menu: where it begins and what stands behind its first character. */
export interface Trigger {
  start: number;
  query: string;
}

export type TriggerCharacter = '/' | '@' | '#';

const isSpace = (character: string) => character <= ' ' || (character > '~' && /\s/.test(character));

export function findTrigger(text: string, character: TriggerCharacter): Trigger | null {
  let start = text.length;
  while (start > 0 && !isSpace(text.charAt(start - 1))) start -= 1;
  const query = text.slice(start + 1);
  if (text.charAt(start) !== character || (character === '#' && query.includes('#'))) return null;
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
