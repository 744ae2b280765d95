import { readFileSync, statSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import type { RendererSpec } from '../../shared/api/capability_records';
import { messageOf } from '../../shared/api/failure';
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../shared/api/json_record';
import type { ProviderDriverSpec } from '../../shared/api/provider_records';
import { packageKey } from '../../shared/package_ids';
import { Refusal } from '../common/refusal';

/** An extension's own description; members that only clients read are carried along. */
export interface ExtensionManifest extends JsonRecord {
  /** An at sign, a scope, a dot and a name. */
  id: string;
  version: string;
}

function parseManifest(path: string): JsonRecord {
  const text = readFileSync(path, 'utf8').replace(/^\ufeff/, '');
  try {
    return recordOf(JSON.parse(text));
  } catch (error) {
    const lineAt = (position: string) => text.slice(0, Number(position)).split('\n').length;
    const reason = messageOf(error).replace(
      / at position (\d+).*/,
      (_, position) => `, line ${lineAt(position)}`,
    );
    throw new Refusal('invalid_argument', {
      zh: `清单文件 ${path} 不是有效的 JSON：${reason}`,
      en: `The manifest ${path} isn’t valid JSON: ${reason}`,
    });
  }
}

/** The manifest of the extension in a folder; refuses a folder without a usable one. */
export function readManifest(folder: string): ExtensionManifest {
  const path = join(folder, 'manifest.json');
  if (!isAbsolute(folder) || !statSync(path, { throwIfNoEntry: false })?.isFile()) {
    throw new Refusal('invalid_argument', {
      zh: `替身守护进程只能安装自身附带的扩展，或含有 manifest.json 的文件夹，不能安装 ${folder}`,
      en: `The stand-in daemon installs its own extensions and folders with a manifest.json, not ${folder}`,
    });
  }
  const manifest = parseManifest(path);
  const { id, version } = manifest;
  const lacks = (member: string, example: string) =>
    new Refusal('invalid_argument', {
      zh: `清单文件 ${path} 缺少 "${member}"，例如 "${example}"。`,
      en: `The manifest ${path} has no "${member}" such as "${example}".`,
    });
  // It also names the folder that the extension is copied into.
  if (typeof id !== 'string' || !/^@[\w-]+\.[\w-]+$/.test(id)) throw lacks('id', '@scope.name');
  if (typeof version !== 'string') throw lacks('version', '1.0.0');
  return { ...manifest, id, version };
}

export function driversOf(manifest: ExtensionManifest): ProviderDriverSpec[] {
  return recordsOf(manifest.providerDrivers).map((driver) => ({ ...driver, extensionPackage: manifest.id }));
}

/** A renderer with an id in another package's name would be given what is meant for that one. */
export function renderersOf(manifest: ExtensionManifest): RendererSpec[] {
  return recordsOf(manifest.renderers).flatMap((renderer) => {
    const { id } = renderer;
    if (typeof id !== 'string') return [];
    const [owner = ''] = id.startsWith('@') ? id.split(':') : [manifest.id];
    return packageKey(owner) === packageKey(manifest.id) ? [{ ...renderer, id, pluginId: manifest.id }] : [];
  });
}

/** Each tool bears the id of its package. An extension has nothing to do with those of others, whatever it lists. */
export const isToolOf = ({ id }: ExtensionManifest, tool: unknown): boolean =>
  typeof tool === 'string' && tool.startsWith(`${id}:`);

/** The extension's settings form; nothing when it is not the extension itself that would read and keep the entries. */
export function settingsOf(manifest: ExtensionManifest): JsonRecord | undefined {
  const { settings } = manifest;
  if (!isRecord(settings)) return undefined;
  const tools = [settings.loadTool, settings.saveTool].filter(Boolean);
  return tools.every((tool) => isToolOf(manifest, tool)) ? settings : undefined;
}

export const namesOf = (value: unknown): string[] =>
  recordsOf(value).map(({ id, name }) => String(id ?? name));
