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
}

const NOTHING: FilePreviewState = { isLoading: false, error: '', blobUrl: '', text: '', isRefused: false };

/** Reads the selected file, and holds it only as long as it is selected. */
export function createFilePreviewStore(teamId: string, scope: ResourceScope, resources: FileResources) {
  const state = map(NOTHING);
  let shown: TeamWorkspaceEntry | null = null;
  let held: CachedResource | null = null;
  const startRun = createRuns();

  async function read(entry: TeamWorkspaceEntry, isLatest: () => boolean): Promise<void> {
    const kind = fileKindOf(entry);
    // No list of names knows all files that hold a text.
    const isUnknown = kind === 'binary';
    if (isFolder(entry) || isTooLarge(isUnknown ? 'code' : kind, entry.sizeBytes)) return;
    state.setKey('isLoading', true);
    try {
      const resource = await resources.acquireProjectResource(teamId, entry.path, scope);
      if (!isLatest()) {
        resources.releaseResource(resource);
        return;
      }
      held = resource;
      const isText =
        isUnknown || isTextKind(kind) || (resource.isPlaylist && !isTooLarge('code', entry.sizeBytes));
      const readText = isUnknown ? findFileText : readFileText;
      const text = (isText && resource.blob && (await readText(resource.blob))) || '';
      // A frame runs what it shows: a page that calls itself a PDF must not get into one.
      const isSafe = !resource.isPlaylist && (kind !== 'pdf' || resource.blob?.type === 'application/pdf');
      if (isLatest()) state.set({ ...NOTHING, blobUrl: isSafe ? resource.blobUrl : '', text });
    } catch (error) {
      const isRefused = failureDetails(error).code === 'PAYLOAD_TOO_LARGE';
      if (isLatest()) state.set({ ...NOTHING, isRefused, error: isRefused ? '' : formatErrorMessage(error) });
    }
  }

  function restart(): void {
    const isLatest = startRun();
    resources.releaseResource(held);
    held = null;
    state.set(NOTHING);
    if (shown) void read(shown, isLatest);
  }

  return {
    state: readonlyType(state),

    show(entry: TeamWorkspaceEntry | null): void {
      if (entry === shown) return;
      shown = entry;
      restart();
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
