import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../shared/api/json_record';
import { isMissing, replaceFile } from '../../common/replace_file';

function replaceOwnFile(folder: string, name: string, text: string): Promise<void> {
  const temporary = join(folder, `.${name}.${process.pid}.${Date.now()}.tmp`);
  return replaceFile(join(folder, name), temporary, text, 0o600);
}

export interface LocalVault {
  success: boolean;
  metadata: unknown;
}

/** What the host keeps of the vault on the user's disk: its metadata and the core's provider list. */
export class VaultFiles {
  constructor(private readonly dataDirectory: string) {}

  writeMetadata(metadata: unknown): Promise<void> {
    return replaceOwnFile(this.dataDirectory, 'vault_metadata.json', JSON.stringify(metadata, null, 2));
  }

  async readMetadata(): Promise<LocalVault> {
    try {
      const text = await readFile(join(this.dataDirectory, 'vault_metadata.json'), 'utf8');
      return { success: true, metadata: JSON.parse(text) };
    } catch (error) {
      return { success: isMissing(error), metadata: null };
    }
  }

  /** Only for a host without a daemon: a running one replaces the list itself. */
  async writeCoreProviderConfig(providers: unknown[]): Promise<void> {
    const folder = join(this.dataDirectory, 'plugin/datas/@tessarin.core');
    let text: string | undefined;
    try {
      text = await readFile(join(folder, 'config.json'), 'utf8');
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
    let present: unknown = {};
    try {
      if (text !== undefined) present = JSON.parse(text);
    } catch {
      throw new Error('provider configuration could not be read; refusing to overwrite it');
    }
    if (!isRecord(present))
      throw new Error('provider configuration must contain a providers field; refusing to overwrite it');
    await replaceOwnFile(folder, 'config.json', `${JSON.stringify({ ...present, providers }, null, 2)}\n`);
  }
}
