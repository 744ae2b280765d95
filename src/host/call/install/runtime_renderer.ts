import { createHash } from 'node:crypto';
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readlinkSync,
  realpathSync,
  rmSync,
  symlinkSync,
} from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { isInside, isPathStrictlyInside, safeCanonicalPath } from '../../common/contained_path';
import { atomicWriteJson, readJsonRecord, textMember } from '../../common/json_file';
import { compareSemver, isNewerVersion, parseSemver } from '../../common/semver';
import { type BuildMeta, buildOutputFolder, type InstalledApp, readBundledBuildMeta } from './build_meta';
import { digestFolder } from './file_digest';

/** The interface bundle that an update made active, and the build on which it did so. */
interface ActiveRendererMeta {
  version: string;
  baseAppVersion: string;
  mainProcessHash: string;
  rendererSha256: string;
  dir: string;
  installedAt: string;
  /** Of the unpacked files, as they were installed. */
  contentSha256: string;
}

export const resolveRuntimeRendererRoot = (dataDir: string): string => join(dataDir, 'runtime', 'renderer');
export const resolveActiveRendererMetaPath = (dataDir: string): string =>
  join(resolveRuntimeRendererRoot(dataDir), 'active.json');

/**
 * Puts the installed bundles where the browser can read them, in the given folder, and leaves a link in their place. The
 * folder goes with the browser when that is removed, and the bundles with it.
 */
export function moveRuntimeRenderers(dataDir: string, folder: string | undefined): void {
  const root = resolveRuntimeRendererRoot(dataDir);
  const linked = readLink(root);
  if (linked) mkdirSync(linked, { recursive: true });
  if (!folder || (linked && isInside(linked, folder))) return;
  const place = join(folder, `interface-${createHash('sha256').update(root).digest('hex').slice(0, 12)}`);
  mkdirSync(dirname(root), { recursive: true });
  rmSync(place, { recursive: true, force: true });
  mkdirSync(place, { recursive: true });
  if (existsSync(root)) cpSync(realpathSync(root), place, { recursive: true });
  rmSync(root, { recursive: true, force: true });
  symlinkSync(place, root);
}

function readLink(path: string): string | undefined {
  try {
    return readlinkSync(path);
  } catch {
    return undefined;
  }
}

export function writeActiveRuntimeRenderer(
  dataDir: string,
  meta: Omit<ActiveRendererMeta, 'contentSha256'>,
): void {
  atomicWriteJson(resolveActiveRendererMetaPath(dataDir), { ...meta, contentSha256: digestFolder(meta.dir) });
}

function clearActiveRuntimeRenderer(dataDir: string): void {
  try {
    rmSync(resolveActiveRendererMetaPath(dataDir), { force: true });
  } catch {
    // Whoever reads the record judges it again.
  }
}

/** The installed bundle, if it may be used with the application that runs now. */
export function resolveActiveRuntimeRenderer(
  dataDir: string,
  build: BuildMeta,
): ActiveRendererMeta | undefined {
  const meta = readActiveRendererMeta(dataDir);
  if (!meta) return undefined;
  const bundleVersion = parseSemver(meta.version);
  const buildVersion = parseSemver(build.appVersion);
  if (!bundleVersion || !buildVersion) return undefined;
  const isOvertaken = compareSemver(buildVersion, bundleVersion) > 0;
  if (isOvertaken || isNewerVersion(build.appVersion, meta.baseAppVersion)) {
    clearActiveRuntimeRenderer(dataDir);
    return undefined;
  }
  if (meta.baseAppVersion !== build.appVersion) return undefined;
  if (build.mainProcessHash && build.mainProcessHash !== meta.mainProcessHash) return undefined;
  const folder = resolve(meta.dir);
  const root = resolveRuntimeRendererRoot(dataDir);
  const isUsable = [folder, join(folder, 'index.html')].every(
    (path) => existsSync(path) && isPlainEntry(path) && isPathStrictlyInside(path, root),
  );
  // These pages may do all that the application can, so nothing may have been changed in them.
  if (!isUsable || meta.contentSha256 === '' || digestFolder(folder) !== meta.contentSha256) return undefined;
  return { ...meta, dir: safeCanonicalPath(folder) };
}

function readActiveRendererMeta(dataDir: string): ActiveRendererMeta | undefined {
  const record = dataDir.trim() ? readJsonRecord(resolveActiveRendererMetaPath(dataDir)) : undefined;
  if (!record) return undefined;
  const meta = {
    version: textMember(record, 'version'),
    baseAppVersion: textMember(record, 'baseAppVersion'),
    mainProcessHash: textMember(record, 'mainProcessHash'),
    rendererSha256: textMember(record, 'rendererSha256'),
    dir: textMember(record, 'dir'),
    installedAt: textMember(record, 'installedAt'),
    contentSha256: textMember(record, 'contentSha256'),
  };
  return meta.version && meta.baseAppVersion && meta.dir ? meta : undefined;
}

function isPlainEntry(path: string): boolean {
  try {
    return !lstatSync(path).isSymbolicLink();
  } catch {
    return false;
  }
}

/** The entry page of the interface that came with the application. */
export const resolveBundledDistIndexPath = (app: Pick<InstalledApp, 'applicationPath'>): string =>
  join(buildOutputFolder(app), 'interface', 'index.html');

/** The entry page that a window loads now. */
export function resolveActiveDistIndexPath(app: InstalledApp, dataDir: string): string {
  const active = resolveActiveRuntimeRenderer(dataDir, readBundledBuildMeta(app));
  return active ? join(active.dir, 'index.html') : resolveBundledDistIndexPath(app);
}

/** Whether a page comes from an installed bundle, the active one or an earlier one. */
export function isRuntimeRendererUrl(url: string, dataDir: string): boolean {
  if (!dataDir.trim()) return false;
  try {
    if (new URL(url).protocol !== 'file:') return false;
    const root = resolveRuntimeRendererRoot(dataDir);
    const path = fileURLToPath(url);
    if (!existsSync(root) || (existsSync(path) && !isPlainEntry(path))) return false;
    return isPathStrictlyInside(path, root);
  } catch {
    return false;
  }
}
