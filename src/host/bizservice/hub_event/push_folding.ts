/*
 * Turns pushes into queue entries and merges a new one into a waiting queue where it can.
 * createPush gives a push its subject, computed from channel and payload; tryCoalesce first tries
 * to join a chat push to the newest entry, then to overwrite a queued push with the same subject.
 * When neither works it answers false without adding the push, so appending is left to the caller.
 */
import { browserRelayBridge } from '../../../shared/api/bridge/browser_relay.bridge';
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type { ListenerEntry } from '../../../shared/api/bridge/table_entry';
import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { type ChatStreamEnvelope, tellsTurnEnd } from '../../../shared/api/sessions/types';
import { joinChunks } from '../../domainservice/stream/joined_chunks';

export interface QueuedPush {
  entry: ListenerEntry<unknown>;
  payload: unknown;
  /** A later push about the same subject makes this one out of date. */
  subject: string | undefined;
}

const chatChannel = pushesBridge.onChatStreamEvent.channel;

const isFilledText = (value: unknown) => typeof value === 'string' && value !== '';

type SubjectReader = (payload: JsonRecord) => unknown[] | undefined;

/**
 * An empty list still makes a subject, so there the channel alone decides; undefined means that
 * the push replaces nothing. For project events operation and status belong to the subject, so two
 * different statuses of one entity stay two pushes.
 */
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
  // The channel leads the list, so equal ids on two channels can't collide. A task 't1' on channel
  // 'c' gets the subject '["c","t1"]'.
  return { entry, payload, subject: subject && JSON.stringify([entry.channel, ...subject]) };
}

type ChatPush = QueuedPush & { payload: ChatStreamEnvelope };

const isChatPush = (push: QueuedPush): push is ChatPush => push.entry.channel === chatChannel;

/** The end of a stream or turn must not wait for the rest of its batch. */
export const isImmediateFlush = (push: QueuedPush): boolean => isChatPush(push) && tellsTurnEnd(push.payload);

/** Folds a push into the queue where it continues or replaces an earlier one, which keeps its place. */
export function tryCoalesce(queue: QueuedPush[], push: QueuedPush): boolean {
  const newest = queue.at(-1);
  // Only the newest entry may be joined: text added to an older one would overtake the pushes
  // queued in between.
  const joined = newest && isChatPush(newest) && isChatPush(push) && joinChunks(newest.payload, push.payload);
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
