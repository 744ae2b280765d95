/*
 * Assigns to bridge members the shape their answers must pass through, and does the same for
 * values the daemon pushes. The shapes come from the neighbouring files; here they are only
 * combined, with lists wrapped so that an unusable answer becomes an empty list. The types at the
 * top work out from the bridge table which members cannot go without a shape, and the satisfies
 * clause after the table enforces it. A new member of that kind therefore stops the compile until
 * it has an entry.
 */
import type { bridgeTable } from '../../../shared/api/bridge/bridge_table';
import type { AnswerOf, PushedValueOf, RequestEntry } from '../../../shared/api/bridge/table_entry';
import { agent, agentSession, memory } from './agent_shapes';
import {
  bundle,
  bundlePreview,
  extensionOutcome,
  installedExtension,
  skillDetail,
  skillList,
  spaceCapabilities,
} from './capability_shapes';
import {
  cloudBindCode,
  cloudDaemonHost,
  cloudProjectPin,
  cloudSpace,
  companionStatus,
} from './companion_shapes';
import {
  categorySettings,
  compactionResult,
  contextStats,
  modelCapabilities,
  modelCatalog,
  spaceSettings,
  storageGcResult,
} from './model_shapes';
import {
  driver,
  migrationResult,
  provider,
  providerSaveResult,
  providerTestResult,
  quota,
} from './provider_shapes';
import { anyRecord, flag, list, record, required, type Shape, text } from './record_shape';
import {
  assistantSession,
  browserSession,
  clearedContext,
  historyPage,
  project,
  projectEvent,
  projectEvents,
  queue,
  queueItem,
  session,
  task,
  taskList,
  toolRun,
} from './session_shapes';
import {
  connector,
  connectorEvent,
  fileAnswer,
  fileList,
  groupMessageAnswer,
  groupSession,
  knowledgeDoc,
  knowledgeDocAnswer,
  knowledgeList,
  schedule,
  scheduleRun,
  space,
  team,
  uploadAnswer,
} from './team_shapes';
import { eventSource, trigger, triggerChannel } from './trigger_shapes';
import { feedback, usageBreakdown, usageOverview, usageTimeseries } from './usage_shapes';

/**
 * The type of the real table, so the checks below follow it when a member is added, renamed or
 * given another answer type.
 */
type Table = typeof bridgeTable;

/**
 * Looks through a list to its items, since a list's own keys, such as length, say nothing about
 * what a reader uses. Agent[] gives Agent, and an answer that is no list gives itself.
 */
type ItemOf<Answer> = Answer extends readonly (infer Item)[] ? Item : Answer;
/**
 * Gives the keys that a type spells out, without its string index signature. For an index
 * signature the key is string itself, so "string extends Name" holds and the key is mapped to
 * never; for a literal key such as 'id' it does not hold and the key stays. A plain Record<string,
 * unknown> thus has no named members.
 */
type NamedMembers<Whole> = keyof { [Name in keyof Whole as string extends Name ? never : Name]: Name };

/** The members whose answers the host hands on as the daemon gave them, where a reader counts on something in them. */
type Relayed = {
  /**
   * A member stays in the union only if it passes each test in turn. Its entry must be a request
   * whose answer is an object type. HostAnswer must be unknown, which "unknown extends HostAnswer"
   * tests, because a narrower type fails it. And the answer, or its item, must have at least one
   * named member. Failing any test gives never, which disappears when the mapped type is indexed
   * by keyof Table. Loosening an answer to a bare record therefore also lifts the duty to give it
   * a shape.
   */
  [Name in keyof Table]: Table[Name] extends RequestEntry<
    infer _Arguments,
    infer _Payload,
    infer Answer extends object,
    infer HostAnswer
  >
    ? unknown extends HostAnswer
      ? [NamedMembers<ItemOf<Answer>>] extends [never]
        ? never
        : Name
      : never
    : never;
}[keyof Table];

/**
 * Ties each shape to the answer type of its own member, so a shape of another record does not fit
 * unless the types agree. The undefined leaves room for an answer that cannot be used. Lists avoid
 * it with required and a default of [], so listAgents gives [] for null. The field named in
 * list(agent, 'id') is the one an item cannot do without: of null, 'a', {} and { id: 'a' } only
 * the last remains.
 */
type ShapeOf<Name extends keyof Table> = Shape<AnswerOf<Table[Name]> | undefined>;

/** How the answers of the bridge's members are brought into shape before anything else sees them. */
export const answerShapes: { readonly [Name in keyof Table]?: ShapeOf<Name> } = {
  listAgents: required(list(agent, 'id'), []),
  getAgent: agent,
  saveAgent: agent,
  listAgentMemories: required(list(memory, 'id'), []),
  saveAgentMemory: memory,
  createAgentSession: agentSession,

  listSpaces: required(list(space, 'id'), []),
  ensureSpace: space,
  listTeams: required(list(team, 'id'), []),
  getTeam: team,
  createTeam: team,
  updateTeam: team,
  copyTeam: team,
  addTeamMember: team,
  removeTeamMember: team,
  setTeamLead: team,
  deleteTeam: record({ deleted: flag, teamId: text }),
  createTeamConversation: record<{ sessionId: string }>({ sessionId: required(text, '') }),
  sendTeamMessage: groupMessageAnswer,
  listTeamSchedules: required(list(schedule, 'id'), []),
  upsertTeamSchedule: schedule,
  listScheduleRuns: required(list(scheduleRun, 'id'), []),
  triggerTeamSchedule: scheduleRun,
  listTeamConnectors: required(list(connector, 'id'), []),
  upsertTeamConnector: connector,
  listConnectorEvents: required(list(connectorEvent, 'id'), []),
  listTeamAgentSessions: required(list(groupSession, 'sessionId'), []),
  listTeamWorkspaceFiles: fileList,
  createTeamWorkspaceFolder: fileAnswer,
  renameTeamWorkspaceEntry: fileAnswer,
  uploadTeamWorkspaceFiles: uploadAnswer,
  listTeamKnowledge: knowledgeList,
  getTeamKnowledgeDoc: knowledgeDocAnswer,
  createTeamKnowledgeDoc: knowledgeDoc,
  updateTeamKnowledgeDoc: knowledgeDoc,
  rollbackTeamKnowledgeDoc: knowledgeDoc,
  setTeamKnowledgeDocStatus: knowledgeDoc,

  getProviderDetails: required(list(provider, 'name'), []),
  listProviderDrivers: required(list(driver), []),
  upsertCustomProvider: providerSaveResult,
  deleteCustomProvider: providerSaveResult,
  testProviderConnection: providerTestResult,
  getProviderQuota: quota,
  migrateLegacySettings: migrationResult,
  getCategoryModelCatalog: modelCatalog,
  getModelCapabilities: modelCapabilities,
  getActiveModelCapabilities: modelCapabilities,
  previewContextStats: contextStats,
  getCategorySettings: categorySettings,
  saveCategorySettings: categorySettings,
  getSpaceSettings: spaceSettings,
  saveSpaceSettings: spaceSettings,

  getSpaceCapabilities: spaceCapabilities,
  listSkills: skillList,
  getSkillDetail: skillDetail,
  listToolModules: record({ modules: list(anyRecord) }),
  listInstalledExtensions: required(list(installedExtension, 'id'), []),
  listExtensionBundles: required(list(bundle, 'bundleId'), []),
  previewExtensionBundle: bundlePreview,
  installExtensionBundle: extensionOutcome,
  removeExtensionBundle: extensionOutcome,

  getUsageOverview: usageOverview,
  getUsageTimeseries: usageTimeseries,
  getUsageBreakdown: usageBreakdown,

  listSessions: required(list(session), []),
  listAssistantSessions: required(list(assistantSession, 'sessionId'), []),
  createAssistantSession: assistantSession,
  getSessionHistory: historyPage,
  clearSessionContext: clearedContext,
  compactSession: compactionResult,
  runSessionStorageGc: storageGcResult,
  queueState: queue,
  queueCancel: queueItem,
  queueEdit: queueItem,
  queueSetConsumptionMode: queue,
  queueReorder: queue,
  queueResume: queue,
  assistantQueueState: queue,
  assistantQueueCancel: queueItem,
  assistantQueueEdit: queueItem,
  assistantQueueSetConsumptionMode: queue,
  assistantQueueReorder: queue,
  assistantQueueResume: queue,

  listProjects: required(list(project, 'id'), []),
  registerProject: project,
  renameProject: project,
  associateDirectory: project,
  disassociateDirectory: project,
  setPrimaryDirectory: project,
  listProjectEvents: projectEvents,
  listTasks: taskList,
  getTask: task,
  runTool: toolRun,
  listFeedback: required(list(feedback), []),
  getBrowserSessionStatus: browserSession,
  listBrowserTargets: required(list(browserSession), []),
  getMobileCompanionStatus: companionStatus,
  listCloudSpaces: required(list(cloudSpace, 'spaceId'), []),
  createCloudSpace: cloudSpace,
  createCloudBindCode: cloudBindCode,
  listCloudDaemonHosts: required(list(cloudDaemonHost, 'daemonId'), []),
  pinCloudProject: cloudProjectPin,

  listTriggers: required(list(trigger, 'id'), []),
  createTrigger: trigger,
  updateTrigger: trigger,
  toggleTrigger: trigger,
  fireTrigger: trigger,
  listEventSources: required(list(eventSource, 'id'), []),
  getEventSource: eventSource,
  createEventSource: eventSource,
  updateEventSource: eventSource,
  toggleEventSource: eventSource,
  listTriggerChannels: required(list(triggerChannel, 'id'), []),
  getTriggerChannel: triggerChannel,
  createTriggerChannel: triggerChannel,
  updateTriggerChannel: triggerChannel,
  toggleTriggerChannel: triggerChannel,
} satisfies Record<Relayed, unknown> & Partial<Record<keyof Table, unknown>>;

/** The same for what the daemon says by itself. */
export const pushShapes: { readonly [Name in keyof Table]?: Shape<PushedValueOf<Table[Name]> | undefined> } =
  {
    onQueueUpdated: queue,
    onTaskEvent: task,
    onProjectEventChanged: projectEvent,
  };
