/*
 * Holds the state of the execution panel and the actions that change it: a list for one space, one
 * execution in detail, or a preview. Reads go through the client passed in, and an answer is
 * applied only if no newer read of its sort has begun and the space or selection it was asked for
 * still holds. Between reads, `applyUpdate` folds reported changes into the list and the open
 * detail. The instance at the end is wired to the real operations.
 */
import { map, readonlyType } from 'nanostores';
import { failureDetails } from '../../../shared/api/failure';
import type { ExecutionTaskItem } from '../../../shared/api/task_records';
import type { PluginRendererPayload } from '../../../shared/api/window_records';
import { TEXT_RENDERER_ID } from '../../../shared/core_extension';
import { isAbsoluteOsPath, openFileInManager } from '../../data/resource_operations';
import { getTask, listTasks } from '../../data/task_operations';
import { openPluginRendererWindow } from '../../data/window_operations';
import { formatErrorMessage } from '../../design/notify';
import { normalizeExecId } from '../../messages/executions/task_result_notice';
import { changerOf } from '../../stores/change_state';
import { createRuns } from '../../stores/latest_run';
import { inLocale } from '../../texts/bilingual_text';
import { type PreviewTarget, toRendererTarget } from '../entities/preview_target';

const LIST_LIMIT = 100;

type ExecutionTaskView = 'list' | 'detail' | 'preview';

export interface ExecutionTaskPanelState {
  open: boolean;
  view: ExecutionTaskView;
  spaceId: string | null;
  selectedExecutionId: string | null;
  /** The newest first. */
  items: readonly ExecutionTaskItem[];
  detail: ExecutionTaskItem | null;
  preview: PreviewTarget | null;
  loading: boolean;
  detailLoading: boolean;
  error: string;
  detailError: string;
}

/**
 * What is reset when the panel starts, the space changes or the user returns to the list.
 * `backToList` overrides `open`, so the panel stays as it was, open or shut.
 */
const CLOSED = {
  open: false,
  selectedExecutionId: null,
  detail: null,
  preview: null,
  detailError: '',
} as const;

interface ExecutionTaskClient {
  listTasks: typeof listTasks;
  getTask: typeof getTask;
  openPluginRendererWindow(payload: Partial<PluginRendererPayload>): Promise<boolean>;
  openFileInManager: typeof openFileInManager;
}

/** The id that tells an execution from others; empty when it has none. */
export const executionKey = ({ execId, taskId }: ExecutionTaskItem): string =>
  execId?.trim() || taskId?.trim() || '';

/**
 * Equal update times give a difference of 0, which lets the creation time decide. A missing time
 * counts as 0 and sorts last.
 */
const byNewest = (left: ExecutionTaskItem, right: ExecutionTaskItem) =>
  (right.updatedAtUnixMs ?? 0) - (left.updatedAtUnixMs ?? 0) ||
  (right.createdAtUnixMs ?? 0) - (left.createdAtUnixMs ?? 0);

/** Only a file that lies somewhere on this computer can be shown in its folder. */
export function canRevealPreview({ view, preview }: ExecutionTaskPanelState): boolean {
  const path = preview?.path ?? '';
  // Addresses with these schemes don't name a place on the disk, even when a project is given.
  if (view !== 'preview' || path === '' || /^(?:task|attachment|https?):\/\//.test(path)) return false;
  return Boolean(preview?.projectId?.trim()) || isAbsoluteOsPath(path);
}

const describeMissingTask = (failure: unknown): string =>
  failureDetails(failure).status === 404
    ? inLocale({
        zh: '找不到这次执行，记录可能已被清理。',
        en: 'This execution can’t be found. It may have been cleaned up.',
      })
    : formatErrorMessage(failure);

/** The executions of a space, one of them in detail, or a text or file that nothing else shows. */
export function createExecutionTaskPanel(client: ExecutionTaskClient) {
  const state = map<ExecutionTaskPanelState>({
    ...CLOSED,
    view: 'list',
    spaceId: null,
    items: [],
    loading: false,
    detailLoading: false,
    error: '',
  });
  const change = changerOf(state);
  const startListRead = createRuns();
  const startDetailRead = createRuns();

  // Puts a record in the place of the one with the same key, or adds it, and sorts again. A record
  // without a key is ignored, as is one from another space while a space is set. With no space
  // set, records from anywhere are taken.
  function merge(record: ExecutionTaskItem): void {
    const { spaceId, items } = state.get();
    const key = executionKey(record);
    if (key === '' || (spaceId && record.spaceId !== spaceId)) return;
    change({ items: [...items.filter((item) => executionKey(item) !== key), record].sort(byNewest) });
  }

  async function loadDetail(id: string): Promise<void> {
    const isLatest = startDetailRead();
    const { detail } = state.get();
    // The loading mark is for a detail that isn't there yet. Reading again the one on show leaves
    // it visible without the mark.
    change({ detailLoading: !detail || executionKey(detail) !== id, detailError: '' });
    try {
      const answer = await client.getTask({ execId: id });
      // Returning to the list starts no new read, so `isLatest` alone would still let the answer
      // in; the selected id tells that it is no longer wanted.
      if (!isLatest() || state.get().selectedExecutionId !== id) return;
      change({ detail: answer });
      merge(answer);
    } catch (failure) {
      if (isLatest()) change({ detailError: describeMissingTask(failure) });
    } finally {
      if (isLatest()) change({ detailLoading: false });
    }
  }

  return {
    state: readonlyType(state),
    loadDetail,

    setSpace(spaceId: string | null): void {
      const { spaceId: previous } = state.get();
      if (spaceId === previous) return;
      // Going from no space to the first one keeps the items and whatever is open. A later change
      // closes the panel and empties the list. Nothing is read here: the caller has to call
      // `reload`.
      change({ spaceId, ...(previous !== null && { ...CLOSED, items: [] }) });
    },

    openTask(executionId: string): void {
      const id = normalizeExecId(executionId);
      if (id === '') return;
      const { detail } = state.get();
      // A detail already loaded for this id stays, so opening it again shows it at once while it
      // is read anew. Another execution's detail is cleared, lest it appear under the new id.
      change({
        open: true,
        view: 'detail',
        preview: null,
        selectedExecutionId: id,
        detail: detail && executionKey(detail) === id ? detail : null,
      });
      // Comes after the change because `loadDetail` looks at the detail in the state to decide on
      // the loading mark. It needs no await: it catches a failed read and puts it in
      // `detailError`.
      loadDetail(id);
    },

    openPreview(target: PreviewTarget): void {
      const path = target.path?.trim() ?? '';
      // With neither a path nor a text there is nothing to show, and the panel stays as it is.
      if (path === '' && !target.text?.trim()) return;
      change({ open: true, view: 'preview', preview: { ...target, path }, detailError: '' });
    },

    // The view, selection and detail survive, so the panel can open again where it was.
    close: () => change({ open: false }),

    backToList: () => change({ ...CLOSED, open: state.get().open, view: 'list' }),

    async reload(): Promise<void> {
      const isLatest = startListRead();
      const { spaceId } = state.get();
      change({ loading: true, error: '' });
      try {
        const { items = [] } = await client.listTasks({ limit: LIST_LIMIT, ...(spaceId && { spaceId }) });
        // A change of space starts no list read by itself, so the space is compared as well.
        if (!isLatest() || state.get().spaceId !== spaceId) return;
        // Direct calls are left out, and so are records without an id. Filtering also makes a new
        // array, so the sort below doesn't reorder the client's answer.
        const shown = items.filter((item) => item.mode !== 'sync' && (item.execId || item.taskId));
        change({ items: shown.sort(byNewest) });
      } catch (failure) {
        if (isLatest()) change({ error: formatErrorMessage(failure) });
      } finally {
        if (isLatest()) change({ loading: false });
      }
    },

    /** Takes what the daemon reports of an execution. */
    applyUpdate(record: ExecutionTaskItem): void {
      merge(record);
      const { selectedExecutionId, detail } = state.get();
      const key = executionKey(record);
      // The list has been updated by now; the rest concerns the detail, and only if the report is
      // about the selected execution.
      if (!detail || key === '' || key !== selectedExecutionId) return;
      // Reports leave out what is large.
      const { input } = detail;
      // A result already loaded wins over the reported one, which is used just when the detail has
      // none: `{ preview: 'p' }` stays although the report says `{}`.
      const { result = record.result, progress = record.progress } = detail;
      change({ detail: { ...detail, ...record, input, result, progress } });
      // Since the merge above keeps the older result, a finished execution is read once more.
      // `loadDetail` doesn't come back through here, so this can't loop.
      if (record.status === 'completed' || record.status === 'failed') loadDetail(key);
    },

    async openWindowFromCurrent(): Promise<void> {
      const { view, preview, detail, spaceId } = state.get();
      if (view === 'preview' && preview) {
        await client.openPluginRendererWindow({ title: preview.title, target: toRendererTarget(preview) });
      }
      // A preview that was opened just above ends here too, since its view isn't `detail`.
      if (view !== 'detail' || !detail) return;
      const key = executionKey(detail);
      const stdout = detail.result?.value?.stdout ?? '';
      // Empty parts are filtered out before joining, and the leading line break of the later ones
      // leaves a blank line before them. Without output, error or tool id, `task-7` gives `# ` and
      // `task-7` on two lines.
      const content = [
        `# ${detail.toolId ?? ''}`,
        key,
        stdout.trim() && `\n${stdout}`,
        detail.error?.message && `\n${detail.error.message}`,
      ];
      await client.openPluginRendererWindow({
        rendererId: TEXT_RENDERER_ID,
        title: key,
        target: {
          ...(spaceId && { spaceId, projectId: spaceId }),
          uri: `exec://${key}`,
          title: key,
          content: content.filter(Boolean).join('\n'),
          mime: 'text/markdown',
        },
      });
    },

    async revealFromCurrentPreview(): Promise<boolean> {
      const { preview } = state.get();
      // False also stands for having no preview, in which case the file manager isn't asked.
      if (!preview) return false;
      const { projectId, path, sessionId, turnId, spaceId } = preview;
      return client.openFileInManager({ projectId, path, sessionId, turnId, spaceId });
    },
  };
}

export const executionTaskPanel = createExecutionTaskPanel({
  listTasks,
  getTask,
  openPluginRendererWindow,
  openFileInManager,
});
