import { copyFileSync, readFileSync } from 'node:fs';
import { type JsonRecord, parseRecord } from '../../shared/api/json_record';
import { optionalTrimmed } from '../../shared/api/json_value';
import { isMissing, replaceFileSync } from './replace_file';

/** The JSON object in the file; nothing when it is missing, unreadable or something else. */
export function readJsonRecord(path: string): JsonRecord | undefined {
  try {
    return parseRecord(readFileSync(path, 'utf8'));
  } catch {
    return undefined;
  }
}

/**
 * The same before a change: nothing only when there is no file. One that exists but can't be read may hold
 * everything, so it must not be replaced; of a damaged one a copy stays.
 */
export function readJsonForChange(path: string): JsonRecord | undefined {
  let text: string;
  try {
    text = readFileSync(path, 'utf8');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
  const record = parseRecord(text);
  if (!record) copyFileSync(path, `${path}.damaged-${Date.now()}`);
  return record;
}

export function atomicWriteJson(path: string, value: unknown, options?: { isPrivate: boolean }): void {
  replaceFileSync(path, `${JSON.stringify(value, null, 2)}\n`, options);
}

/** The trimmed text under the key; empty when there is none. */
export function textMember(record: JsonRecord, key: string): string {
  return optionalTrimmed(record[key]) ?? '';
}
