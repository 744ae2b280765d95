import { recordOf } from '../../../shared/api/json_record';

/** A member as a trimmed text; empty when it is none. */
export function trimmedText(input: unknown, name: string): string {
  const value = recordOf(input)[name];
  return typeof value === 'string' ? value.trim() : '';
}

export function requiredId(input: unknown, name: string): string {
  const id = trimmedText(input, name);
  if (id === '') throw new Error(`${name} is required`);
  return id;
}
