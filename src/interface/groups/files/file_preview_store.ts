import { map, readonlyType } from 'nanostores';
import { failureDetails } from '../../../shared/api/failure';
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { formatErrorMessage } from '../../design/notify';
import { findFileText, readFileText } from '../../resources/file_text';
import type { CachedResource, ResourceScope } from '../../resources/resource_blob_cache';
import { createRuns } from '../../stores/latest_run';
import { fileKindOf, isTextKind, isTooLarge } from './file_kinds';
import { isFolder } from './workspace_tree';

export interface FilePreviewState {
  isLoading: boolean;
  error: string;
  blobUrl: string;
  /** Of texts only. */
  text: string;
  /** Nobody hands on a file of this size. */
  isRefused: boolean;
}

export interface FileResources {
  acquireProjectResource(projectId: string, path: string, scope: ResourceScope): Promise<CachedResource>;
  releaseResource(resource: CachedResource | null): void;
  invalidateProjectResources(projectId: string, path: string, scope: ResourceScope): void;
  renewProjectResource(projectId: string, path: string): void;
}

const NOTHING: FilePreviewState = { isLoading: false, error: '', blobUrl: '', text: '', isRefused: false };

/** Reads the selected file, and holds it only as long as it is selected. */
export function createFilePreviewStore(teamId: string, scope: ResourceScope, resources: FileResources) {
  const state = map(NOTHING);
  let shown: TeamWorkspaceEntry | null = null;
  let held: CachedResource | null = null;
  const startRun = createRuns();

  /** No list of names knows all files that hold a text. */
  function isReadable(entry: TeamWorkspaceEntry): boolean {
    const kind = fileKindOf(entry);
    return !isFolder(entry) && !isTooLarge(kind === 'binary' ? 'code' : kind, entry.sizeBytes);
  }

  function hold(resource: CachedResource | null): void {
    resources.releaseResource(held);
    held = resource;
  }

  async function read(entry: TeamWorkspaceEntry, isLatest: () => boolean): Promise<void> {
    const kind = fileKindOf(entry);
    const isUnknown = kind === 'binary';
    try {
      const resource = await resources.acquireProjectResource(teamId, entry.path, scope);
      if (!isLatest()) {
        resources.releaseResource(resource);
        return;
      }
      hold(resource);
      const isText =
        isUnknown || isTextKind(kind) || (resource.isPlaylist && !isTooLarge('code', entry.sizeBytes));
      const readText = isUnknown ? findFileText : readFileText;
      const text = (isText && resource.blob && (await readText(resource.blob))) || '';
      // A frame runs what it shows: a page that calls itself a PDF must not get into one.
      const isSafe = !resource.isPlaylist && (kind !== 'pdf' || resource.blob?.type === 'application/pdf');
      if (isLatest()) state.set({ ...NOTHING, blobUrl: isSafe ? resource.blobUrl : '', text });
    } catch (error) {
      if (!isLatest()) return;
      hold(null);
      const isRefused = failureDetails(error).code === 'PAYLOAD_TOO_LARGE';
      state.set({ ...NOTHING, isRefused, error: isRefused ? '' : formatErrorMessage(error) });
    }
  }

  /** Of a file that has changed, what it held before stays until the new content is there. */
  function restart(isNewVersion = false): void {
    const isLatest = startRun();
    const entry = shown && isReadable(shown) ? shown : null;
    if (!isNewVersion || !entry) {
      hold(null);
      state.set({ ...NOTHING, isLoading: entry !== null });
    }
    if (entry) void read(entry, isLatest);
  }

  return {
    state: readonlyType(state),

    show(entry: TeamWorkspaceEntry | null): void {
      if (entry === shown) return;
      const isNewVersion = entry?.path === shown?.path;
      shown = entry;
      restart(isNewVersion);
    },

    /** Reads it from the disk again. */
    retry(): void {
      if (!shown) return;
      resources.invalidateProjectResources(teamId, shown.path, scope);
      restart();
    },

    /** The file's content where this preview holds it, for others to use. */
    heldOf: (path: string): CachedResource | null => (held?.path === path ? held : null),
  };
}
