import type { JsonRecord } from '../../shared/api/json_record';

const isSilent = (value: unknown): boolean =>
  value === undefined ||
  value === null ||
  (typeof value === 'string' && value.trim() === '') ||
  (Array.isArray(value) && value.length === 0);

const inCamelCase = (name: string): string =>
  name.replace(/(?<=[a-z\d])_([a-z\d])/g, (_, letter: string) => letter.toUpperCase());

/**
 * Puts the members that other daemons and services spell in snake case, or give other names, under the names that the
 * interface reads; where both say something, those win. What was there stays, since it may be sent back.
 */
export function normalizeMemberNames<Answer extends JsonRecord>(
  answer: Answer,
  otherNames: Readonly<Record<string, readonly string[]>> = {},
): Answer {
  const added: JsonRecord = {};
  const read = (name: string): unknown => added[name] ?? answer[name];
  const fill = (name: string, value: unknown) => {
    if (isSilent(read(name)) && !isSilent(value)) added[name] = value;
  };
  for (const [name, value] of Object.entries(answer)) fill(inCamelCase(name), value);
  for (const [name, others] of Object.entries(otherNames)) {
    for (const other of others) fill(name, read(other));
  }
  return { ...answer, ...added };
}
