import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';

/** A member that must be a text with something in it; comes back trimmed. */
export function requireText(input: unknown, name: string): string {
  const text = trimmedText(input, name);
  if (text === '') throw new Error(`Invalid or missing ${name}`);
  return text;
}

/** A member as a trimmed text; empty when it is none. */
export function trimmedText(input: unknown, name: string): string {
  return optionalTrimmed(recordOf(input)[name]) ?? '';
}

/** Like `requireText`, in the words of the handlers that speak of project groups, providers and clips. */
export function requiredId(input: unknown, name: string): string {
  const id = trimmedText(input, name);
  if (id === '') throw new Error(`${name} is required`);
  return id;
}

/** Only the named members that the input has, in the order of the names. */
export function pickPresent(input: unknown, names: readonly string[]): JsonRecord {
  const present = recordOf(input);
  return Object.fromEntries(
    names.filter((name) => present[name] !== undefined).map((name) => [name, present[name]]),
  );
}
