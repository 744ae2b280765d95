import { isRecord } from '../../shared/api/json_record';

/*
 * Records come anew with every reading, mostly as they were. Who compares them by identity sees only real changes
 * when the old record stays wherever the new one says the same.
 */

function isSameValue(left: unknown, right: unknown): boolean {
  if (Object.is(left, right)) return true;
  if (Array.isArray(left) && Array.isArray(right)) {
    return left.length === right.length && left.every((item, index) => isSameValue(item, right[index]));
  }
  if (!isRecord(left) || !isRecord(right)) return false;
  // A field without a value is as good as none.
  return [...new Set([...Object.keys(left), ...Object.keys(right)])].every((name) =>
    isSameValue(left[name], right[name]),
  );
}

/** The known value where the next one says the same. */
export const keepSame = <Value>(known: Value | null | undefined, next: Value): Value =>
  known != null && isSameValue(known, next) ? known : next;

/** The next list with the known items that it repeats; the known list itself when it repeats them all. */
export function keepSameItems<Item>(known: readonly Item[], next: readonly Item[]): readonly Item[] {
  const items = next.map((item, index) => keepSame(known[index], item));
  return items.length === known.length && items.every((item, index) => item === known[index]) ? known : items;
}

type Entries<Value> = Readonly<Record<string, Value>>;

export function keepSameEntries<Value>(known: Entries<Value>, next: Entries<Value>): Entries<Value> {
  const names = Object.keys(next);
  const entries = Object.fromEntries(
    Object.entries(next).map(([name, value]) => [name, keepSame(known[name], value)]),
  );
  const isSame =
    names.length === Object.keys(known).length && names.every((name) => entries[name] === known[name]);
  return isSame ? known : entries;
}
