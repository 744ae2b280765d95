/*
 * Keeps one session's queue in an atom for the screen and turns the user's changes into requests
 * to the daemon. A new queue comes from a read, a pushed update, a page event or the answer to a
 * change, and always passes through `apply`, which outdates a running read and decides whether the
 * open edit survives. Changes go through `run`, which lets one through at a time and keeps the
 * error of a failed one. Updates and events are heard only between `start` and the call of the
 * function it returns.
 */
import { atom } from 'nanostores';
import {
  ASSISTANT_PROJECT_ID,
  type QueueConsumptionMode,
  type QueueItem,
  type QueueResumeInput,
  type QueueState,
  type QueueStateInput,
} from '../../../shared/api/sessions/types';
import {
  assistantQueueCancel,
  assistantQueueEdit,
  assistantQueueReorder,
  assistantQueueResume,
  assistantQueueSetConsumptionMode,
  assistantQueueState,
  onQueueUpdated,
  queueCancel,
  queueEdit,
  queueReorder,
  queueResume,
  queueSetConsumptionMode,
  queueState,
} from '../../data/queue_operations';
import { formatErrorMessage } from '../../design/notify';
import { changerOf } from '../../stores/change_state';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { createRuns } from '../../stores/latest_run';
import { pageEvents } from '../../stores/page_events';
import { createReadRepeats } from '../../stores/read_repeats';
import { listWaitingItems, swapNeighbours } from './queue_view';

/** A screen fires it after it has queued a message, with the state when it has one. */
export const QUEUE_REFRESH_EVENT = 'tessarin:queue-refresh';

/**
 * A detail without a session id addresses each tray that listens. With a state in it the tray
 * needs no read of its own.
 */
interface QueueRefreshDetail {
  sessionId?: string;
  projectId?: string;
  state?: QueueState;
}

export type QueueScope = 'team' | 'assistant';

export type QueueResumeContext = Pick<
  QueueResumeInput,
  'spaceId' | 'modelId' | 'providerName' | 'workspaceRoot' | 'sharedAssetRoot' | 'teamId'
>;

/**
 * `queue` is null until the first state has arrived, and an empty `error` means that there is
 * none.
 */
interface QueueTrayState {
  queue: QueueState | null;
  /** The message that is being rewritten, and its new text. */
  edit: { queueItemId: string; before: string; text: string } | null;
  isBusy: boolean;
  error: string;
}

/**
 * Both tables have the same keys, so the tray picks one at its creation and needs no further
 * distinction between team and assistant.
 */
const teamQueue = {
  read: queueState,
  edit: queueEdit,
  cancel: queueCancel,
  reorder: queueReorder,
  setMode: queueSetConsumptionMode,
  resume: queueResume,
};
const assistantQueue: typeof teamQueue = {
  read: assistantQueueState,
  edit: assistantQueueEdit,
  cancel: assistantQueueCancel,
  reorder: assistantQueueReorder,
  setMode: assistantQueueSetConsumptionMode,
  resume: assistantQueueResume,
};

interface QueueOwner {
  /** Gets the new text of a message that is sent before the text is saved. */
  onEditOvertaken?(text: string): void;
  sessionId: string;
  projectId: string;
  scope?: QueueScope;
}

/** The queue of one session as the user sees and changes it; the daemon keeps it. */
export function createQueueTray({ sessionId, projectId: givenProject, scope, onEditOvertaken }: QueueOwner) {
  // A given scope wins; without one the project id decides. An assistant queue then always uses
  // the assistant's project id, whatever project was given.
  const isAssistant =
    (scope ?? (givenProject === ASSISTANT_PROJECT_ID ? 'assistant' : 'team')) === 'assistant';
  const projectId = isAssistant ? ASSISTANT_PROJECT_ID : givenProject;
  const operations = isAssistant ? assistantQueue : teamQueue;
  // The host refuses a request without a project in its own words.
  const owner: QueueStateInput = { sessionId, projectId };
  const state = atom<QueueTrayState>({ queue: null, edit: null, isBusy: false, error: '' });
  /** Started anew by everything that makes the answer of a running load old. */
  const startRun = createRuns();
  const change = changerOf(state);
  const repeats = createReadRepeats(state, load);

  function apply(queue: QueueState, members: Partial<QueueTrayState> = {}): void {
    // A read that is still under way began before this queue was known, so its answer must not
    // replace it.
    startRun();
    repeats.end();
    const { edit } = state.get();
    // An edit lives only as long as its message is still pending. If the message is delivering,
    // canceled or no longer listed, the edit ends.
    const isStillPending = queue.items?.some(
      ({ queueItemId, status }) => queueItemId === edit?.queueItemId && status === 'pending',
    );
    change({ queue, edit: isStillPending ? edit : null, ...members });
    // Called after the state has changed, so the receiver already finds the edit closed. Text that
    // equals the original is dropped, as nothing of the user's would be lost.
    if (edit && !isStillPending && edit.text !== edit.before) onEditOvertaken?.(edit.text);
  }

  // Puts a single answered item into the known queue: it replaces the one with the same id or else
  // goes to the end. The place in the array doesn't matter, since the waiting list is sorted by
  // position. Before the first load there is no queue to put it into.
  function applyItem(item: QueueItem): void {
    const { queue } = state.get();
    if (!queue || !item.queueItemId) return;
    const items = queue.items ?? [];
    const isKnown = items.some(({ queueItemId }) => queueItemId === item.queueItemId);
    apply({
      ...queue,
      items: isKnown
        ? items.map((other) => (other.queueItemId === item.queueItemId ? item : other))
        : [...items, item],
    });
  }

  async function load(): Promise<void> {
    // Taken before the request, so that anything that starts a later run while it is under way
    // makes `isLatest` false.
    const isLatest = startRun();
    // Without an answer the last state stays.
    const queue = await operations.read(owner).catch(() => null);
    // Comes before the failure is noted too, so an outdated read that fails has no effect either.
    if (!isLatest()) return;
    if (queue) apply(queue);
    else repeats.noteFailure();
  }

  /** One change at a time; what it answers is the new state, or else the queue is read again. */
  async function run(request: () => Promise<QueueState | null>): Promise<void> {
    // A second change is dropped, not kept for later.
    if (state.get().isBusy) return;
    change({ isBusy: true, error: '' });
    try {
      const queue = await request();
      // Null means that the request answered with less than a whole queue, as edit and cancel do
      // with their single item.
      if (queue) apply(queue);
      else await load();
    } catch (error) {
      // The queue stays as it was, and no read follows a failed change.
      change({ error: formatErrorMessage(error) });
    } finally {
      change({ isBusy: false });
    }
  }

  // Takes updates of this session only. Projects are compared just when both sides name one, so an
  // update without a project is accepted.
  function receive(queue: QueueState): void {
    if (queue.sessionId !== sessionId) return;
    if (queue.projectId && projectId && queue.projectId !== projectId) return;
    apply(queue, { error: '' });
  }

  function refresh(event: Event): void {
    if (!(event instanceof CustomEvent) || !event.detail) return;
    const detail: QueueRefreshDetail = event.detail;
    if (detail.sessionId && detail.sessionId !== sessionId) return;
    if (detail.state) apply(detail.state, { error: '' });
    else load();
  }

  return {
    state,

    start(): () => void {
      // The listeners are set up before the first read, so a change that happens during the read
      // isn't missed.
      const stopUpdates = onQueueUpdated(receive);
      // A daemon that died puts into the queue what its turn had not come to.
      const stopReconnects = onDaemonReconnected(load);
      pageEvents.addEventListener(QUEUE_REFRESH_EVENT, refresh);
      load();
      return () => {
        // Outdates a read that is under way, so its answer no longer reaches the state after the
        // stop.
        startRun();
        stopUpdates();
        stopReconnects();
        pageEvents.removeEventListener(QUEUE_REFRESH_EVENT, refresh);
      };
    },

    // `before` and `text` start out equal; their difference later tells whether the user has
    // written anything.
    startEdit: ({ queueItemId = '', content = '' }: QueueItem) =>
      change({ edit: { queueItemId, before: content, text: content }, error: '' }),
    changeEdit(text: string): void {
      const { edit } = state.get();
      if (edit) change({ edit: { ...edit, text } });
    },
    cancelEdit: () => change({ edit: null }),

    async saveEdit(): Promise<void> {
      const { edit } = state.get();
      // Blank text is not saved and leaves the edit open.
      const content = edit?.text.trim();
      if (!edit || !content) return;
      await run(async () => {
        applyItem(await operations.edit({ ...owner, queueItemId: edit.queueItemId, content }));
        // Reached only when the request has succeeded; after a failure the edit stays open with
        // its text. It precedes the read that null asks for, so that read finds no edit to hand
        // on.
        change({ edit: null });
        return null;
      });
    },

    remove: ({ queueItemId = '' }: QueueItem) =>
      run(async () => {
        // The answered item replaces the old one at once. If its status is now canceled, it leaves
        // the waiting list even when the read that follows fails.
        applyItem(await operations.cancel({ ...owner, queueItemId }));
        return null;
      }),

    async move(index: number, step: 1 | -1): Promise<void> {
      // The index counts in the sorted waiting list, not in `queue.items`. At either end there is
      // no neighbour, and nothing is sent.
      const orderedIds = swapNeighbours(listWaitingItems(state.get().queue), index, step);
      if (orderedIds) await run(() => operations.reorder({ ...owner, orderedIds }));
    },

    async setMode(mode: QueueConsumptionMode): Promise<void> {
      // A queue that names no mode counts as `one_by_one`, so choosing that mode then sends no
      // request.
      const current = state.get().queue?.consumptionMode ?? 'one_by_one';
      if (mode !== current) await run(() => operations.setMode({ ...owner, mode }));
    },

    resume(context: QueueResumeContext = {}): Promise<void> {
      // Leaves out fields that are undefined or empty, so that the request carries only those with
      // a value.
      const given = Object.fromEntries(Object.entries(context).filter(([, value]) => value));
      return run(() => operations.resume({ ...owner, ...given }));
    },
  };
}

export type QueueTray = ReturnType<typeof createQueueTray>;
