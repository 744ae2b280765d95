import { existsSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { move } from '../../../platform/move';
import type {
  AppUpdateCheckResult,
  AppUpdateClientInfo,
  AppUpdateDownloadProgress,
  AppUpdateDownloadResult,
} from '../../../shared/api/app_update_records';
import { HttpFailure, httpGet } from '../../call/http/http_get';
import { MOST_PACKAGE_BYTES, receiveFile } from '../../call/http/received_file';
import { updateTexts } from '../../common/texts/update_texts';
import { buildUserAgent, describeRequestFailure, isHttpUrl, isSha256Hex } from './update_request';

const DOWNLOAD_TIMEOUT_MS = 300_000;

interface PackageDownload {
  artifact: NonNullable<AppUpdateCheckResult['artifact']>;
  version: string;
  folder: string;
  client: AppUpdateClientInfo;
  /** Shows the package in the file manager. */
  reveal?: (path: string) => void;
  onProgress(progress: AppUpdateDownloadProgress): void;
}

export const failedDownload = (
  errorCode: AppUpdateDownloadResult['errorCode'],
  errorMessage: string,
): AppUpdateDownloadResult => ({
  status: 'error',
  filePath: null,
  sha256: null,
  bytes: null,
  revealed: false,
  errorCode,
  errorMessage,
});

/** Puts a package into the folder if it is what the manifest promised. */
export async function downloadAndVerify(download: PackageDownload): Promise<AppUpdateDownloadResult> {
  const { artifact, version, folder, client, reveal, onProgress } = download;
  const { url, size } = artifact;
  if (!isHttpUrl(url) || !isSha256Hex(artifact.sha256))
    return failedDownload('invalid-manifest', updateTexts().invalidPackage);
  await mkdir(folder, { recursive: true });
  const target = uniqueDestPath(folder, artifactFileName(url, version));
  const partial = `${target}.partial`;
  try {
    const headers = { 'User-Agent': buildUserAgent(client) };
    const { status, contentLength, body } = await httpGet(url, { headers, idleLimitMs: DOWNLOAD_TIMEOUT_MS });
    if (status !== 200) {
      body.destroy();
      return failedDownload('http', updateTexts().downloadRefused(status, url));
    }
    const totalBytes = contentLength || size;
    const { bytes, sha256 } = await receiveFile(body, partial, {
      mostBytes: size || MOST_PACKAGE_BYTES,
      onBytes(bytesDownloaded) {
        const percent = totalBytes > 0 ? Math.min(100, Math.round((bytesDownloaded * 100) / totalBytes)) : 0;
        onProgress({ bytesDownloaded, totalBytes, percent });
      },
    });
    if (sha256 !== artifact.sha256.toLowerCase())
      return failedDownload('checksum-mismatch', updateTexts().damaged);
    if (size > 0 && size !== bytes)
      return failedDownload('checksum-mismatch', updateTexts().otherSize(bytes, size));
    await move(partial, target);
    return {
      status: 'ok',
      filePath: target,
      sha256,
      bytes,
      revealed: tryToReveal(target, reveal),
      errorCode: null,
      errorMessage: null,
    };
  } catch (error) {
    const isTooLong = error instanceof HttpFailure && error.reason === 'size';
    return failedDownload(
      isTooLong ? 'checksum-mismatch' : 'network',
      updateTexts().downloadFailed(describeRequestFailure(error)),
    );
  } finally {
    await rm(partial, { force: true });
  }
}

function tryToReveal(path: string, reveal: PackageDownload['reveal']): boolean {
  try {
    reveal?.(path);
    return reveal !== undefined;
  } catch {
    return false;
  }
}

/** The last part of the address, if it can be the name of a file. */
function artifactFileName(url: string, version: string): string {
  let name = '';
  try {
    name = decodeURIComponent(new URL(url).pathname.split('/').at(-1) ?? '');
  } catch {
    // Not decodable, so no name.
  }
  if (name === '' || name === '.' || name === '/' || name.includes('..')) name = `tessarin-${version}`;
  return name.replace(/[^A-Za-z0-9._-]/g, '_');
}

function uniqueDestPath(folder: string, name: string): string {
  const { name: stem, ext } = parse(name);
  let path = join(folder, name);
  for (let count = 1; existsSync(path); count += 1) path = join(folder, `${stem}-${count}${ext}`);
  return path;
}
