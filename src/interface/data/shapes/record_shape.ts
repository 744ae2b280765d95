import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { LONGEST_NAME } from '../../../shared/api/longest_name';

/**
 * Takes what the daemon promises to be a value, and gives back one that is: the same where it keeps the promise,
 * else what comes nearest.
 */
export type Shape<Value> = (claimed: unknown) => Value;

/** Some daemons give numbers as names and ids. */
export function text(claimed: unknown): string | undefined {
  if (typeof claimed === 'string') return claimed;
  return typeof claimed === 'number' ? String(claimed) : undefined;
}

/** A name or title. Older daemons have taken some that are longer than a screen can draw. */
export const title = (claimed: unknown): string | undefined => text(claimed)?.slice(0, LONGEST_NAME);

export const number = (claimed: unknown): number | undefined =>
  typeof claimed === 'number' ? claimed : undefined;

export const flag = (claimed: unknown): boolean | undefined =>
  typeof claimed === 'boolean' ? claimed : undefined;

/** One of a few words; others mean nothing here. */
export const oneOf =
  <Word extends string>(...words: readonly Word[]): Shape<Word | undefined> =>
  (claimed) =>
    words.find((word) => word === claimed);

/** For members that always have to be there. */
export const required =
  <Value, Fallback>(shape: Shape<Value | undefined>, fallback: Fallback): Shape<Value | Fallback> =>
  (claimed) =>
    shape(claimed) ?? fallback;

/** For members in which null says something. */
export const nullable =
  <Value>(shape: Shape<Value | undefined>): Shape<Value | null | undefined> =>
  (claimed) =>
    claimed === null ? null : shape(claimed);

/** For a member that its reader puts in order itself. */
export const READ_ELSEWHERE = 'read elsewhere';

/** Every member that the type names, so that none is forgotten; whoever reads what may be anything looks for himself. */
type Members<Whole> = {
  [Name in keyof Whole as string extends Name ? never : unknown extends Whole[Name] ? never : Name]-?:
    | Shape<Whole[Name]>
    | typeof READ_ELSEWHERE;
};

/** The same shape for several members. */
export function each<Name extends string, Value>(
  shape: Shape<Value>,
  ...names: readonly Name[]
): Record<Name, Shape<Value>> {
  // The compiler can't follow the names through the entries.
  return Object.fromEntries(names.map((name) => [name, shape])) as Record<Name, Shape<Value>>;
}

/** A member that can't be used is left out; those that the type doesn't name stay as they are. */
export function record<Whole extends object>(members: Members<Whole>): Shape<Whole | undefined> {
  const shapes = Object.entries<Shape<unknown> | typeof READ_ELSEWHERE>(members).flatMap(
    ([name, shape]): [string, Shape<unknown>][] => (shape === READ_ELSEWHERE ? [] : [[name, shape]]),
  );
  return (claimed) => {
    if (!isRecord(claimed)) return undefined;
    let shaped: JsonRecord = claimed;
    for (const [name, shape] of shapes) {
      const value = shape(claimed[name]);
      if (value === claimed[name]) continue;
      if (shaped === claimed) shaped = { ...claimed };
      if (value === undefined) delete shaped[name];
      else shaped[name] = value;
    }
    // The members that the compiler knows have their shape now; it can't follow that through their names.
    return shaped as Whole;
  };
}

/** Leaves out what is no such item, or has nothing to be known by. */
export function list<Item>(shape: Shape<Item | undefined>, key?: keyof Item): Shape<Item[] | undefined> {
  return (claimed) => {
    if (!Array.isArray(claimed)) return undefined;
    const shaped = claimed.flatMap((entry: unknown): Item[] => {
      const item = shape(entry);
      const isKnown = item !== undefined && (key === undefined || Boolean(item?.[key]));
      return isKnown ? [item] : [];
    });
    const isSame = shaped.length === claimed.length && shaped.every((item, index) => item === claimed[index]);
    return isSame ? claimed : shaped;
  };
}

/** Items by a name that the user or the daemon has chosen. */
export function dictionary<Item>(shape: Shape<Item | undefined>): Shape<Record<string, Item> | undefined> {
  return (claimed) => {
    if (!isRecord(claimed)) return undefined;
    const entries = Object.entries(claimed).flatMap(([name, entry]): [string, Item][] => {
      const item = shape(entry);
      return item === undefined ? [] : [[name, item]];
    });
    return Object.fromEntries(entries);
  };
}

/** A record of whose members nothing is known. */
export const anyRecord = record<JsonRecord>({});
