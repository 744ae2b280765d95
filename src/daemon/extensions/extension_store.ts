import { cpSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { RendererSpec } from '../../shared/api/capability_records';
import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../common/core_extension_id';
import { Refusal } from '../common/refusal';
import { coreDrivers } from '../providers/core_drivers';
import { JsonList } from '../state/json_list';
import { newId } from '../state/new_id';
import { coreRenderers, writeCoreFiles } from './core_extension/core_extension';
import { driversOf, type ExtensionManifest, readManifest, renderersOf } from './extension_manifest';
import { coordinateOf, coreManifest, shippedManifests } from './shipped_packages';

export interface InstalledPackage {
  id: string;
  isActive: boolean;
  installedAtUnixMs: number;
  manifest: ExtensionManifest;
}

interface Preview {
  manifest: ExtensionManifest;
  /** Where its files lie; a shipped package has none but its manifest. */
  folder?: string;
}

/** The extensions that the user has installed, each in a folder of its own. */
export class ExtensionStore {
  private readonly packages: JsonList<InstalledPackage>;
  /** What was looked at and may now be installed. */
  private readonly previews = new Map<string, Preview>();

  constructor(private readonly folder: string) {
    this.packages = new JsonList(join(folder, 'extensions.json'), {
      noun: 'Extension',
      idOf: ({ id }) => id,
    });
    writeCoreFiles(this.folderOf(CORE_EXTENSION_ID));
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

  install(previewId: string): InstalledPackage {
    const preview = this.previews.get(previewId);
    if (!preview) throw new Refusal('not_found', `Preview not found: ${previewId}`);
    const { folder, manifest } = preview;
    const { id } = manifest;
    refuseCore(id, 'replaced');
    const target = this.folderOf(id);
    rmSync(target, { recursive: true, force: true });
    mkdirSync(target, { recursive: true });
    if (folder) cpSync(folder, target, { recursive: true });
    else writeFileSync(join(target, 'manifest.json'), JSON.stringify(manifest, null, 2));
    this.previews.delete(previewId);
    return this.packages.put({ id, isActive: true, installedAtUnixMs: Date.now(), manifest });
  }

  setActive(id: string, isActive: boolean): InstalledPackage {
    refuseCore(id, 'switched off');
    return this.packages.put({ ...this.packages.require(id), isActive });
  }

  remove(id: string): void {
    refuseCore(id, 'removed');
    const removed = this.packages.require(id);
    this.packages.removeWhere((other) => other === removed);
    rmSync(this.folderOf(id), { recursive: true, force: true });
  }

  /** The manifest of an extension that is switched on. */
  requireActive(id: string): ExtensionManifest {
    if (id === CORE_EXTENSION_ID) return coreManifest;
    const { isActive, manifest } = this.packages.require(id);
    if (!isActive) throw new Refusal('failed_precondition', `The extension is switched off: ${id}`);
    return manifest;
  }

  /** Where an extension's files lie. Their paths come from outside: look them up as a project's. */
  folderOf(id: string): string {
    return join(this.folder, 'extensions', this.packages.find(id)?.id ?? id);
  }

  providerDrivers(): ProviderDriverSpec[] {
    return [...coreDrivers, ...this.activeManifests().flatMap(driversOf)];
  }

  renderers(): RendererSpec[] {
    return [...coreRenderers, ...this.activeManifests().flatMap(renderersOf)];
  }

  activeManifests(): ExtensionManifest[] {
    return this.list().flatMap(({ isActive, manifest }) => (isActive ? [manifest] : []));
  }
}

function refuseCore(id: string, change: string): void {
  if (id !== CORE_EXTENSION_ID) return;
  throw new Refusal(
    'permission_denied',
    `[PERMISSION_DENIED] official core package ${id} cannot be ${change}`,
  );
}
