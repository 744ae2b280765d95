import { isRecord, type JsonRecord } from '../../../shared/api/json_record';

/**
 * Takes what the daemon promises to be a value, and gives back one that is: the same where it keeps the promise,
 * else what comes nearest.
 */
export type Order<Value> = (claimed: unknown) => Value;

/** Some daemons give numbers as names and ids. */
export function text(claimed: unknown): string | undefined {
  if (typeof claimed === 'string') return claimed;
  return typeof claimed === 'number' ? String(claimed) : undefined;
}

export const number = (claimed: unknown): number | undefined =>
  typeof claimed === 'number' ? claimed : undefined;

export const flag = (claimed: unknown): boolean | undefined =>
  typeof claimed === 'boolean' ? claimed : undefined;

/** One of a few words; others mean nothing here. */
export const oneOf =
  <Word extends string>(...words: readonly Word[]): Order<Word | undefined> =>
  (claimed) =>
    words.find((word) => word === claimed);

/** For members that always have to be there. */
export const required =
  <Value, Fallback>(order: Order<Value | undefined>, fallback: Fallback): Order<Value | Fallback> =>
  (claimed) =>
    order(claimed) ?? fallback;

/** For members in which null says something. */
export const nullable =
  <Value>(order: Order<Value | undefined>): Order<Value | null | undefined> =>
  (claimed) =>
    claimed === null ? null : order(claimed);

/** For a member that its reader puts in order itself. */
export const READ_ELSEWHERE = 'read elsewhere';

/** Every member that the type names, so that none is forgotten; whoever reads what may be anything looks for himself. */
type Members<Whole> = {
  [Name in keyof Whole as string extends Name ? never : unknown extends Whole[Name] ? never : Name]-?:
    | Order<Whole[Name]>
    | typeof READ_ELSEWHERE;
};

/** The same order for several members. */
export function each<Name extends string, Value>(
  order: Order<Value>,
  ...names: readonly Name[]
): Record<Name, Order<Value>> {
  // The compiler can't follow the names through the entries.
  return Object.fromEntries(names.map((name) => [name, order])) as Record<Name, Order<Value>>;
}

/** A member that can't be used is left out; those that the type doesn't name stay as they are. */
export function record<Whole extends object>(members: Members<Whole>): Order<Whole | undefined> {
  const orders = Object.entries<Order<unknown> | typeof READ_ELSEWHERE>(members).flatMap(
    ([name, order]): [string, Order<unknown>][] => (order === READ_ELSEWHERE ? [] : [[name, order]]),
  );
  return (claimed) => {
    if (!isRecord(claimed)) return undefined;
    let ordered: JsonRecord = claimed;
    for (const [name, order] of orders) {
      const value = order(claimed[name]);
      if (value === claimed[name]) continue;
      if (ordered === claimed) ordered = { ...claimed };
      if (value === undefined) delete ordered[name];
      else ordered[name] = value;
    }
    // The members that the compiler knows are in order now; it can't follow that through their names.
    return ordered as Whole;
  };
}

/** Leaves out what is no such item, or has nothing to be known by. */
export function list<Item>(order: Order<Item | undefined>, key?: keyof Item): Order<Item[] | undefined> {
  return (claimed) => {
    if (!Array.isArray(claimed)) return undefined;
    const ordered = claimed.flatMap((entry: unknown): Item[] => {
      const item = order(entry);
      const isKnown = item !== undefined && (key === undefined || Boolean(item?.[key]));
      return isKnown ? [item] : [];
    });
    const isSame =
      ordered.length === claimed.length && ordered.every((item, index) => item === claimed[index]);
    return isSame ? claimed : ordered;
  };
}

/** Items by a name that the user or the daemon has chosen. */
export function dictionary<Item>(order: Order<Item | undefined>): Order<Record<string, Item> | undefined> {
  return (claimed) => {
    if (!isRecord(claimed)) return undefined;
    const entries = Object.entries(claimed).flatMap(([name, entry]): [string, Item][] => {
      const item = order(entry);
      return item === undefined ? [] : [[name, item]];
    });
    return Object.fromEntries(entries);
  };
}

/** A record of whose members nothing is known. */
export const anyRecord = record<JsonRecord>({});
