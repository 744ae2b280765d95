/*
 * Shapes the daemon's answers about sessions, their history and queues, projects and their events,
 * tasks and the browser. Bigger answers are put together from the shapes of their items: a queue
 * from queue items, an event list from events that may carry a project. Bodies whose form isn't
 * known here, such as history messages and event payloads, are only checked to be records.
 */
import type { BrowserSessionStatus } from '../../../shared/api/browser_records';
import type {
  LinkedDirectory,
  Project,
  ProjectEvent,
  RecentProjectEvents,
} from '../../../shared/api/project_records';
import type {
  AssistantSessionSummary,
  ClearedSessionContext,
  QueueItem,
  QueueState,
  SessionHistoryPage,
  SessionRecord,
} from '../../../shared/api/sessions/types';
import type { ExecutionTaskItem, TaskList, ToolRunResult } from '../../../shared/api/task_records';
import {
  anyRecord,
  each,
  flag,
  list,
  nullable,
  number,
  oneOf,
  record,
  required,
  text,
  title,
} from './record_shape';

const name = required(text, '');

/**
 * A null title stays null, while a string is cut to the longest name allowed. Nothing has a
 * fallback, so even sessionId may be undefined.
 */
export const session = record<SessionRecord>({
  ...each(text, 'sessionId', 'projectId'),
  title: nullable(title),
  updatedAtUnixMs: number,
  archived: flag,
});
/**
 * Unlike the session above, a missing title becomes null and a missing time 0, so neither is ever
 * undefined.
 */
export const assistantSession = record<AssistantSessionSummary>({
  sessionId: name,
  title: required(title, null),
  updatedAtUnixMs: required(number, 0),
});
/**
 * Messages that are no records are dropped, so the page can hold fewer than were sent. A cursor of
 * 40 becomes '40', and null stays null.
 */
export const historyPage = record<SessionHistoryPage>({
  messages: list(anyRecord),
  hasMore: flag,
  nextCursor: nullable(text),
  revision: number,
});
export const clearedContext = record<ClearedSessionContext>({
  success: flag,
  sessionId: text,
  revision: number,
});

/**
 * The attachments may be null, which isn't turned into an empty list. Inside a list, ids that are
 * numbers become strings and other values fall out.
 */
export const queueItem = record<QueueItem>({
  ...each(text, 'queueItemId', 'status', 'content', 'mode'),
  ...each(number, 'position', 'createdAtUnixMs'),
  attachmentIds: nullable(list(text)),
  ...each(nullable(text), 'holdReason', 'sourceSteerId'),
  degradedFromSteer: flag,
});
/**
 * Items have no key, so one without a queueItemId is kept. An unknown consumptionMode is left out,
 * and readers have to choose what holds then.
 */
export const queue = record<QueueState>({
  ...each(text, 'sessionId', 'projectId'),
  items: list(queueItem),
  consumptionMode: oneOf('one_by_one', 'continuous', 'merge'),
  frozen: flag,
  frozenReason: nullable(text),
});

export const project = record<Project>({
  id: name,
  name: title,
  rootPath: text,
  linkedDirectories: list(
    record<LinkedDirectory>({
      id: name,
      ...each(text, 'name', 'path'),
      ...each(flag, 'readOnly', 'isPrimary'),
    }),
    'id',
  ),
  ...each(number, 'createdAtUnixMs', 'updatedAtUnixMs'),
});
/**
 * A project that is no record is left out and the event is kept.
 */
export const projectEvent = record<ProjectEvent>({
  ...each(text, 'event', 'action', 'topic', 'teamId', 'projectId'),
  project,
  payload: anyRecord,
});
/**
 * The empty list stands in only when events is no array. In an array just the entries that are no
 * records go: [{}, 3] becomes [{}].
 */
export const projectEvents = record<RecentProjectEvents>({
  projectId: required(text, null),
  bufferCapacity: required(number, 0),
  events: required(list(projectEvent), []),
});

/**
 * The value in a result is kept only if it is a record, so a bare string there is left out, while
 * preview and artifacts are judged on their own. Times that are missing stay undefined, which
 * leaves open whether the task has started or finished.
 */
export const task = record<ExecutionTaskItem>({
  ...each(text, 'execId', 'taskId', 'spaceId', 'toolId', 'mode', 'status'),
  ...each(number, 'createdAtUnixMs', 'updatedAtUnixMs', 'startedAtUnixMs', 'finishedAtUnixMs'),
  input: anyRecord,
  result: record({
    value: record(each(text, 'stdout', 'stderr')),
    preview: text,
    artifacts: list(record(each(text, 'uri', 'name', 'mimeType'))),
  }),
  validation: record(each(text, 'status', 'message')),
  error: record({ message: text }),
});
export const taskList = record<TaskList>({ items: list(task) });
export const toolRun = record<ToolRunResult>({ success: flag, errorMessage: text });

/**
 * Entries of the timeline pass as they are, even null, so whoever reads them has to check them.
 * Null is also kept for the page members and for loading.
 */
export const browserSession = record<BrowserSessionStatus>({
  ...each(flag, 'running', 'passkeySupported'),
  ...each(nullable(text), 'url', 'title', 'tabId', 'proxyLabel', 'sessionId'),
  ...each(text, 'profilePath', 'driver', 'connectionId', 'browserName'),
  loading: nullable(flag),
  timeline: nullable(list((entry) => entry)),
  updatedAtUnixMs: number,
});
