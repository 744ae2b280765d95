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
