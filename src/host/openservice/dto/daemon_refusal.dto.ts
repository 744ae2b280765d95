import { codeOfSentence, type FailureDetails } from '../../../shared/api/failure';
import { isRecord, recordOf, textOf } from '../../../shared/api/json_record';
import type { DaemonAnswer } from '../../call/daemon_http/daemon_request';

const SHOWN_BODY_LENGTH = 200;
const LONG_BODY_LENGTH = 300;

type Refusal = Pick<DaemonAnswer, 'status' | 'text'>;

/** The value in a JSON body, in a record: the value itself may be null. */
function parseJson(text: string): { value: unknown } | undefined {
  try {
    return { value: JSON.parse(text) };
  } catch {
    return undefined;
  }
}

/** For commands, which a daemon may also refuse in an answer that looks like a success. */
export function readOutcome(answer: DaemonAnswer): DaemonAnswer {
  const isRefused = recordOf(parseJson(answer.text)?.value).success === false;
  return isRefused ? { ...answer, isSuccess: false } : answer;
}

/** The first of the members that says something, else the status; a body that is no JSON may follow it. */
export function refusalText(
  { status, text }: Refusal,
  members: readonly string[],
  { showsBody }: { showsBody: boolean },
): string {
  const json = parseJson(text);
  if (json) return textOf(recordOf(json.value), ...members) || `HTTP ${status}`;
  return showsBody && text !== '' ? `HTTP ${status}: ${text.slice(0, SHOWN_BODY_LENGTH)}` : `HTTP ${status}`;
}

/** The refusal's own details, whatever text its caller makes of it. */
export function refusalDetails({ status, text }: Refusal): FailureDetails {
  const json = parseJson(text);
  const body = recordOf(json?.value);
  // A proxy between here and the daemon may answer with a page.
  const words = json || text.trimStart().startsWith('<') ? '' : text.trim().slice(0, SHOWN_BODY_LENGTH);
  const explanation = textOf(body, 'message', 'errorMessage', 'error').trim() || words;
  return {
    status,
    code: codeOfSentence(explanation) ?? (textOf(body, 'errorCode', 'code') || undefined),
    explanation: explanation || undefined,
  };
}

/** Why an extension could not be listed, shown, installed or removed. */
export function readDaemonErrorMessage({ status, text }: Refusal, failure: string): string {
  const fallback = `${failure} (${status})`;
  const json = parseJson(text);
  if (json) return textOf(recordOf(json.value), 'errorMessage', 'error', 'message').trim() || fallback;
  return text.trim() === '' ? fallback : `${fallback}: ${text.slice(0, LONG_BODY_LENGTH)}`;
}

export function feedbackRefusalText({ status, text }: Refusal, failure: string): string {
  const fallback = `${failure} (${status})`;
  const json = parseJson(text);
  if (!json) return text.trim() === '' ? fallback : text.slice(0, LONG_BODY_LENGTH);
  return isRecord(json.value) && typeof json.value.error === 'string' ? json.value.error : fallback;
}

/** Why the clip service refused; `fallback` where its answer doesn't say. */
export function describeDaemonFailure(text: string, fallback: string): string {
  const json = parseJson(text);
  if (json) return textOf(recordOf(json.value), 'error', 'message') || fallback;
  return text.slice(0, SHOWN_BODY_LENGTH) || fallback;
}
