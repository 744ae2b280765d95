import { join } from 'node:path';
import { atomicWriteJson, readJsonRecord, textMember } from '../../common/json_file';

/** An update's record of the daemon copy that it installed. */
interface DaemonMeta {
  /** The client version with which the copy came. */
  version: string;
  /** The version of the application that installed it. */
  baseAppVersion: string;
  sha256: string;
  installedAt: string;
}

export const resolveDaemonMetaPath = (dataDir: string): string => join(dataDir, 'bin', 'reraviziv.meta.json');

export function readDaemonMeta(dataDir: string): DaemonMeta | undefined {
  const folder = dataDir.trim();
  const record = folder ? readJsonRecord(resolveDaemonMetaPath(folder)) : undefined;
  if (!record) return undefined;
  const meta = {
    version: textMember(record, 'version'),
    baseAppVersion: textMember(record, 'baseAppVersion'),
    sha256: textMember(record, 'sha256'),
    installedAt: textMember(record, 'installedAt'),
  };
  return meta.version && meta.baseAppVersion ? meta : undefined;
}

export function writeDaemonMeta(dataDir: string, meta: DaemonMeta): void {
  atomicWriteJson(resolveDaemonMetaPath(dataDir), meta);
}
