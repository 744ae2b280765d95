import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord } from '../../../shared/api/json_record';
import { isMissing, replaceFile } from '../../common/replace_file';

const OWNER_ONLY = 0o600;

interface LocalVault {
  success: boolean;
  metadata: unknown;
}

/** The vault's files on the user's disk: its metadata and the core's provider list. */
export class VaultFiles {
  private readonly metadataFile: string;
  private readonly providersFile: string;

  constructor(dataDirectory: string) {
    this.metadataFile = join(dataDirectory, 'vault_metadata.json');
    this.providersFile = join(dataDirectory, 'plugin/datas/@tessarin.core/config.json');
  }

  writeMetadata(metadata: unknown): Promise<void> {
    return replaceFile(this.metadataFile, JSON.stringify(metadata, null, 2), OWNER_ONLY);
  }

  async readMetadata(): Promise<LocalVault> {
    try {
      return { success: true, metadata: JSON.parse(await readFile(this.metadataFile, 'utf8')) };
    } catch (error) {
      return { success: isMissing(error), metadata: null };
    }
  }

  /** Only for a host without a daemon: a running one replaces the list itself. */
  async writeCoreProviderConfig(providers: unknown[]): Promise<void> {
    const text = await readFile(this.providersFile, 'utf8').catch((error: unknown) => {
      if (isMissing(error)) return '{}';
      throw error;
    });
    let present: unknown;
    try {
      present = JSON.parse(text);
    } catch {
      throw new Error('provider configuration could not be read; refusing to overwrite it');
    }
    if (!isRecord(present))
      throw new Error('provider configuration must contain a providers field; refusing to overwrite it');
    const configuration = `${JSON.stringify({ ...present, providers }, null, 2)}\n`;
    await replaceFile(this.providersFile, configuration, OWNER_ONLY);
  }
}
