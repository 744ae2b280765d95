import { isRecord } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';

interface CheckedFileReference {
  relativePath: string;
  expectedHash: string | null;
}

/** The usable ids of a list, each once; null when there is none. */
export function normalizeQueueItemIds(value: unknown): string[] | null {
  if (!Array.isArray(value)) return null;
  const ids = new Set<string>();
  for (const element of value) {
    const id = optionalTrimmed(element);
    if (id !== null) ids.add(id);
  }
  return ids.size > 0 ? [...ids] : null;
}

/** The usable references of a list; null when there is none. */
export function normalizeFileReferences(value: unknown): CheckedFileReference[] | null {
  if (!Array.isArray(value)) return null;
  const references = value.flatMap((element) => {
    const relativePath = isRecord(element) ? optionalTrimmed(element.relativePath) : null;
    if (relativePath === null) return [];
    return [{ relativePath, expectedHash: optionalTrimmed(element.expectedHash) }];
  });
  return references.length > 0 ? references : null;
}
