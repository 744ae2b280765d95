/*
 * Turns manifests and installed extensions into bundles of one shape and answers what the screens
 * ask of them: name, version, presence, updates. Two sources can tell whether a bundle is
 * installed, its own fields and the list of installed extensions, and `findInstalledExtension`
 * joins them by id or coordinate. `withPresence` settles a disagreement in favour of the list. The
 * functions are pure and return new objects or the bundle they were given, so callers have to use
 * the result.
 */
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { type JsonRecord, textOf } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import { isCorePackage, packageKey } from '../../shared/package_ids';
import { extensionWords } from '../texts/extension_words';
import { sameCoordinate } from './package_ids';

/** Chinese like the manifests; `extensionWords` has the English. */
const feishuDisplay = {
  displayTitle: '飞书连接器',
  summary:
    '接入飞书企业自建应用机器人，支持多机器人注册、项目组一对一独占绑定及文本、富文本、交互卡片、图片、文件等多消息类型双向流转。',
  categoryTags: ['连接器', '飞书', '多机器人'],
};

/** Better words than the manifest's own. */
const DISPLAY_OVERRIDES: Readonly<Record<string, typeof feishuDisplay | undefined>> = {
  '@dravent.feishu': feishuDisplay,
  '@tessarin.feishu': feishuDisplay,
};

/**
 * An empty version counts as none, so no coordinate ends in a bare `@`.
 */
export const coordinateOf = (packageId: string, version?: string): string =>
  version ? `${packageId}@${version}` : packageId;

/** A package as it is shown. */
export function improveBundle(bundle: ExtensionBundle): ExtensionBundle {
  // Looked up by the exact id, so another spelling of it gets no override. Title and summary only
  // fill in for empty ones, but the tags are appended to the bundle's own, and a second pass would
  // append them again.
  const better = DISPLAY_OVERRIDES[bundle.bundleId];
  return {
    ...bundle,
    displayTitle: bundle.displayTitle || better?.displayTitle,
    summary: bundle.summary || better?.summary,
    categoryTags: [...(bundle.categoryTags ?? []), ...(better?.categoryTags ?? [])],
    // Registries say 0 when they don't know.
    archiveSize: bundle.archiveSize || undefined,
  };
}

/** The bundle of a manifest, to be installed from its coordinate. */
export function toExtensionBundle(manifest: JsonRecord & { id: string; version: string }): ExtensionBundle {
  const { id, version } = manifest;
  // An empty name falls back to the id. The fields after the spread below win over members of the
  // same name in the manifest.
  const name = textOf(manifest, 'name') || id;
  return {
    ...improveBundle({ ...manifest, bundleId: id }),
    packageName: name,
    displayName: name,
    source: coordinateOf(id, version),
    status: 'available',
    installedAtUnixMs: 0,
  };
}

/** An installed extension that the catalogue doesn't list: nothing is known of what it declares. */
export function bundleFromInstalled(extension: InstalledExtensionDto): ExtensionBundle {
  const { id, name, version, description, author } = extension;
  // The known version goes in twice: as `version`, and as `installedVersion`, which `isUpdatable`
  // needs and `knownVersionOf` prefers.
  return {
    ...improveBundle({ bundleId: id, version, description, author }),
    packageName: name || id,
    installedVersion: version,
    installed: true,
    status: 'installed',
    selected: isExtensionActive(extension),
    installedAtUnixMs: 0,
  };
}

interface ExtensionDisplay {
  name: string;
  description: string;
  /** The version, else the author. */
  meta: string;
}

export function describeBundle(bundle: ExtensionBundle): ExtensionDisplay {
  const { bundleId, displayTitle, displayName, packageName, summary, description, author } = bundle;
  const version = knownVersionOf(bundle);
  const english = extensionWords(bundleId);
  // The English words win over the bundle's own where there are some. Among the bundle's own, `||`
  // also passes over empty strings.
  return {
    name: english?.name ?? (displayTitle || displayName || packageName || bundleId),
    description: english?.description ?? (summary || description || ''),
    meta: version ? `v${version}` : (author ?? ''),
  };
}

/** The version that a bundle stands for: the installed one where there is one. */
const knownVersionOf = ({ installedVersion, version, availableVersion }: ExtensionBundle): string =>
  installedVersion || version || availableVersion || '';

export const knownCoordinateOf = (bundle: ExtensionBundle): string =>
  coordinateOf(bundle.bundleId, knownVersionOf(bundle));

/**
 * Only an explicit `false` makes an extension inactive; a missing flag counts as active.
 */
export const isExtensionActive = (extension: Partial<InstalledExtensionDto>): boolean =>
  extension.isActive !== false;

function findInstalledExtension(
  { bundleId, source, version }: ExtensionBundle,
  installed: readonly InstalledExtensionDto[],
): InstalledExtensionDto | undefined {
  // Equal package keys are enough for a match, whatever the versions. An empty key is no match, or
  // ids without a key would all be taken for one another.
  const key = packageKey(bundleId);
  // The source is among the names because a bundle can be installed from a coordinate. Missing and
  // blank ones are filtered out before the comparison.
  const names = [bundleId, source, version && coordinateOf(bundleId, version)].filter(isNonBlankText);
  return installed.find(({ id, version: installedVersion }) => {
    if (id.trim() === '') return false;
    if (key !== '' && packageKey(id) === key) return true;
    const own = [id, coordinateOf(id, installedVersion.trim())];
    return names.some((name) => own.some((other) => sameCoordinate(name, other)));
  });
}

/** The bundle as the list of installed extensions knows it: a catalogue may be older, or not to be had. */
export function withPresence(
  bundle: ExtensionBundle,
  extensions: readonly InstalledExtensionDto[],
): ExtensionBundle {
  const extension = findInstalledExtension(bundle, extensions);
  const installed = extension !== undefined;
  // Where both already agree, the same object goes back with its version and selection untouched.
  if (installed === isBundleInstalled(bundle, extensions)) return bundle;
  const { version: installedVersion } = extension ?? {};
  // Without an extension in the list, this also clears an `installedVersion` that the catalogue
  // still carried, and `selected` becomes false.
  return { ...bundle, installed, installedVersion, selected: installed && isExtensionActive(extension) };
}

export function isBundleInstalled(
  bundle: ExtensionBundle,
  installed: readonly InstalledExtensionDto[],
): boolean {
  // An explicit flag decides, even when it is `false` and the list has the extension. Run the
  // bundle through `withPresence` first where the list should win.
  if (bundle.installed !== undefined) return bundle.installed;
  return bundle.status === 'installed' || findInstalledExtension(bundle, installed) !== undefined;
}

/** Only the core package is part of the daemon. */
export function isBuiltinEnabled(
  bundle: ExtensionBundle,
  installed: readonly InstalledExtensionDto[],
): boolean {
  if (!isCorePackage(bundle.bundleId)) return false;
  // Asks the list and not the bundle's own flag, so a core package that is missing from the list
  // or inactive there doesn't count as enabled.
  const extension = findInstalledExtension(bundle, installed);
  return extension !== undefined && isExtensionActive(extension);
}

export function isUpdatable(bundle: ExtensionBundle, installed: readonly InstalledExtensionDto[]): boolean {
  const { updateAvailable, availableVersion, installedVersion } = bundle;
  // The versions are tested for being different, not for their order. With 2 both available and
  // installed, the answer is false even if `updateAvailable` is set.
  return Boolean(
    updateAvailable &&
      availableVersion &&
      installedVersion &&
      availableVersion !== installedVersion &&
      isBundleInstalled(bundle, installed),
  );
}
