import { beginningOf, limitText } from '../../../shared/limited_text';

/** Ids that the daemon writes into texts for itself; `node_modules` and the like are no ids. */
const INTERNAL_ID = /^(?:(?:agt|mbr)_[\w-]+|node_(?!(?:modules|env|version)$)[\w-]+)$/;
const FREE_INTERNAL_ID =
  /(?<=^|[\s(（[{'"·,，])(?:(?:agt|mbr)_[\w-]+|node_(?!(?:modules|env|version)\b)[\w-]+)(?=$|[\s)）\]}'"·,，。；;：:])/g;
const ENDING_MARKS = /[，,、。；;：:!！?？\s]+$/;
const HEADLINE_MIN_LENGTH = 6;

const joinLines = (text: string) => text.replace(/\s+/g, ' ').trim();

function stripMarkdown(text: string): string {
  const plain = text
    .replace(/```[\s\S]*?```/g, ' ')
    .replace(/`[^`]*`/g, ' ')
    .replace(/!\[[^\]]*\]\([^)]*\)/g, ' ')
    .replace(/\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^\s*(?:[-*+]|\d+\.)\s+/gm, ' ')
    .replace(/[*_~#>]+/g, ' ');
  return joinLines(plain);
}

export const isInternalId = (text: string): boolean => INTERNAL_ID.test(text.trim());

/** Empty when there is no name to show. */
export function cleanDisplayName(text?: string | null): string {
  const name = text?.trim() ?? '';
  return isInternalId(name) ? '' : name;
}

/** `@tessarin.core:plan.update` reads `plan.update`. */
const stripToolNamespaces = (text: string): string => text.replace(/@[\w.-]+:([\w.-]+)/g, '$1');

export const cleanActionText = (text: string): string =>
  joinLines(stripToolNamespaces(beginningOf(text).replace(FREE_INTERNAL_ID, '')));

/** A plan item in a few words: its headline, else its beginning. */
export function summarizeItemText(text = '', limit = 26): string {
  const plain = stripMarkdown(stripToolNamespaces(beginningOf(text)));
  const headlineEnd = plain.search(/[：:。；;]/);
  if (headlineEnd >= HEADLINE_MIN_LENGTH) {
    const headline = plain.slice(0, headlineEnd).replace(/[，,、\s]+$/, '');
    if (headline) return headline;
  }
  const whole = plain.replace(ENDING_MARKS, '');
  return whole.length <= limit ? whole : `${limitText(whole, Math.max(1, limit - 1)).trimEnd()}…`;
}
