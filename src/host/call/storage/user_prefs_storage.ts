import { randomBytes } from 'node:crypto';
import { copyFile, readFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { isMissing, replaceFile } from '../../common/replace_file';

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
  async read(): Promise<JsonRecord> {
    try {
      return parseRecord(await readFile(this.resolveFile(), 'utf8')) ?? {};
    } catch {
      return {};
    }
  }

  /**
   * Writes what the change makes of the stored document; false when that failed and the file is as it was.
   * Changes run one after another, so no writer loses another one's part.
   */
  update(change: (document: JsonRecord) => JsonRecord): Promise<boolean> {
    const update = this.lastUpdate.then(async () => {
      try {
        const file = this.resolveFile();
        const text = JSON.stringify(change(await readForChange(file)), null, 2);
        const temporary = `${file}.tmp.${Date.now().toString(16)}_${randomBytes(4).toString('hex')}`;
        await replaceFile(file, temporary, text);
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

/** A file that exists but can't be read may hold everything: it must not be replaced. */
async function readForChange(file: string): Promise<JsonRecord> {
  let text: string;
  try {
    text = await readFile(file, 'utf8');
  } catch (error) {
    if (isMissing(error)) return {};
    throw error;
  }
  const document = parseRecord(text);
  if (!document) await copyFile(file, `${file}.damaged-${Date.now()}`);
  return document ?? {};
}
