import { existsSync, readdirSync } from 'node:fs';
import { cp, mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { RendererSpec } from '../../shared/api/capability_records';
import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import { isCorePackage, packageKey } from '../../shared/package_ids';
import { notFound, Refusal } from '../common/refusal';
import { coreDrivers } from '../providers/core_drivers';
import { followUp } from '../state/follow_up';
import { JsonList } from '../state/json_list';
import { SET_ASIDE_ENDING } from '../state/known_file';
import { newId } from '../state/new_id';
import { coreRenderers, writeCoreFiles } from './core_extension/core_extension';
import { driversOf, type ExtensionManifest, readManifest, renderersOf } from './extension_manifest';
import { coordinateOf, coreManifest, shippedManifests } from './shipped_packages';

export interface InstalledPackage {
  id: string;
  isActive: boolean;
  installedAtUnixMs: number;
  manifest: ExtensionManifest;
  /** The name of the folder with its files; earlier installations named it by the extension's id. */
  folder?: string;
}

interface Preview {
  manifest: ExtensionManifest;
  /** Holds the package's files; a shipped package has none but its manifest. */
  folder?: string;
}

const FOLDER_PREFIX = 'pkg';

/** The extensions that the user has installed, each in a folder of its own. */
export class ExtensionStore {
  private readonly packages: JsonList<InstalledPackage>;
  /** Packages that were looked at and may now be installed. */
  private readonly previews = new Map<string, Preview>();

  constructor(private readonly folder: string) {
    this.packages = new JsonList(join(folder, 'extensions.json'), {
      noun: { zh: '扩展', en: 'Extension' },
      idOf: ({ id }) => id,
    });
    writeCoreFiles(this.folderOf(CORE_EXTENSION_ID));
    // A package with the core's id in another spelling passed for the daemon's own, and nobody could remove it.
    this.packages.removeWhere(({ id }) => isCorePackage(id));
    followUp(() => this.removeUnused());
  }

  list(): readonly InstalledPackage[] {
    return this.packages.items;
  }

  preview(source: string): { previewId: string; manifest: ExtensionManifest } {
    const shipped = shippedManifests.find((manifest) => coordinateOf(manifest) === source);
    const preview = shipped ? { manifest: shipped } : { manifest: readManifest(source), folder: source };
    const previewId = newId('prv');
    this.previews.set(previewId, preview);
    return { previewId, manifest: preview.manifest };
  }

  requirePreview(previewId: string): Preview {
    const preview = this.previews.get(previewId);
    if (!preview) throw notFound({ zh: '安装预览', en: 'Preview' }, previewId);
    return preview;
  }

  /** A large one takes a while, in which everything else goes on. */
  async install(previewId: string): Promise<InstalledPackage> {
    const { folder, manifest } = this.requirePreview(previewId);
    const { id } = manifest;
    refuseCore(id, 'replaced');
    const target = newId(FOLDER_PREFIX);
    const path = join(this.folder, 'extensions', target);
    let earlier: string | undefined;
    try {
      await mkdir(path, { recursive: true });
      // Its links stay as they are: written out, they would lead back to where it came from.
      if (folder) await cp(folder, path, { recursive: true, verbatimSymlinks: true });
      else await writeFile(join(path, 'manifest.json'), JSON.stringify(manifest, null, 2));
      this.refuseNamesake(id);
      earlier = this.packages.find(id) && this.folderOf(id);
      this.packages.put({ id, isActive: true, installedAtUnixMs: Date.now(), manifest, folder: target });
    } catch (error) {
      await removeFolder(path);
      throw error;
    }
    this.previews.delete(previewId);
    if (earlier) await removeFolder(earlier);
    return this.packages.require(id);
  }

  /** Left behind by an installation or a removal that a crash has cut short. */
  private removeUnused(): void {
    // What was set aside may name them, and come back.
    if (existsSync(join(this.folder, `extensions.json${SET_ASIDE_ENDING}`))) return;
    const used = new Set(this.list().map(({ folder }) => folder));
    for (const name of readdirSync(join(this.folder, 'extensions'))) {
      if (name.startsWith(`${FOLDER_PREFIX}_`) && !used.has(name))
        void removeFolder(join(this.folder, 'extensions', name));
    }
  }

  /** One package at a time goes by an id, in whatever spelling. */
  private refuseNamesake(id: string): void {
    const namesake = this.list().find((other) => other.id !== id && packageKey(other.id) === packageKey(id));
    if (!namesake) return;
    throw new Refusal('already_exists', {
      zh: `已安装 ${namesake.id}，${id} 会被当作同一个扩展。请先移除它。`,
      en: `${id} would pass for ${namesake.id}, which is installed. Remove that one first.`,
    });
  }

  setActive(id: string, isActive: boolean): InstalledPackage {
    refuseCore(id, 'switched off');
    return this.packages.put({ ...this.packages.require(id), isActive });
  }

  async remove(id: string): Promise<void> {
    refuseCore(id, 'removed');
    const removed = this.packages.require(id);
    const path = this.folderOf(id);
    this.packages.removeWhere((other) => other === removed);
    await removeFolder(path);
  }

  isInstalled(id: string): boolean {
    return this.packages.find(id) !== undefined;
  }

  /** The manifest of an extension that is switched on. */
  requireActive(id: string): ExtensionManifest {
    if (id === CORE_EXTENSION_ID) return coreManifest;
    const { isActive, manifest } = this.packages.require(id);
    if (!isActive)
      throw new Refusal('failed_precondition', {
        zh: `扩展已停用：${id}`,
        en: `The extension is switched off: ${id}`,
      });
    return manifest;
  }

  /** The folder with an extension's files. Their paths come from outside: look them up as a project's. */
  folderOf(id: string): string {
    return join(this.folder, 'extensions', this.packages.find(id)?.folder ?? id);
  }

  providerDrivers(): ProviderDriverSpec[] {
    return [...coreDrivers(), ...this.activeManifests().flatMap(driversOf)];
  }

  renderers(): RendererSpec[] {
    return [...coreRenderers, ...this.activeManifests().flatMap(renderersOf)];
  }

  activeManifests(): ExtensionManifest[] {
    return this.list().flatMap(({ isActive, manifest }) => (isActive ? [manifest] : []));
  }
}

/** Never fails: what stays is removed with the next start. */
const removeFolder = (path: string): Promise<void> =>
  rm(path, { recursive: true, force: true }).catch(console.error);

function refuseCore(id: string, change: string): void {
  if (!isCorePackage(id)) return;
  throw new Refusal(
    'permission_denied',
    `[PERMISSION_DENIED] official core package ${id} cannot be ${change}`,
  );
}
