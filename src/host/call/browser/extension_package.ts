/*
 * Fetches a packed browser extension, unpacks it and reads what it is. An id found in some text
 * gives a download address, the bytes are recognised by their first four and unpacked into a
 * folder, and the manifest found there yields the id for storage. The functions share no state, so
 * the caller carries the bytes and the folder from step to step. Timeouts, lost connections and
 * unusable archives or manifests become errors with texts for the user.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { failureDetails, isConnectionCode, messageOf } from '../../../shared/api/failure';
import { isRecord, type JsonRecord } from '../../../shared/api/json_record';
import { isWrittenInside } from '../../common/contained_path';
import { textMember } from '../../common/json_file';
import { browserExtensionTexts } from '../../common/texts/browser_extension_texts';
import { chromeExtensionIdFromKey } from './signed_package';

const MANIFEST_FILE_NAME = 'manifest.json';
const CRX_MAGIC = 'Cr24';
/**
 * Starts the first entry of a ZIP archive; an archive with no entries starts differently and isn't
 * recognised.
 */
const ZIP_LOCAL_FILE_HEADER = Buffer.from([0x50, 0x4b, 0x03, 0x04]);
/**
 * Counted in unpacked bytes. With 16 KiB added for each file, even empty files fill a stretch
 * after 256 of them.
 */
const UNPACKED_AT_A_STRETCH = 4 * 1024 * 1024;
/** The room that each file takes beside its content, which counts for small ones. */
const BYTES_PER_ENTRY = 16 * 1024;
const DOWNLOAD_TIMEOUT_MS = 45_000;
const WEBSTORE_UPDATE_ENDPOINT = 'https://clients2.google.com/service/update2/crx';
const WEBSTORE_PROD_VERSION = '130.0.0.0';

/** The id in a store's address or in any other text; nothing when there is none. */
export function parseWebStoreExtensionId(input: string): string | undefined {
  // Extension ids are written with the letters a to p alone. The first run of 32 counts, even at
  // the start of a longer one.
  return /[a-p]{32}/i.exec(input)?.[0].toLowerCase();
}

export function webStoreCrxUrl(extensionId: string): string {
  // The inner query travels as a single value of x, so its "&" and "=" have to be encoded or they
  // would split the outer one.
  const wanted = encodeURIComponent(`id=${extensionId}&installsource=ondemand&uc`);
  return `${WEBSTORE_UPDATE_ENDPOINT}?response=redirect&prodversion=${WEBSTORE_PROD_VERSION}&acceptformat=crx3&x=${wanted}`;
}

export async function downloadWithTimeout(url: string): Promise<Uint8Array> {
  // The time covers the body as well as the headers, since the same signal governs the whole
  // fetch.
  const signal = AbortSignal.timeout(DOWNLOAD_TIMEOUT_MS);
  try {
    const answer = await fetch(url, { signal });
    if (!answer.ok) throw new Error(`HTTP ${answer.status}`);
    return new Uint8Array(await answer.arrayBuffer());
  } catch (error) {
    const texts = browserExtensionTexts();
    // Asked first, so that an abort is reported as a timeout of 45 seconds whatever error it
    // surfaced as.
    if (signal.aborted) throw new Error(texts.timedOut(DOWNLOAD_TIMEOUT_MS / 1000));
    // Other failures, such as an HTTP status, pass through unchanged.
    throw isConnectionCode(failureDetails(error).code) ? new Error(texts.noConnection) : error;
  }
}

export function isExtensionArchive(bytes: Uint8Array): boolean {
  // Fewer than four bytes simply match neither mark.
  const head = Buffer.from(bytes.subarray(0, 4));
  return head.toString('latin1') === CRX_MAGIC || head.equals(ZIP_LOCAL_FILE_HEADER);
}

/** Unpacks a packed extension or a ZIP archive into the folder, a few files at a time: nobody else has to wait. */
export async function extractZipArchive(bytes: Uint8Array, folder: string): Promise<void> {
  const archive = stripCrxHeader(bytes);
  // Every start of the application would wait for it.
  const { unzipSync } = await import('fflate');
  try {
    const stretches: Set<string>[] = [];
    let room = 0;
    // This first pass unpacks nothing, because the filter always answers false. It checks every
    // name before a file is written and sorts the names into stretches.
    unzipSync(archive, {
      filter({ name, originalSize }) {
        if (!isWrittenInside(join(folder, name), folder)) throw new Error(name);
        // Checked before a file is added, so a stretch may exceed its room: a file of 10 MiB goes
        // in whole, and the next one starts a new stretch.
        if (room <= 0) {
          stretches.push(new Set());
          room = UNPACKED_AT_A_STRETCH;
        }
        stretches.at(-1)?.add(name);
        room -= originalSize + BYTES_PER_ENTRY;
        return false;
      },
    });
    for (const names of stretches) {
      // Unpacks only this stretch; the awaited writes after it let other work run before the next
      // one.
      const files = unzipSync(archive, { filter: ({ name }) => names.has(name) });
      for (const [name, content] of Object.entries(files)) {
        const path = join(folder, name);
        // A name ending in "/" is a folder. The parents of a file are made too, as an archive
        // needn't list them.
        await mkdir(name.endsWith('/') ? path : dirname(path), { recursive: true });
        if (!name.endsWith('/')) await writeFile(path, content);
      }
    }
  } catch (error) {
    throw new Error(browserExtensionTexts().notUnpacked(messageOf(error)));
  }
}

function stripCrxHeader(bytes: Uint8Array): Uint8Array {
  // A view of the same memory, not a copy; the offset matters when the array is a part of a larger
  // buffer.
  const buffer = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  if (buffer.toString('latin1', 0, 4) !== CRX_MAGIC) return bytes;
  // Looks for the first ZIP entry instead of reading the header's lengths, so the layout of the
  // header doesn't matter.
  const start = buffer.indexOf(ZIP_LOCAL_FILE_HEADER, 4);
  if (start < 0) throw new Error(browserExtensionTexts().incomplete);
  return bytes.subarray(start);
}

export const hasManifest = (folder: string): boolean => existsSync(join(folder, MANIFEST_FILE_NAME));

/** The folder itself or the first one in it that holds an extension. */
export function locateManifestDirectory(root: string): string {
  if (hasManifest(root)) return root;
  // Looks one level deep only, past hidden folders and the one that macOS adds to its archives.
  const inner = readdirSync(root, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.') && entry.name !== '__MACOSX')
    .map(({ name }) => join(root, name))
    .find(hasManifest);
  if (inner) return inner;
  throw new Error(browserExtensionTexts().noManifest);
}

export function readManifest(folder: string): JsonRecord {
  const path = join(folder, MANIFEST_FILE_NAME);
  try {
    // JSON.parse rejects a byte order mark, which some editors put at the start.
    const manifest: unknown = JSON.parse(readFileSync(path, 'utf8').replace(/^\uFEFF/, ''));
    if (isRecord(manifest)) return manifest;
    // Caught just below, so this message gets the path as well.
    throw new Error(browserExtensionTexts().noObject);
  } catch (error) {
    throw new Error(browserExtensionTexts().unreadableManifest(path, messageOf(error)));
  }
}

/** The browser's own id for an extension whose manifest names its key; else one of its name and version. */
export function deriveStorageId(manifest: JsonRecord): string {
  // Buffer.from skips characters that aren't Base64 instead of throwing; a key that leaves no
  // bytes counts as missing.
  const key = Buffer.from(textMember(manifest, 'key'), 'base64');
  if (key.length > 0) return chromeExtensionIdFromKey(key);
  const name = `${textMember(manifest, 'name')}@${textMember(manifest, 'version')}`;
  // Without a key, another version gets another id. The prefix keeps it apart from the browser's
  // ids, which have no hyphen.
  return `local-${createHash('sha256').update(name).digest('hex').slice(0, 16)}`;
}
