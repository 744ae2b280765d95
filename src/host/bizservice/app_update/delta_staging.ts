import { chmod, mkdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { move } from '../../../platform/move';
import type { AppUpdateDownloadProgress } from '../../../shared/api/app_update_records';
import { HttpFailure, httpGet } from '../../call/http/http_get';
import { MOST_PACKAGE_BYTES, receiveFile } from '../../call/http/received_file';
import type { DeltaUpdate } from './delta_check';
import type { DeltaUpdateComponent } from './delta_manifest';

const TRANSFER_IDLE_LIMIT_MS = 300_000;

/** A part of the update arrived otherwise than its manifest promised. */
export class DamagedComponentError extends Error {}

/** Fetches the parts of an update into the folder; each gets its name once it has proved good. */
export async function stageDelta(
  { components }: DeltaUpdate,
  folder: string,
  onProgress: (progress: AppUpdateDownloadProgress) => void,
): Promise<number> {
  const names = new Set(components.map(({ name }) => name));
  if (names.size < components.length || ![...names].every(isPlainFileName))
    throw new Error(`Unsafe component name: ${components.map(({ name }) => name).join(', ')}`);
  await mkdir(folder, { recursive: true });
  const totalBytes = components.reduce((sum, { size }) => sum + size, 0);
  let finishedBytes = 0;
  for (const component of components) {
    finishedBytes += await stageComponent(component, folder, (bytes) => {
      const bytesDownloaded = finishedBytes + bytes;
      const percent =
        totalBytes > 0 ? Math.min(100, Math.round((bytesDownloaded / totalBytes) * 10_000) / 100) : 0;
      onProgress({ bytesDownloaded, totalBytes, percent });
    });
  }
  return finishedBytes;
}

const isPlainFileName = (name: string): boolean =>
  name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name);

async function stageComponent(
  { type, name, url, sha256, size }: DeltaUpdateComponent,
  folder: string,
  onBytes: (bytes: number) => void,
): Promise<number> {
  const { status, body } = await httpGet(url, { idleLimitMs: TRANSFER_IDLE_LIMIT_MS });
  if (status < 200 || status > 299) {
    body.destroy();
    throw new Error(`Failed to download component ${name}: HTTP ${status}`);
  }
  const file = join(folder, name);
  const part = `${file}.part`;
  try {
    const received = await receiveFile(body, part, { mostBytes: size || MOST_PACKAGE_BYTES, onBytes });
    if (size > 0 && size !== received.bytes)
      throw new DamagedComponentError(
        `Component ${name} size mismatch: expected ${size}, got ${received.bytes}`,
      );
    if (sha256.toLowerCase() !== received.sha256)
      throw new DamagedComponentError(
        `Component ${name} checksum mismatch: expected ${sha256}, got ${received.sha256}`,
      );
    if (type === 'daemon') await chmod(part, 0o755);
    await move(part, file);
    return received.bytes;
  } catch (error) {
    const isTooLong = error instanceof HttpFailure && error.reason === 'size';
    throw isTooLong ? new DamagedComponentError(`Component ${name}: ${error.message}`) : error;
  } finally {
    await rm(part, { force: true });
  }
}
