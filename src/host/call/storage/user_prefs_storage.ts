import { join, resolve } from 'node:path';
import type { JsonRecord } from '../../../shared/api/json_record';
import { readJsonForChange, readJsonRecord } from '../../common/json_file';
import { replaceFile } from '../../common/replace_file';

/** The one document of the user's preferences. Several services keep their part in it. */
export class UserPrefsStorage {
  private lastUpdate: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly dataDir: string,
    private readonly environment: NodeJS.ProcessEnv = process.env,
  ) {}

  resolveFile(): string {
    const named = this.environment.TESSARIN_USER_PREFS_FILE?.trim();
    return named ? resolve(named) : join(this.dataDir, 'core', 'user.json');
  }

  /** Empty when there is no document that can be read. */
  read(): JsonRecord {
    return readJsonRecord(this.resolveFile()) ?? {};
  }

  /**
   * Writes what the change makes of the stored document; false when that failed and the file is as it was.
   * Changes run one after another, so no writer loses another one's part.
   */
  update(change: (document: JsonRecord) => JsonRecord): Promise<boolean> {
    const update = this.lastUpdate.then(async () => {
      try {
        const file = this.resolveFile();
        await replaceFile(file, JSON.stringify(change(readJsonForChange(file) ?? {}), null, 2));
        return true;
      } catch (error) {
        console.warn('[USER_PREFS_WRITE_FAILED]', error);
        return false;
      }
    });
    this.lastUpdate = update;
    return update;
  }
}
