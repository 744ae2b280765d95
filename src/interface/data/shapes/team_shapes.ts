/*
 * Shapes the daemon's answers about teams: their members and goals, schedules, connectors, group
 * sessions, files and knowledge. Nested lists are mostly keyed by an id, so that entries with an
 * empty one don't reach the reader. Answers about files and knowledge give their lists an empty
 * fallback, whereas the lists of a team may be undefined. Nothing here compares one member with
 * another, so counts and lists can differ.
 */
import type {
  TeamFileAnswer,
  TeamFileList,
  TeamUploadAnswer,
  TeamWorkspaceEntry,
} from '../../../shared/api/team_file_records';
import type {
  KnowledgeDistillRun,
  KnowledgeDocAnswer,
  KnowledgeList,
  TeamKnowledgeDoc,
  TeamKnowledgeVersion,
} from '../../../shared/api/team_knowledge_records';
import type {
  ConnectorEvent,
  PlanItem,
  ScheduleRun,
  SpaceRecord,
  Team,
  TeamAgentSession,
  TeamAnswer,
  TeamConnector,
  TeamGoal,
  TeamMember,
  TeamMessageAnswer,
  TeamSchedule,
} from '../../../shared/api/team_records';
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
const texts = list(text);

const member = record<TeamMember>({
  id: name,
  title,
  ...each(text, 'agentId', 'description'),
  isLead: flag,
});
/**
 * The assignee and the condition may be null. The two lists of blockers hold ids as strings and
 * aren't checked against the tasks of the goal.
 */
const planItem = record<PlanItem>({
  id: name,
  ...each(text, 'content', 'status'),
  ...each(nullable(text), 'assignedTo', 'completionCondition'),
  ...each(texts, 'blockedBy', 'unmetBlockedBy'),
});
/**
 * Tasks with an empty id are dropped, so another task's blockedBy can name one that isn't in the
 * list.
 */
const goal = record<TeamGoal>({
  goalId: name,
  title,
  projectId: text,
  completionCondition: nullable(text),
  tasks: list(planItem, 'id'),
});

/**
 * The counts are taken as sent and not worked out from the lists. With memberCount 3 and one
 * member dropped for an empty id, members holds 2. Latest answers are keyed by session, but the
 * key doesn't remove duplicates: two answers with one sessionId both stay.
 */
export const team = record<Team>({
  id: name,
  title,
  ...each(text, 'spaceId', 'description', 'assetFolder'),
  enabled: flag,
  members: list(member, 'id'),
  goals: list(goal, 'goalId'),
  ...each(
    number,
    'activeTaskCount',
    'pendingTaskCount',
    'blockedTaskCount',
    'busyMemberCount',
    'memberCount',
  ),
  latestAnswers: list(
    record<TeamAnswer>({ ownerId: name, sessionId: name, answeredAtUnixMs: required(number, 0) }),
    'sessionId',
  ),
});

export const space = record<SpaceRecord>({ id: name, name });

/**
 * Null is kept for the last and next run, so a reader can tell it from a time. A string such as
 * '1000' is no number and is left out.
 */
export const schedule = record<TeamSchedule>({
  id: name,
  ...each(text, 'teamId', 'name', 'scheduleExpr', 'timezone', 'promptTemplate'),
  enabled: flag,
  ...each(nullable(number), 'lastRunAtMs', 'nextRunAtMs'),
  lastRunStatus: nullable(text),
});

export const scheduleRun = record<ScheduleRun>({
  id: name,
  ...each(text, 'status', 'triggerSource', 'summary', 'errorMessage', 'traceSessionId', 'traceAgentId'),
  ...each(number, 'startedAtMs', 'durationMs'),
});

/**
 * Unknown capabilities fall out of the list: ['tools', 'other'] becomes ['tools']. The scopeConfig
 * is only checked to be a record, so its reader has to check what is inside.
 */
export const connector = record<TeamConnector>({
  id: name,
  ...each(text, 'teamId', 'name', 'pluginId'),
  scopeConfig: anyRecord,
  ...each(flag, 'enabled', 'ingressEnabled'),
  capabilities: list(oneOf('tools', 'ingress', 'reply')),
  ...each(nullable(text), 'identityId', 'webhookUrl'),
  mountedTools: list(record({ id: name, name: text, description: text }), 'id'),
});

export const connectorEvent = record<ConnectorEvent>({
  id: name,
  createdAtMs: number,
  ...each(
    text,
    'direction',
    'eventType',
    'summary',
    'actorName',
    'actorId',
    'actorKind',
    'traceSessionId',
    'traceAgentId',
  ),
  externalMeta: anyRecord,
});

/**
 * The title is plain text here and isn't cut to a length, unlike those of teams, members and
 * goals.
 */
export const groupSession = record<TeamAgentSession>({
  sessionId: name,
  ...each(text, 'teamId', 'agentId', 'memberId', 'role', 'title', 'status'),
  ...each(number, 'createdAtUnixMs', 'updatedAtUnixMs'),
  ...each(nullable(text), 'parentSessionId', 'originSourceType', 'originSourceId'),
  hasMessages: flag,
  fileScope: texts,
});

export const groupMessageAnswer = record<TeamMessageAnswer>({
  ...each(text, 'sessionId', 'steerId', 'turnId', 'status'),
  // The outcome comes either as a bare word or as a record. Text is tried first, so 'done' stays
  // 'done', and { status: 'queued', steerId: 7 } gets the steerId '7'. Anything else, null
  // included, is left out.
  outcome: (claimed) => text(claimed) ?? record({ status: text, steerId: text })(claimed),
});

const fileEntry = record<TeamWorkspaceEntry>({
  path: name,
  ...each(text, 'parentPath', 'name', 'mimeType'),
  kind: oneOf('dir', 'file'),
  ...each(number, 'sizeBytes', 'modifiedAtUnixMs'),
});
/**
 * Used for listings and uploads alike, so both have an array to walk through. It is the same empty
 * array each time, so don't add to it. Entries with an empty path are dropped.
 */
const fileEntries = required(list(fileEntry, 'path'), []);
export const fileList = record<TeamFileList>({
  teamId: name,
  rootPath: name,
  truncated: required(flag, false),
  entries: fileEntries,
});
/**
 * The entry may be undefined, as no fallback could stand for a file.
 */
export const fileAnswer = record<TeamFileAnswer>({ entry: fileEntry });
/**
 * An answer that doesn't mention ok counts as a success; only an explicit false says otherwise.
 */
export const uploadAnswer = record<TeamUploadAnswer>({ ok: required(flag, true), entries: fileEntries });

/**
 * Shared by a document and its versions, so that the content of both is read in the same way.
 */
const knowledgeContent = each(text, 'kind', 'loadMode', 'title', 'triggerSummary', 'contentMd');
export const knowledgeDoc = record<TeamKnowledgeDoc>({
  docId: name,
  ...knowledgeContent,
  roleScope: nullable(text),
  ...each(texts, 'tags', 'sourceGoalIds'),
  ...each(text, 'status', 'lastOrigin'),
  ...each(number, 'currentVersion', 'updatedAtMs', 'hitCount'),
});
/**
 * The version is also the key of its list in the answer below. One that is missing, or sent as
 * '3', becomes 0, and the list then drops it because 0 is falsy.
 */
const knowledgeVersion = record<TeamKnowledgeVersion>({
  version: required(number, 0),
  ...knowledgeContent,
  ...each(number, 'createdAtMs', 'rolledBackFromVersion'),
  ...each(text, 'origin', 'changeSummary', 'sourceGoalId'),
});
const distillRun = record<KnowledgeDistillRun>({
  runId: name,
  ...each(text, 'status', 'reason', 'goalId', 'docId'),
});
export const knowledgeList = record<KnowledgeList>({
  docs: required(list(knowledgeDoc, 'docId'), []),
  distillRuns: required(list(distillRun, 'runId'), []),
});
export const knowledgeDocAnswer = record<KnowledgeDocAnswer>({
  doc: required(knowledgeDoc, { docId: '' }),
  versions: required(list(knowledgeVersion, 'version'), []),
});
