import { recordOf, textOf } from '../../../shared/api/json_record';

const SHOWN_BODY_LENGTH = 200;

/** What a body holds when it is JSON. */
function parseJson(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return undefined;
  }
}

/** The first of the members that says something, else the status; a body that is no JSON may follow it. */
export function refusalText(
  { status, text }: { status: number; text: string },
  members: readonly string[],
  { showsBody }: { showsBody: boolean },
): string {
  const json = parseJson(text);
  if (json) return textOf(recordOf(json.value), ...members) || `HTTP ${status}`;
  return showsBody && text !== '' ? `HTTP ${status}: ${text.slice(0, SHOWN_BODY_LENGTH)}` : `HTTP ${status}`;
}
