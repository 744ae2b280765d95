import { isRecord, type JsonRecord, parseJson, recordOf, textOf } from '../../shared/api/json_record';

/** Some name each limit before they say when to come back. */
const LONGEST_REASON = 1000;
const LONGEST_PAGE = 300;

/** Where services put the reason of a refusal, in the order in which these tell most. */
const MEMBERS = ['error', 'message', 'detail', 'msg', 'errors'];

/** What a service says of a refusal: some only say it, others wrap it in records, lists or texts of JSON. */
export const reasonIn = (text: string): string => reasonOf(parseJson(text));

/** What a service itself calls the reason, as `insufficient_quota`, however deep that stands. */
export const codesIn = (text: string): string =>
  [...text.matchAll(/"(?:code|type|status)\\*":\s*\\*"([\w.-]+)/g)].map(([, code]) => code).join('\n');

/** The status that stands in a refusal which came with one of success. */
export const statusIn = (text: string): number | null =>
  Number(/"code":\s*([45]\d\d)\b/.exec(text)?.[1]) || null;

/** The same of a record that is read already. */
export const reasonOf = (value: unknown): string => findReason(value).slice(0, LONGEST_REASON);

/** The same of a text or a web page that stands in an answer's place. */
export function plainReason(text: string): string {
  return text
    .replace(/<(script|style)\b[\s\S]*?<\/\1>|<[^>]*>/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, LONGEST_PAGE);
}

function findReason(value: unknown): string {
  if (typeof value === 'string') return value.trim();
  if (Array.isArray(value)) return value.map(findReason).filter(Boolean).join('; ');
  if (!isRecord(value)) return '';
  const reason = passedOnReason(value) || MEMBERS.map((name) => findReason(value[name])).find(Boolean) || '';
  // Which part of the request it is about.
  const place = Array.isArray(value.loc) ? value.loc.join('.') : '';
  return place && reason ? `${place}: ${reason}` : reason;
}

/** A gateway's own words only say that somebody behind it has refused. */
function passedOnReason({ metadata }: JsonRecord): string {
  const raw = textOf(recordOf(metadata), 'raw');
  return findReason(parseJson(raw)) || plainReason(raw);
}
