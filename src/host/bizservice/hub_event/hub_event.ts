import { isRecord, type JsonRecord } from '../../../shared/api/json_record';

/** One of the daemon's own events, under the host's name for its kind. */
export interface HubEvent {
  name: string;
  payload: JsonRecord;
  /**
   * The value in the payload's own JSON text, which repeats the fields or holds all of them; the payload itself
   * where it has no such text, and nothing where the text is no JSON.
   */
  content: unknown;
}

export function readHubEvent(name: string, payload: JsonRecord): HubEvent {
  const { payloadJson } = payload;
  if (typeof payloadJson !== 'string') return { name, payload, content: payload };
  try {
    return { name, payload, content: JSON.parse(payloadJson) };
  } catch {
    return { name, payload, content: undefined };
  }
}

export function firstText(...values: unknown[]): string | undefined {
  return values.find((value): value is string => typeof value === 'string' && value !== '');
}

/** The first record among the values, or none. */
export function firstRecord(...values: unknown[]): JsonRecord | undefined {
  return values.find(isRecord);
}
