/*
 * Installs, lists and removes browser extensions, which lie unpacked under the data directory. A
 * package from the store is downloaded, checked for its signature and unpacked into a temporary
 * folder. From there it goes the way of a local folder: find the manifest, settle the storage id,
 * copy into place and reload in the known sessions. The folders on disk decide what counts as
 * installed. Installs and removals wait for each other in one chain of promises, which begins with
 * clearing away unfinished copies.
 */
import { existsSync, readdirSync, statSync } from 'node:fs';
import { cp, mkdir, mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { move } from '../../../platform/move';
import type { LoadedExtension, ViewExtensionsPort } from '../../../platform/view_port';
import type { InAppBrowserExtension } from '../../../shared/api/browser_records';
import { messageOf } from '../../../shared/api/failure';
import type { JsonRecord } from '../../../shared/api/json_record';
import {
  deriveStorageId,
  downloadWithTimeout,
  extractZipArchive,
  hasManifest,
  isExtensionArchive,
  locateManifestDirectory,
  parseWebStoreExtensionId,
  readManifest,
  webStoreCrxUrl,
} from '../../call/browser/extension_package';
import { openSignedPackage } from '../../call/browser/signed_package';
import { isPathStrictlyInside } from '../../common/contained_path';
import { textMember } from '../../common/json_file';
import {
  browserExtensionTexts,
  browserExtensionLogTexts as logTexts,
} from '../../common/texts/browser_extension_texts';

interface BrowserExtensionServiceOptions {
  dataDir: string;
  /** The extensions of the session that tabs without a proxy share. */
  directSession: ViewExtensionsPort;
  /**
   * Takes the place of downloadWithTimeout if given.
   */
  download?(url: string): Promise<Uint8Array>;
}

/** Begins the name of a folder that isn't whole yet, and so no extension. */
const STAGING = '.staging-';

interface InstalledFolder {
  storageId: string;
  path: string;
}

function warn(message: string, error: unknown): void {
  console.warn(`[browser-extensions] ${message}`, error);
}

/**
 * The browser extensions that the user has added. Each lies unpacked in a folder of the data directory, and every
 * session in use loads all of them.
 */
export class BrowserExtensionService {
  private readonly root: string;
  /**
   * A set, so that a session that is synchronized twice still gets each change once.
   */
  private readonly sessions: Set<ViewExtensionsPort>;
  /** Changes run one after another: two of the same extension would share their folders. */
  private lastChange: Promise<unknown>;

  constructor(private readonly options: BrowserExtensionServiceOptions) {
    this.root = join(options.dataDir, 'browser', 'extensions');
    this.sessions = new Set([options.directSession]);
    // Heads the chain, so that no install writes a staging folder while old ones are being
    // removed. A failure is only logged; otherwise every later change would fail with it.
    this.lastChange = this.removeUnfinished().catch((error) => warn(logTexts.notRemoved, error));
  }

  /** A large extension takes a while, and the application may end meanwhile. */
  private async removeUnfinished(): Promise<void> {
    // Before the first install there may be no folder yet, which counts as an empty one.
    const names = await readdir(this.root).catch(() => []);
    for (const name of names.filter((name) => name.startsWith(STAGING))) {
      await rm(join(this.root, name), { recursive: true, force: true });
    }
  }

  async list(): Promise<InAppBrowserExtension[]> {
    // Only the direct session is asked, so the loaded mark says nothing about the others.
    const loaded = await this.readSession(this.options.directSession);
    return this.scanInstalledFolders().map((folder) => {
      const extension = loaded.find(({ path }) => resolve(path) === folder.path);
      return describe(folder, extension, readManifestOrNothing(folder.path));
    });
  }

  /** Loads what the session lacks. From now on it also follows every change. */
  async syncSession(session: ViewExtensionsPort): Promise<void> {
    // Comes before any waiting, so that an install that runs meanwhile already reaches this
    // session.
    this.sessions.add(session);
    const folders = this.scanInstalledFolders();
    if (folders.length === 0) return;
    const loaded = (await this.readSession(session)).map(({ path }) => resolve(path));
    for (const { path } of folders) {
      if (loaded.includes(path)) continue;
      // One extension that fails to load doesn't keep the rest from loading.
      await session.load(path).catch((error) => warn(`${logTexts.notSynchronized}${path}`, error));
    }
  }

  installFromLocal(sourcePath: string): Promise<InAppBrowserExtension> {
    return this.change(async () => {
      const source = resolve(sourcePath.trim());
      // The trimmed text is tested by itself, because resolve turns an empty one into the working
      // directory, which exists.
      if (!sourcePath.trim() || !existsSync(source))
        throw new Error(browserExtensionTexts().noSuchPath(source));
      if (statSync(source).isDirectory()) return this.installFromFolder(source);
      if (/\.(crx|zip)$/i.test(source)) return this.installFromArchive(await readFile(source));
      throw new Error(browserExtensionTexts().unknownKind);
    });
  }

  installFromWebStore(input: string): Promise<InAppBrowserExtension> {
    return this.change(async () => {
      const id = parseWebStoreExtensionId(input);
      if (!id) throw new Error(browserExtensionTexts().noStoreId);
      const download = this.options.download ?? downloadWithTimeout;
      const bytes = await download(webStoreCrxUrl(id)).catch((error) => {
        throw new Error(browserExtensionTexts().notDownloaded(id, messageOf(error)));
      });
      // Tested before the signature, so that a web page sent instead of a package gets a message
      // of its own.
      if (!isExtensionArchive(bytes)) throw new Error(browserExtensionTexts().noPackage);
      // Yields the archive only if the package is signed for this very id, which then also names
      // the folder.
      const archive = openSignedPackage(bytes, id);
      if (!archive) throw new Error(browserExtensionTexts().notSigned(id));
      return this.installFromArchive(archive, id);
    });
  }

  remove(extensionId: string): Promise<void> {
    return this.change(async () => {
      const id = extensionId.trim();
      if (!id) throw new Error(browserExtensionTexts().noId);
      // Looked up before anything is unloaded, since findFolder asks the direct session for the
      // path that belongs to the id.
      const folder = await this.findFolder(id);
      for (const session of this.sessions) {
        for (const extension of await this.readSession(session)) {
          // Compares paths as well, because the caller may have given the storage id while the
          // session uses another.
          if (extension.id !== id && resolve(extension.path) !== folder) continue;
          await session.remove(extension.id).catch((error) => warn(logTexts.notRemoved, error));
        }
      }
      // Comes after the unloading, so an extension without a folder here still leaves the sessions
      // before the error is raised.
      if (!folder) throw new Error(browserExtensionTexts().notInstalled(id));
      await rm(folder, { recursive: true, force: true });
    });
  }

  private change<Answer>(action: () => Promise<Answer>): Promise<Answer> {
    const change = this.lastChange.then(action);
    // The chain goes on with a copy that swallows the failure, while the caller's promise still
    // rejects. An action must not wait for another change, as that one would be queued behind it
    // and neither could end.
    this.lastChange = change.catch(() => undefined);
    return change;
  }

  private async installFromArchive(bytes: Uint8Array, storageId?: string): Promise<InAppBrowserExtension> {
    const folder = await mkdtemp(join(tmpdir(), 'tessarin-browser-ext-'));
    try {
      await extractZipArchive(bytes, folder);
      // Without the await, the folder would be deleted while it is still being copied.
      return await this.installFromFolder(folder, storageId);
    } finally {
      await rm(folder, { recursive: true, force: true });
    }
  }

  private async installFromFolder(folder: string, knownId?: string): Promise<InAppBrowserExtension> {
    const source = locateManifestDirectory(folder);
    const manifest = readManifest(source);
    const storageId = knownId ?? deriveStorageId(manifest);
    const path = await this.placeInStore(source, storageId);
    const { directSession } = this.options;
    // The direct session has to take the extension or the install fails; trouble in the other
    // sessions is only logged.
    const extension = await this.reload(directSession, path);
    for (const session of this.sessions) {
      if (session === directSession) continue;
      await this.reload(session, path).catch((error) => warn(logTexts.notLoadedElsewhere, error));
    }
    return describe({ storageId, path }, extension, manifest);
  }

  /** Copies beside the old version first, so that a failed copy leaves that one. */
  private async placeInStore(source: string, storageId: string): Promise<string> {
    const target = join(this.root, storageId);
    if (resolve(source) === target) return target;
    const staging = join(this.root, STAGING + storageId);
    await mkdir(this.root, { recursive: true });
    // Copying into the remains of an earlier attempt would mix the files of both.
    await rm(staging, { recursive: true, force: true });
    await cp(source, staging, { recursive: true, verbatimSymlinks: true });
    await rm(target, { recursive: true, force: true });
    await move(staging, target);
    return target;
  }

  private async reload(session: ViewExtensionsPort, path: string): Promise<LoadedExtension> {
    const earlier = (await this.readSession(session)).find((extension) => resolve(extension.path) === path);
    // If the earlier one can't be unloaded, loading is tried all the same.
    if (earlier) await session.remove(earlier.id).catch((error) => warn(logTexts.notReplaced, error));
    return session.load(path);
  }

  private async findFolder(id: string): Promise<string | undefined> {
    const loaded = (await this.readSession(this.options.directSession)).find(
      (extension) => extension.id === id,
    );
    // The path of the loaded extension goes first, then the id taken as a folder name. Either must
    // exist and lie inside the root, so neither an extension loaded from elsewhere nor an id such
    // as "../.." yields a folder to delete.
    const named = [loaded?.path, join(this.root, id)].filter((path) => path !== undefined);
    return named.map((path) => resolve(path)).find((path) => existsSync(path) && this.isOwnedPath(path));
  }

  private isOwnedPath(path: string): boolean {
    return isPathStrictlyInside(path, this.root);
  }

  private scanInstalledFolders(): InstalledFolder[] {
    if (!existsSync(this.root)) return [];
    // Names that begin with a dot are left out, and unfinished copies with them, as are folders
    // without a manifest.
    return readdirSync(this.root)
      .filter((name) => !name.startsWith('.'))
      .map((storageId) => ({ storageId, path: join(this.root, storageId) }))
      .filter(({ path }) => hasManifest(path));
  }

  private readSession(session: ViewExtensionsPort): Promise<LoadedExtension[]> {
    // A session that can't be listed counts as having nothing loaded, so the caller carries on.
    return session.list().catch((error) => {
      warn(logTexts.notListed, error);
      return [];
    });
  }
}

function readManifestOrNothing(folder: string): JsonRecord {
  try {
    return readManifest(folder);
  } catch {
    return {};
  }
}

function describe(
  { storageId, path }: InstalledFolder,
  loaded: LoadedExtension | undefined,
  manifest: JsonRecord,
): InAppBrowserExtension {
  // An empty name or version from the session gives way to the manifest's, and a name missing
  // there too to the storage id.
  return {
    id: loaded?.id ?? storageId,
    storageId,
    name: loaded?.name || textMember(manifest, 'name') || storageId,
    version: loaded?.version || textMember(manifest, 'version'),
    path,
    loaded: loaded !== undefined,
  };
}
