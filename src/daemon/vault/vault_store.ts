/*
 * Keeps one vault envelope in `vault.json` within the given folder. Null means that none has been
 * stored yet.
 */
import { join } from 'node:path';
import { isRecord, type JsonRecord } from '../../shared/api/json_record';
import { JsonFile } from '../state/json_file';

interface VaultDocument {
  vault: JsonRecord | null;
}

/**
 * Checks only the outer shape; what the envelope contains is left to the route that accepts it.
 */
const isDocument = (value: unknown): value is VaultDocument =>
  isRecord(value) && (value.vault === null || isRecord(value.vault));

/** The sealed envelope of the user's vault; only the client can open it. */
export class VaultStore {
  private readonly file: JsonFile<VaultDocument>;

  constructor(folder: string) {
    this.file = new JsonFile(join(folder, 'vault.json'), isDocument, () => ({ vault: null }));
  }

  get envelope(): JsonRecord | null {
    return this.file.value.vault;
  }

  replace(envelope: JsonRecord): void {
    this.file.replace({ vault: envelope });
  }
}
