import { browserRelayBridge } from '../../../shared/api/bridge/browser_relay.bridge';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type { ListenerEntry } from '../../../shared/api/bridge/table_entry';
import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';

export interface QueuedPush {
  entry: ListenerEntry<unknown>;
  payload: unknown;
  /** A later push about the same subject makes this one out of date. */
  subject: string | undefined;
}

const TERMINAL_EVENT_TYPES: ReadonlySet<unknown> = new Set([
  'turn_completed',
  'chat_stream_done',
  'turn_failed',
  'RUN_FINISHED',
  'RUN_ERROR',
]);
const MERGEABLE_DELTA_TYPES: ReadonlySet<unknown> = new Set([
  'TEXT_MESSAGE_CONTENT',
  'THINKING_TEXT_MESSAGE_CONTENT',
  'text_delta',
  'thinking_delta',
]);

const chatChannel = pushesBridge.onChatStreamEvent.channel;

const isFilledText = (value: unknown) => typeof value === 'string' && value !== '';

type SubjectReader = (payload: JsonRecord) => unknown[] | undefined;

const subjectReaders: ReadonlyMap<string, SubjectReader> = new Map<string, SubjectReader>([
  [pushesBridge.onBrowserSessionChanged.channel, () => []],
  [browserRelayBridge.onStatusChanged.channel, () => []],
  [
    pushesBridge.onQueueUpdated.channel,
    ({ sessionId, projectId }) => (isFilledText(sessionId) ? [sessionId, projectId] : undefined),
  ],
  [pushesBridge.onTaskEvent.channel, ({ taskId }) => (isFilledText(taskId) ? [taskId] : undefined)],
  [
    pushesBridge.onProjectEventChanged.channel,
    ({ projectId, entityType, entityId, operation, status }) =>
      isFilledText(entityId) ? [projectId, entityType, entityId, operation, status] : undefined,
  ],
  [
    chatChannel,
    ({ type, sessionId, event }) =>
      type === 'event' && recordOf(event).eventType === 'browser.frame' ? [sessionId] : undefined,
  ],
]);

export function createPush<Value>(entry: ListenerEntry<Value>, payload: Value): QueuedPush {
  const subject = subjectReaders.get(entry.channel)?.(recordOf(payload));
  return { entry, payload, subject: subject && JSON.stringify([entry.channel, ...subject]) };
}

/** The end of a stream or turn must not wait for the rest of its batch. */
export function isImmediateFlush({ entry, payload }: QueuedPush): boolean {
  if (entry.channel !== chatChannel || !isRecord(payload)) return false;
  if (payload.type !== 'event') return true;
  const { aguiType, eventType } = recordOf(payload.event);
  return TERMINAL_EVENT_TYPES.has(aguiType) || TERMINAL_EVENT_TYPES.has(eventType);
}

/** Folds a push into the queue where it continues or replaces an earlier one, which keeps its place. */
export function tryCoalesce(queue: QueuedPush[], push: QueuedPush): boolean {
  const newest = queue.at(-1);
  const joined = newest && joinChunks(newest, push);
  if (joined) {
    newest.payload = joined;
    return true;
  }
  if (push.subject === undefined) return false;
  const index = queue.findLastIndex(({ subject }) => subject === push.subject);
  if (index < 0) return false;
  queue[index] = push;
  return true;
}

function joinChunks(earlier: QueuedPush, later: QueuedPush): JsonRecord | undefined {
  if (earlier.entry.channel !== chatChannel || later.entry.channel !== chatChannel) return undefined;
  const first = recordOf(earlier.payload);
  const second = recordOf(later.payload);
  const firstEvent = recordOf(first.event);
  const secondEvent = recordOf(second.event);
  const isContinued =
    first.type === 'event' &&
    second.type === 'event' &&
    first.requestId === second.requestId &&
    first.sessionId === second.sessionId &&
    MERGEABLE_DELTA_TYPES.has(kindOf(firstEvent)) &&
    kindOf(firstEvent) === kindOf(secondEvent) &&
    isFilledText(firstEvent.messageId) &&
    firstEvent.messageId === secondEvent.messageId &&
    typeof firstEvent.delta === 'string' &&
    typeof secondEvent.delta === 'string';
  if (!isContinued) return undefined;

  const event: JsonRecord = {
    ...firstEvent,
    ...secondEvent,
    // Without it the reader takes the joined chunks before the last for lost.
    firstSeq: firstEvent.firstSeq ?? firstEvent.seq ?? firstEvent.ordinal,
  };
  for (const name of ['delta', 'textDelta', 'thinkingDelta']) {
    const start = firstEvent[name];
    const end = secondEvent[name];
    if (typeof start === 'string' && typeof end === 'string') event[name] = start + end;
  }
  return { ...first, event };
}

function kindOf({ aguiType, eventType }: JsonRecord): unknown {
  return isFilledText(aguiType) ? aguiType : eventType;
}
