import { isRecord } from '../../../shared/api/json_record';
import type { Messages } from '../merge/message_reading';

/**
 * The next value with everything that equals the previous one taken from there, down to the value itself: who
 * compares records by identity then sees only real changes.
 */
export function shareUnchanged<Value>(previous: unknown, next: Value): Value {
  return share(previous, next) as Value;
}

function share(previous: unknown, next: unknown): unknown {
  if (Object.is(previous, next)) return previous;
  if (Array.isArray(previous) && Array.isArray(next)) {
    const shared = next.map((item, index) => share(previous[index], item));
    const isSame = previous.length === next.length && shared.every((item, index) => item === previous[index]);
    return isSame ? previous : shared;
  }
  if (!isRecord(previous) || !isRecord(next)) return next;
  const names = Object.keys(next);
  const shared = Object.fromEntries(names.map((name) => [name, share(previous[name], next[name])]));
  const isSame =
    Object.keys(previous).length === names.length &&
    names.every((name) => name in previous && Object.is(shared[name], previous[name]));
  return isSame ? previous : shared;
}

/** The same for messages, which keep their ids but not their places. */
export function shareMessages(previous: Messages, next: Messages): Messages {
  if (previous === next || previous.length === 0) return next;
  const known = new Map(previous.map((message) => [message.id, message]));
  const shared = next.map((message) => {
    const before = known.get(message.id);
    return before ? shareUnchanged(before, message) : message;
  });
  const isSame = shared.length === previous.length && shared.every((message, at) => message === previous[at]);
  return isSame ? previous : shared;
}
