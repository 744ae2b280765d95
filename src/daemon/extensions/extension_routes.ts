/*
 * Answers the requests about extensions: listing, switching on and off, previewing, installing and
 * removing them, running their tools and serving their pages. An installation takes two requests,
 * as the preview hands out the id that the install asks for. Requests from renderers and panels
 * first find their manifest among the active extensions, and only then is a tool run or a file
 * sent. Which version a space uses is kept in the settings, apart from the packages themselves.
 */
import type { InstalledExtensionDto } from '../../shared/api/extension_records';
import { type JsonRecord, listOf, recordOf } from '../../shared/api/json_record';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import { driversForProvider } from '../../shared/package_ids';
import { inSystemLanguage } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import { optionalText, requiredText } from '../common/request_fields';
import { findProjectFile, mediaTypeOf, type ProjectFolders } from '../projects/project_files';
import { sendFile } from '../projects/send_file';
import type { ProviderStore } from '../providers/provider_store';
import { coreSkills, coreTools } from '../scripts/core_capabilities';
import type { SpaceSettings } from '../settings/space_settings';
import type { SpaceStore } from '../spaces/space_store';
import { followUp } from '../state/follow_up';
import type { HttpCall, MethodTable, RecordRouteTable, RouteTable } from '../wire/method_table';
import {
  driversOf,
  type ExtensionManifest,
  isToolOf,
  namesOf,
  renderersOf,
  settingsOf,
} from './extension_manifest';
import type { ExtensionRows } from './extension_rows';
import type { ExtensionStore, InstalledPackage } from './extension_store';
import { inlineParts } from './inline_parts';
import { runTool } from './run_tool';
import { coordinateOf, coreManifest, shippedManifests } from './shipped_packages';

/**
 * The handlers ask for no more than these stores, so the tables can be used with any object that
 * has them.
 */
interface Parts {
  extensionRows: ExtensionRows;
  providers: ProviderStore;
  extensions: ExtensionStore;
  settings: SpaceSettings;
  spaces: SpaceStore;
}

/**
 * The named members are required and typed. The record beside them lets others through, such as
 * `description` and `settings`.
 */
type ListedExtension = Pick<
  InstalledExtensionDto,
  'id' | 'name' | 'version' | 'isActive' | 'loadedTools' | 'loadedSkills'
> &
  JsonRecord;

/**
 * An extension without a name is shown by its id. `settings` stays undefined when `settingsOf`
 * finds a form whose tools belong to another package.
 */
function describeInstalled({ id, isActive, manifest }: InstalledPackage): ListedExtension {
  const { version, name, description, author, tools, skills } = manifest;
  const loaded = { loadedTools: namesOf(tools), loadedSkills: namesOf(skills) };
  return {
    id,
    name: String(name ?? id),
    version,
    isActive,
    description,
    author,
    settings: settingsOf(manifest),
    ...loaded,
  };
}

/**
 * The core is described here by hand, because it isn't taken from the store's list of installed
 * packages.
 */
const coreExtension: ListedExtension = {
  id: CORE_EXTENSION_ID,
  name: 'tessarin Core',
  version: '0.1.1',
  isActive: true,
  // A getter, so the language is looked up at each reading and not once when the module loads.
  get description() {
    return inSystemLanguage({
      zh: '替身守护进程自带的脚本、工具与模型驱动。',
      en: 'The scripts, tools and model drivers that come with the stand-in daemon.',
    });
  },
  loadedTools: coreTools.map(({ id }) => String(id)),
  loadedSkills: coreSkills.map(({ id }) => String(id)),
};

/** Members that only the daemon fills in: a manifest that praised itself as official would be believed. */
const JUDGEMENTS = [
  'official',
  'installed',
  'installedVersion',
  'installedAtUnixMs',
  'availableVersion',
  'updateAvailable',
  'status',
  'selected',
  'selectionError',
  'coordinate',
  'remoteArchiveUrl',
  'archiveSize',
];

/**
 * A manifest with `id`, `name` and `official: true` comes out with `id` and `name` alone.
 */
const ownWordsOf = (manifest: ExtensionManifest): JsonRecord =>
  Object.fromEntries(Object.entries(manifest).filter(([name]) => !JUDGEMENTS.includes(name)));

/**
 * The manifest's words come first, so its own `bundleId` or `source`, if it has any, is replaced
 * by the one worked out here.
 */
const describeBundle = (manifest: ExtensionManifest): JsonRecord => ({
  ...ownWordsOf(manifest),
  bundleId: manifest.id,
  packageName: manifest.name ?? manifest.id,
  displayName: manifest.name ?? manifest.id,
  source: coordinateOf(manifest),
});

/**
 * Installed and selected are two things: a package lies on the disk once, while each space has its
 * own choice of version.
 */
const installedAs = ({ version }: ExtensionManifest, selected: boolean): JsonRecord => ({
  installedVersion: version,
  installed: true,
  status: 'installed',
  selected,
});

/** Which version of each extension a space uses, in the settings of the spaces. */
function selectedVersions(daemon: Parts, spaceId: string): JsonRecord {
  // The setting is a record of records: the space's id leads to the extension's id, and that to a
  // version.
  return recordOf(recordOf(daemon.settings.all.extensionVersions)[spaceId]);
}

function select(daemon: Parts, spaceId: string, { id, version }: ExtensionManifest): void {
  const extensionVersions = recordOf(daemon.settings.all.extensionVersions);
  const versions = { ...selectedVersions(daemon, spaceId), [id]: version };
  daemon.settings.update({ extensionVersions: { ...extensionVersions, [spaceId]: versions } });
}

/**
 * Shared by the methods and the routes for loading and unloading, so both ways in behave alike.
 */
function switchExtension(daemon: Parts, request: JsonRecord, isActive: boolean): object {
  daemon.extensions.setActive(requiredText(request, 'id'), isActive);
  return { success: true };
}

const installedExtensions = (daemon: Parts) => [
  coreExtension,
  ...daemon.extensions.list().map(describeInstalled),
];

export const extensionMethods: MethodTable<Parts> = {
  ListInstalledExtensions: (daemon) => ({ extensions: installedExtensions(daemon) }),
  LoadExtension: (daemon, request) => switchExtension(daemon, request, true),
  UnloadExtension: (daemon, request) => switchExtension(daemon, request, false),
};

export const extensionRoutes: RecordRouteTable<Parts> = {
  'GET /api/v1/extensions': (daemon) => ({ extensions: installedExtensions(daemon) }),
  'POST /api/extensions/load': (daemon, request) => switchExtension(daemon, request, true),
  'POST /api/extensions/unload': (daemon, request) => switchExtension(daemon, request, false),

  /** Everything that is installed, then the shipped packages that aren't. There is no registry here. */
  'GET /api/v1/extensions/bundles/list'(daemon, request) {
    // The space is looked up first, and the id of the one found is used, so a request may leave
    // `spaceId` out.
    const versions = selectedVersions(daemon, daemon.spaces.require(optionalText(request, 'spaceId')).id);
    // Both parts of the list are made from this one reading, so a shipped package appears either
    // as installed or as available, not as both.
    const installed = daemon.extensions.list();
    // The core is always selected. Another package is selected only if the space's version equals
    // the installed one: with 1.0.0 chosen and 1.1.0 installed, `selected` is false. `official`
    // can be set only here, since the manifests' own claims have been taken out.
    return [
      { ...describeBundle(coreManifest), ...installedAs(coreManifest, true), official: true },
      ...installed.map(({ id, manifest, installedAtUnixMs }) => ({
        ...describeBundle(manifest),
        ...installedAs(manifest, versions[id] === manifest.version),
        installedAtUnixMs,
      })),
      ...shippedManifests
        .filter(({ id }) => installed.every((other) => other.id !== id))
        .map((manifest) => ({ ...describeBundle(manifest), installed: false, status: 'available' })),
    ];
  },

  'POST /api/v1/extensions/bundles/preview'(daemon, request) {
    const { previewId, manifest } = daemon.extensions.preview(requiredText(request, 'source'));
    // `previewId` comes after the spread, so a manifest with such a member can't replace the id
    // that the installation needs.
    return { ...ownWordsOf(manifest), previewId };
  },

  async 'POST /api/v1/extensions/bundles/install'(daemon, request) {
    const previewId = requiredText(request, 'previewId');
    // The manifest is fetched before the installation, since its id is needed for the check below
    // and its version for the selection afterwards.
    const { manifest } = daemon.extensions.requirePreview(previewId);
    const { id } = manifest;
    // Whatever its removal could not delete: a new installation begins without settings.
    if (!daemon.extensions.isInstalled(id)) daemon.extensionRows.forget(id);
    // The check for leftovers has to come before this line, as the extension counts as installed
    // after it. An update of an installed extension therefore keeps its rows.
    await daemon.extensions.install(previewId);
    const spaceId = daemon.spaces.require(optionalText(request, 'spaceId')).id;
    followUp(() => select(daemon, spaceId, manifest));
    return { success: true, bundleId: id };
  },

  async 'POST /api/v1/extensions/bundles/remove'(daemon, request) {
    const bundleId = requiredText(request, 'bundleId');
    // If the removal fails, the next line isn't reached and the extension keeps its rows.
    await daemon.extensions.remove(bundleId);
    followUp(() => daemon.extensionRows.forget(bundleId));
    return { success: true, bundleId };
  },

  'POST /api/v1/plugins/:pluginId/renderers/:rendererId/invoke'(daemon, request) {
    const { manifest, renderer } = rendererOf(daemon, request);
    const name = requiredText(request, 'toolName');
    if (!renderer.allowedTools?.includes(name) || !isToolOf(manifest, name)) {
      throw new Refusal('permission_denied', `The renderer may not run the tool ${name}.`);
    }
    return { success: true, output: runTool(daemon, name, recordOf(request.arguments)) };
  },

  'POST /api/v1/providers/drivers/:driverId/panel-action'(daemon, request) {
    const { manifest, driver } = driverOf(daemon, request);
    const action = requiredText(request, 'action');
    const { actions } = recordOf(driver.uiPanel);
    // The same double check as for renderers, with the list taken from the driver's panel.
    if (!listOf(actions).includes(action) || !isToolOf(manifest, action)) {
      throw new Refusal('permission_denied', `The panel may not run the action ${action}.`);
    }
    // The tool's output is the answer itself here, while the renderer route wraps it in `output`.
    return runTool(daemon, action, recordOf(request.payload));
  },
};

function rendererOf(daemon: Parts, request: JsonRecord) {
  // This comes first, so a renderer of an extension that isn't active is refused before it is
  // looked for.
  const manifest = daemon.extensions.requireActive(requiredText(request, 'pluginId'));
  const rendererId = requiredText(request, 'rendererId');
  // `renderersOf` has already dropped renderers whose id names another package, so those are
  // reported as not found.
  const renderer = renderersOf(manifest).find(({ id }) => id === rendererId);
  if (!renderer) throw notFound({ zh: '渲染器', en: 'Renderer' }, rendererId);
  return { manifest, renderer };
}

/** The driver with the id, of the package that the provider belongs to. */
function driverOf(daemon: Parts, request: JsonRecord) {
  const driverId = requiredText(request, 'driverId');
  const provider = daemon.providers.findNamed(optionalText(request, 'providerInstanceId') ?? '');
  // The id may be a driver's `id` or its `driverKey`, and several packages may offer a match. Each
  // match keeps its manifest, because the callers need the package for the tool check or for the
  // folder.
  const offered = daemon.extensions.activeManifests().flatMap((manifest) =>
    driversOf(manifest)
      .filter(({ id, driverKey }) => [id, driverKey].includes(driverId))
      .map((driver) => ({ manifest, driver, extensionPackage: manifest.id })),
  );
  // The provider decides among the matches, and the first of those left is taken.
  const [found] = driversForProvider(provider ?? {}, offered);
  if (!found) throw new Refusal('not_found', `No extension has a panel for ${driverId}.`);
  return found;
}

/** The folder of an extension, to be looked into as into a project's. */
const foldersOf = (daemon: Parts, id: string) => ({
  rootPath: daemon.extensions.folderOf(id),
  linkedDirectories: [],
  isExtension: true as const,
});

/**
 * The page is put together completely before the head is written, so a missing file can still be
 * answered with an error status. The media type follows from the name of the path.
 */
async function sendPage({ response }: HttpCall, folders: ProjectFolders, path: string): Promise<void> {
  const page = await inlineParts(await findProjectFile(folders, path), folders);
  response.writeHead(200, { 'content-type': mediaTypeOf(path) }).end(page);
}

export const extensionFileRoutes: RouteTable<Parts> = {
  async 'GET /api/v1/plugins/:pluginId/renderers/:rendererId/assets/:path*'(daemon, call) {
    // Called for its refusals alone: without it, files of an inactive extension or of an unknown
    // renderer would be sent.
    rendererOf(daemon, call.parameters);
    const folders = foldersOf(daemon, requiredText(call.parameters, 'pluginId'));
    const path = requiredText(call.parameters, 'path');
    // Without `inline` the file goes out as it is. With it, the answer is a page with its parts
    // put in.
    if (!call.parameters.inline) {
      await sendFile(call, folders, path);
      return;
    }
    await sendPage(call, folders, path);
  },

  async 'GET /api/v1/providers/drivers/:driverId/panel-asset'(daemon, call) {
    const { manifest, driver } = driverOf(daemon, call.parameters);
    // A request may name another file of the same extension. Without one, the panel's own entry is
    // shown.
    const entry = optionalText(call.parameters, 'entry') ?? recordOf(driver.uiPanel).entry;
    if (typeof entry !== 'string') throw new Refusal('not_found', 'The driver has no panel.');
    // The folder is that of the package whose driver was found, so `entry` is looked up there and
    // not in the folder of another package with the same driver id.
    await sendPage(call, foldersOf(daemon, manifest.id), entry);
  },
};
