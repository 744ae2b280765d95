import { parseRecord, recordOf, textOf } from '../../shared/api/json_record';

const LONGEST_REASON = 300;

/** What a service says of a refusal. */
export function reasonIn(text: string): string {
  const { error, message } = parseRecord(text) ?? {};
  return textOf({ error, message, inner: recordOf(error).message }, 'inner', 'message', 'error').slice(
    0,
    LONGEST_REASON,
  );
}

/** The same of a text or a web page that stands in an answer's place. */
export function plainReason(text: string): string {
  return text
    .replace(/<(script|style)\b[\s\S]*?<\/\1>|<[^>]*>/gi, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, LONGEST_REASON);
}
