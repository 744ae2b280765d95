import { isRecord } from '../../shared/api/json_record';
import { stableStringify } from './shared_reads';

const isSame = (left: unknown, right: unknown) => stableStringify(left) === stableStringify(right);

/**
 * The latest value with the members that somebody has changed since it was `before`, and nothing else of theirs:
 * what another window has saved meanwhile stays.
 */
export function withOwnChanges<Value extends object>(latest: Value, before: Value, own: Value): Value {
  const merged = { ...latest };
  for (const [name, value] of Object.entries(own)) {
    const [then, now] = [Reflect.get(before, name), Reflect.get(latest, name)];
    if (isSame(value, then)) continue;
    const isNested = isRecord(value) && isRecord(then) && isRecord(now);
    Object.assign(merged, { [name]: isNested ? withOwnChanges(now, then, value) : value });
  }
  for (const name of Object.keys(before)) if (!Object.hasOwn(own, name)) Reflect.deleteProperty(merged, name);
  return merged;
}
