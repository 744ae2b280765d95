import { isRecord, type JsonRecord } from '../../../shared/api/json_record';

/** A member that must be a text with something in it; comes back trimmed. */
export function requireText(input: unknown, name: string): string {
  const value = isRecord(input) ? input[name] : undefined;
  const text = typeof value === 'string' ? value.trim() : '';
  if (text === '') throw new Error(`Invalid or missing ${name}`);
  return text;
}

/** Only the named members that the input has, in the order of the names. */
export function pickPresent(input: unknown, names: readonly string[]): JsonRecord {
  if (!isRecord(input)) return {};
  return Object.fromEntries(
    names.filter((name) => input[name] !== undefined).map((name) => [name, input[name]]),
  );
}
