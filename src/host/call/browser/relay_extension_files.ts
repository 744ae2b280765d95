import { randomBytes } from 'node:crypto';
import {
  chmodSync,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join, parse, resolve } from 'node:path';
import { moveSync } from '../../../platform/move';
import type { BrowserRelayExportResult } from '../../../shared/api/browser_relay_records';
import { messageOf } from '../../../shared/api/failure';
import { isRecord } from '../../../shared/api/json_record';
import { isWrittenInside } from '../../common/contained_path';
import { readJsonRecord, textMember } from '../../common/json_file';

export const RELAY_EXTENSION_DIR_NAME = 'tessarin-browser-relay';
const EXTENSION_NAMES = ['tessarin', 'Tessarin Browser Relay'];
const REQUIRED_EXTENSION_FILES = ['manifest.json', 'background.js'];
const REQUIRED_EXTENSION_DIRS = ['lib', 'icons'];
const EXCLUDED_EXPORT_DIRS = ['tests', 'node_modules', '.git'];
const EXCLUDED_EXPORT_FILES = ['.DS_Store', 'package.json', 'package-lock.json', 'bun.lock', 'tsconfig.json'];

/** The findings about a folder that should hold the relay's browser extension. */
export interface RelayExtensionValidation {
  sourceDir: string;
  extensionName?: string;
  extensionVersion?: string;
  /** Why the folder can't be used; nothing when it can. */
  error?: string;
}

const isFile = (path: string) => statSync(path, { throwIfNoEntry: false })?.isFile() ?? false;
const isFolder = (path: string) => statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false;

function validateRelayExtensionDir(folder: string): RelayExtensionValidation {
  const sourceDir = resolve(folder);
  const entry = lstatSync(sourceDir, { throwIfNoEntry: false });
  if (!entry) return { sourceDir, error: `Extension source directory does not exist: ${sourceDir}` };
  if (!entry.isDirectory())
    return { sourceDir, error: `Extension source path is not a regular directory: ${sourceDir}` };

  const missing = REQUIRED_EXTENSION_FILES.filter((name) => !isFile(join(sourceDir, name)));
  for (const name of REQUIRED_EXTENSION_DIRS) {
    const path = join(sourceDir, name);
    if (!isFolder(path)) missing.push(`${name}/`);
    else if (readdirSync(path).every((inner) => inner.startsWith('.'))) missing.push(`${name}/ (empty)`);
  }
  const manifest = readManifest(sourceDir, missing);
  const error =
    manifest.error ??
    (missing.length > 0 ? `Missing required extension entries: ${missing.join(', ')}` : undefined);
  return { sourceDir, ...manifest, error };
}

/** Also notes a script that the manifest names and that isn't there. */
function readManifest(folder: string, missing: string[]): Omit<RelayExtensionValidation, 'sourceDir'> {
  const path = join(folder, 'manifest.json');
  if (!isFile(path)) return {};
  let manifest: unknown;
  try {
    manifest = JSON.parse(readFileSync(path, 'utf8'));
  } catch (error) {
    return { error: messageOf(error) };
  }
  if (!isRecord(manifest)) return { error: 'manifest.json must be a JSON object' };
  const extensionName = textMember(manifest, 'name') || undefined;
  const extensionVersion = textMember(manifest, 'version') || undefined;
  const known = { extensionName, extensionVersion };
  if (manifest.manifest_version !== 3)
    return { ...known, error: `Expected manifest_version 3, received ${manifest.manifest_version}` };
  if (!extensionName || !extensionVersion)
    return { ...known, error: 'manifest.json must declare non-empty name and version' };
  const worker = isRecord(manifest.background) ? manifest.background.service_worker : undefined;
  if (typeof worker === 'string' && worker.trim()) {
    const script = resolve(folder, worker.trim());
    if (!isWrittenInside(script, folder) || !isFile(script)) missing.push(worker);
  }
  return known;
}

/** The first candidate that holds the extension; fails with what is wrong with the last one. */
export function resolveRelayExtensionSourceDir(candidates: string[]): RelayExtensionValidation {
  const checked = [...new Set(candidates.map((path) => resolve(path)))].map(validateRelayExtensionDir);
  const valid = checked.find(({ error }) => error === undefined);
  if (valid) return valid;
  const last = checked.findLast(({ sourceDir }) => existsSync(sourceDir)) ?? checked[0];
  throw new Error(
    `[RELAY_EXTENSION_SOURCE_NOT_FOUND] Unable to locate valid "${RELAY_EXTENSION_DIR_NAME}" extension directory. Searched: ${checked.map(({ sourceDir }) => sourceDir).join(', ')}. Last error: ${last?.error ?? 'not found'}`,
  );
}

function describeDanger(target: string, source: string): string | undefined {
  if (target.includes('\0')) return 'Target directory contains null bytes';
  if (target === parse(target).root) return 'Refusing to export extension to filesystem root';
  if (target === resolve(homedir())) return 'Refusing to export extension directly to home directory';
  if (target === source || isWrittenInside(target, source))
    return 'Refusing to overwrite or export inside the built-in extension source directory';
  if (isWrittenInside(source, target))
    return 'Refusing to export into an ancestor directory of the built-in extension source';
  return undefined;
}

function isExistingExport(folder: string): boolean {
  const manifest = readJsonRecord(join(folder, 'manifest.json'));
  if (!manifest) return false;
  const hasScripts =
    isFile(join(folder, 'background.js')) && isFile(join(folder, 'lib', 'relay_controller.js'));
  return (
    EXTENSION_NAMES.some((name) => name === manifest.name) || (manifest.manifest_version === 3 && hasScripts)
  );
}

function isExcluded(path: string, name: string, isDirectory: boolean): boolean {
  if (isDirectory) return EXCLUDED_EXPORT_DIRS.includes(name);
  return (
    EXCLUDED_EXPORT_FILES.includes(name) ||
    /\.(test\.js|test\.ts|map)$/.test(name) ||
    path.startsWith('tests/')
  );
}

/** Answers the paths of the copied files, in their order. */
function copyExtension(source: string, target: string, path = ''): string[] {
  mkdirSync(join(target, path), { recursive: true, mode: 0o755 });
  return readdirSync(join(source, path), { withFileTypes: true })
    .sort((first, second) => first.name.localeCompare(second.name))
    .flatMap((entry) => {
      const inner = path ? `${path}/${entry.name}` : entry.name;
      if (entry.isSymbolicLink())
        throw new Error(
          `[RELAY_EXPORT_SYMLINK_REJECTED] Symlinks are not allowed in extension source: ${join(source, inner)}`,
        );
      if (isExcluded(inner, entry.name, entry.isDirectory())) return [];
      if (entry.isDirectory()) return copyExtension(source, target, inner);
      if (!entry.isFile()) return [];
      copyFileSync(join(source, inner), join(target, inner));
      chmodSync(join(target, inner), 0o644);
      return [inner];
    });
}

/** The former folder comes back when the new one can't take its place. */
function swapIntoPlace(staging: string, target: string): void {
  if (!existsSync(target)) {
    moveSync(staging, target);
    return;
  }
  const backup = nameBeside(target, 'backup');
  moveSync(target, backup);
  try {
    moveSync(staging, target);
  } catch (error) {
    if (!existsSync(target)) moveSync(backup, target);
    throw error;
  }
  rmSync(backup, { recursive: true, force: true });
}

function nameBeside(target: string, purpose: string): string {
  const unique = `${process.pid}-${randomBytes(4).toString('hex')}`;
  return join(dirname(target), `.${basename(target)}.${purpose}-${unique}`);
}

interface RelayExportRequest {
  sourceDir: string;
  targetDir: string;
  /** This folder belongs to the application, whatever it holds. */
  managedDir: string;
  overwrite?: boolean;
}

/** Copies the extension to where the user's browser can load it from. Only an earlier export is ever replaced. */
export function exportRelayExtensionDirectory(request: RelayExportRequest): BrowserRelayExportResult {
  const { sourceDir, managedDir, overwrite = true } = request;
  const exportedAt = new Date().toISOString();
  const targetDir = resolve(request.targetDir);
  const danger = describeDanger(targetDir, sourceDir);
  if (danger) throw new Error(`[RELAY_EXPORT_UNSAFE_TARGET] ${danger}`);
  const entry = lstatSync(targetDir, { throwIfNoEntry: false });
  if (entry && !entry.isDirectory())
    throw new Error(`[RELAY_EXPORT_UNSAFE_TARGET] Target path must be a regular directory: ${targetDir}`);
  if (entry && readdirSync(targetDir).length > 0) {
    if (!overwrite)
      throw new Error(
        `[RELAY_EXPORT_TARGET_EXISTS] Target directory already exists and overwrite=false: ${targetDir}`,
      );
    if (targetDir !== resolve(managedDir) && !isExistingExport(targetDir))
      throw new Error(
        `[RELAY_EXPORT_UNSAFE_TARGET] Target directory is non-empty and not an existing tessarin Browser Relay export: ${targetDir}`,
      );
  }

  const staging = nameBeside(targetDir, 'staging');
  mkdirSync(dirname(targetDir), { recursive: true, mode: 0o755 });
  try {
    const copiedFiles = copyExtension(sourceDir, staging);
    const staged = validateRelayExtensionDir(staging);
    if (staged.error) throw new Error(`[RELAY_EXPORT_STAGED_INVALID] ${staged.error}`);
    swapIntoPlace(staging, targetDir);
    return {
      ok: true,
      sourceDir,
      targetDir,
      extensionName: staged.extensionName ?? 'tessarin',
      extensionVersion: staged.extensionVersion,
      copiedFiles,
      exportedAt,
      error: null,
    };
  } finally {
    rmSync(staging, { recursive: true, force: true });
  }
}
