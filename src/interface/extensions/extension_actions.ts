import { atom, readonlyType } from 'nanostores';
import type {
  BundleInstallInput,
  BundlePreview,
  ExtensionBundle,
  ExtensionOutcome,
} from '../../shared/api/extension_records';
import type { SpaceSettings } from '../../shared/api/space_settings';
import { isCorePackage } from '../../shared/package_ids';
import {
  installExtensionBundle,
  previewExtensionBundle,
  removeExtensionBundle,
} from '../data/extension_operations';
import { requireSuccess } from '../data/require_success';
import { updateSpaceSettings } from '../data/space_settings_operations';
import { formatErrorMessage } from '../design/notify';
import { activeSpaceId } from '../stores/active_space_read';
import { spaceCapabilities } from '../stores/space_lists';
import { workspaceStore } from '../stores/workspace_store';
import { coordinateOf } from './extension_bundle';
import { getExtensionTexts } from './extension_texts';
import { extensionsStore } from './extensions_store';

interface ExtensionActionsSurroundings {
  previewExtensionBundle(input: { source: string }): Promise<BundlePreview>;
  installExtensionBundle(input: BundleInstallInput): Promise<ExtensionOutcome>;
  removeExtensionBundle(input: { bundleId: string }): Promise<ExtensionOutcome>;
  updateSpaceSettings(updater: (current: SpaceSettings) => SpaceSettings): Promise<SpaceSettings>;
  getActiveSpaceId(): string | null;
  reloadExtensions(): Promise<void>;
  reloadInstalled(): Promise<string | null>;
}

type ExtensionAction = 'install' | 'install-source' | 'remove' | 'select';

interface ExtensionActionsState {
  /** The action that runs; all others have to wait. */
  running: { action: ExtensionAction; subject: string } | null;
  /** How the last action ended, where that needs words. */
  outcome: { subject: string; isFailure: boolean; text: string } | null;
}

/** The source to get a bundle from: the registry knows packages by coordinate. */
function installSourceOf({
  bundleId,
  availableVersion,
  version,
  source,
  remoteArchiveUrl,
}: ExtensionBundle): string {
  const wanted = availableVersion?.trim() || version?.trim();
  if (bundleId.startsWith('@') && wanted) return coordinateOf(bundleId, wanted);
  return source?.trim() || remoteArchiveUrl?.trim() || bundleId;
}

/** Changes to the installed extensions, one at a time in a window. */
function createExtensionActions(surroundings: ExtensionActionsSurroundings) {
  const state = atom<ExtensionActionsState>({ running: null, outcome: null });

  async function run(
    action: ExtensionAction,
    subject: string,
    work: () => Promise<string | null>,
  ): Promise<boolean> {
    if (state.get().running) return false;
    state.set({ running: { action, subject }, outcome: null });
    try {
      const text = await work();
      state.set({ running: null, outcome: text === null ? null : { subject, isFailure: false, text } });
      return true;
    } catch (error) {
      state.set({ running: null, outcome: { subject, isFailure: true, text: formatErrorMessage(error) } });
      return false;
    }
  }

  /** A change whose result cannot be read back counts as failed. */
  async function readBack(): Promise<void> {
    const problem = await surroundings.reloadInstalled();
    if (problem) throw new Error(problem);
  }

  async function install(source: string): Promise<string> {
    const texts = getExtensionTexts();
    const { previewId } = await surroundings.previewExtensionBundle({ source });
    if (!previewId) throw new Error(texts.installFailed);
    const spaceId = surroundings.getActiveSpaceId();
    requireSuccess(
      await surroundings.installExtensionBundle({ previewId, ...(spaceId && { spaceId }) }),
      texts.installFailed,
    );
    await readBack();
    return texts.installed;
  }

  return {
    state: readonlyType(state),

    /** Also updates a bundle that is installed. */
    installBundle: (bundle: ExtensionBundle) =>
      run('install', bundle.bundleId, () => install(installSourceOf(bundle))),

    /** From a folder, a coordinate or the address of an archive: which one it is, the daemon finds out. */
    installFromSource: (source: string) => run('install-source', source, () => install(source.trim())),

    removeBundle: ({ bundleId }: ExtensionBundle) =>
      run('remove', bundleId, async () => {
        if (isCorePackage(bundleId)) {
          throw new Error('[PERMISSION_DENIED] official core package @tessarin.core cannot be removed');
        }
        const texts = getExtensionTexts();
        requireSuccess(await surroundings.removeExtensionBundle({ bundleId }), texts.removeFailed);
        await readBack();
        return texts.removed(bundleId);
      }),

    /** Makes the active space use this version of the extension. */
    selectVersion: ({ bundleId }: ExtensionBundle, version: string) =>
      run('select', bundleId, async () => {
        const texts = getExtensionTexts();
        const spaceId = surroundings.getActiveSpaceId();
        if (!spaceId) throw new Error(texts.noSpaceForVersion);
        const { extensionVersions } = await surroundings.updateSpaceSettings((current) => ({
          extensionVersions: {
            ...current.extensionVersions,
            [spaceId]: { ...current.extensionVersions?.[spaceId], [bundleId]: version },
          },
        }));
        if (extensionVersions?.[spaceId]?.[bundleId] !== version) throw new Error(texts.versionNotKept);
        await surroundings.reloadExtensions();
        return null;
      }),

    /** For when the screen goes: what is told once is not told again. */
    forgetOutcome(): void {
      state.set({ ...state.get(), outcome: null });
    },
  };
}

export const extensionActions = createExtensionActions({
  previewExtensionBundle,
  installExtensionBundle,
  removeExtensionBundle,
  updateSpaceSettings,
  getActiveSpaceId: workspaceStore.getActiveSpaceId,
  reloadExtensions: extensionsStore.reloadExtensions,
  reloadInstalled() {
    // Messages and drawers show with them what they can, also of an extension that has just come.
    void spaceCapabilities(activeSpaceId.get()).read();
    return extensionsStore.reloadInstalled();
  },
});
