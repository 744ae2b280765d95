/*
 * Turns the catalogue's bundles and the installed extensions into what the views need: search
 * results, sidebar groups and the item behind a name. The functions keep no state and get the
 * lists from their callers. Where both lists know a package, the catalogue's record wins, as it is
 * looked at first.
 */
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { foldText } from '../../shared/folded_text';
import { packageKey } from '../../shared/package_ids';
import { capabilityLabels } from './capability_labels';
import { capabilityCounts } from './declared_capabilities';
import {
  bundleFromInstalled,
  coordinateOf,
  describeBundle,
  isBuiltinEnabled,
  isBundleInstalled,
  isExtensionActive,
} from './extension_bundle';
import { sameCoordinate } from './package_ids';

/** The catalogue and the installed extensions of a space. */
interface ExtensionLists {
  bundles: readonly ExtensionBundle[];
  installed: readonly InstalledExtensionDto[];
}

/** The bundles that a search finds, by name, text, tag or by what they bring ("skills"). */
export function filterCatalogue(
  bundles: readonly ExtensionBundle[],
  query: string,
): readonly ExtensionBundle[] {
  // The query is folded just as the words are below, so both sides are compared in the same form.
  const wanted = foldText(query.trim());
  // A blank query gives back the same array, not a copy.
  if (wanted === '') return bundles;
  return bundles.filter((bundle) => {
    const { bundleId, packageName, description, author, coordinate, source, displayName } = bundle;
    const { tags = [], categoryTags = [] } = bundle;
    const display = describeBundle(bundle);
    // A capability's label is added with all its language texts, so a search isn't tied to the
    // language on show.
    const words = [
      ...[bundleId, packageName, description, author, coordinate, source, displayName],
      ...[display.name, display.description, ...tags, ...categoryTags],
      ...capabilityCounts(bundle).flatMap(({ id }) => Object.values(capabilityLabels[id])),
    ];
    // Missing fields are skipped. The whole query has to occur within one text: a name "git" and a
    // tag "tools" don't add up to a match for "git tools".
    return words.some((word) => word && foldText(word).includes(wanted));
  });
}

export interface ExtensionSidebarRow {
  /**
   * Serves as the React key of the row and as the name under which the sidebar opens it.
   */
  coordinate: string;
  item: ExtensionBundle;
}

interface ExtensionSidebarGroups {
  external: ExtensionSidebarRow[];
  /** Part of the daemon itself. */
  builtin: ExtensionSidebarRow[];
}

/** Every installed package once: as the catalogue tells of it, else as the daemon has it loaded. */
export function buildSidebarGroups({ bundles, installed }: ExtensionLists): ExtensionSidebarGroups {
  const groups: ExtensionSidebarGroups = { external: [], builtin: [] };
  // The empty key counts as listed from the start, so an item without a package key is left out
  // like a duplicate.
  const listed = new Set(['']);
  // The order decides which record is kept: the loop takes the first one for a key, so the
  // daemon's records fill in just what the catalogue lacks.
  const items = [
    ...bundles.filter((bundle) => isBundleInstalled(bundle, installed)),
    ...installed.filter(isExtensionActive).map(bundleFromInstalled),
  ];
  for (const item of items) {
    const key = packageKey(item.bundleId);
    if (listed.has(key)) continue;
    listed.add(key);
    const group = isBuiltinEnabled(item, installed) ? groups.builtin : groups.external;
    // The installed version goes first: with 1.0.0 installed and 1.2.0 in the catalogue, the row's
    // coordinate carries 1.0.0.
    group.push({ coordinate: coordinateOf(item.bundleId, item.installedVersion || item.version), item });
  }
  return groups;
}

export interface ExtensionSelection {
  item: ExtensionBundle;
  source: 'installed' | 'explore';
}

/** The bundle that a package id or coordinate names, wherever it is known. */
export function resolveSelection(
  name: string | null,
  { bundles, installed }: ExtensionLists,
  builtin: readonly ExtensionBundle[],
): ExtensionSelection | null {
  if (!name) return null;
  const key = packageKey(name);
  // An id matches by itself, joined with one of its known versions, or by its package key. An
  // empty key is ruled out, or else two names without a key would pass for the same package.
  const names = (id: string, versions: readonly (string | undefined)[]) =>
    [id, ...versions.filter(Boolean).map((version) => coordinateOf(id, version))].some((own) =>
      sameCoordinate(own, name),
    ) ||
    (key !== '' && packageKey(id) === key);

  const listed = bundles.find(
    ({ bundleId, coordinate, version, installedVersion, availableVersion }) =>
      names(bundleId, [version, installedVersion, availableVersion]) ||
      (coordinate && sameCoordinate(coordinate, name)),
  );
  // The source depends on the installed list, not on where the bundle was found, so a catalogue
  // entry can be "installed" too.
  if (listed) return { item: listed, source: isBundleInstalled(listed, installed) ? 'installed' : 'explore' };
  const extension = installed.find(({ id, version }) => names(id, [version]));
  if (extension) return { item: bundleFromInstalled(extension), source: 'installed' };
  // Built-in bundles come last and need an exact source or id.
  const shipped = builtin.find(({ source, bundleId }) => source === name || bundleId === name);
  return shipped ? { item: shipped, source: 'explore' } : null;
}
