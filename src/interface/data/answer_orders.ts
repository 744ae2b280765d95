/*
 * Describes the shape in which the bridge's answers reach the interface. Orders for single fields
 * are put together into records, lists and dictionaries, and the table at the end gives each
 * member it names the order of its whole answer. `required` pairs an order with a value to fall
 * back on, and a field name given to `list` is the one that identifies its entries. All of these
 * are constants built while the module loads, so an order must stand above those that use it. Many
 * are shared, and a change to one reaches every answer that contains it.
 */
import type { Agent, AgentMemory, AgentReference } from '../../shared/api/agent_records';
import type { bridgeTable } from '../../shared/api/bridge/bridge_table';
import type { AnswerOf } from '../../shared/api/bridge/table_entry';
import type {
  CapabilitySkill,
  CapabilitySnapshot,
  CapabilityTool,
  CapabilityWorkflow,
  ConnectedData,
  EventSubscription,
  McpServer,
  RendererSpec,
  SpaceCapabilitiesAnswer,
} from '../../shared/api/capability_records';
import type {
  CategorySettings,
  CategorySettingsAnswer,
  ModelFallback,
  ModelGroup,
} from '../../shared/api/category_settings';
import type {
  ExtensionBundle,
  InstalledExtension,
  SkillDetail,
  SkillList,
} from '../../shared/api/extension_records';
import type { CatalogModel, CategoryModelCatalog, ModelIdentity } from '../../shared/api/model_records';
import type { LinkedDirectory, Project } from '../../shared/api/project_records';
import type {
  ProviderDriverSpec,
  ProviderModelObject,
  ProviderRecord,
} from '../../shared/api/provider_records';
import type {
  AssistantSessionSummary,
  QueueItem,
  QueueState,
  SessionRecord,
} from '../../shared/api/sessions/types';
import type { Expert, SpaceSettings, ToolPolicy } from '../../shared/api/space_settings';
import type { ExecutionTask, TaskList, ToolFeedback } from '../../shared/api/task_records';
import type {
  ConnectorEvent,
  ScheduleRun,
  Team,
  TeamAgentSession,
  TeamConnector,
  TeamGoal,
  TeamMember,
  TeamPlanItem,
  TeamSchedule,
} from '../../shared/api/team_records';
import type { ScheduledTrigger, TriggerChannel, TriggerEventSource } from '../../shared/api/trigger_records';
import type {
  CompactionStats,
  CompactionUsage,
  ContextComposition,
  ContextItem,
  ModelUsageRow,
  RecentModelCall,
  RecentSkillCall,
  RecentToolCall,
  SkillUsageRow,
  ToolUsageRow,
  UsageBreakdown,
  UsagePoint,
  UsageTimeseries,
} from '../../shared/api/usage_records';
import { dictionary, flag, list, nullable, number, type Order, record, required, text } from './record_order';

/**
 * For fields that must hold a text, mostly identifiers, but also contents such as that of a
 * memory. Plain `text` comes without a fallback.
 */
const name = required(text, '');
const texts = list(text);
/**
 * Names no members, so it says nothing about what is inside. It serves free-form values such as a
 * connector's `scopeConfig` or the input of a task.
 */
const anyRecord = record<Record<string, unknown>>({});

/**
 * Shared by the three lists of references in an agent: skills, tools and role models.
 */
const reference = record<AgentReference>({
  id: name,
  kind: text,
  name: text,
  source: text,
  description: text,
  nameZh: text,
  nameEn: text,
});
/**
 * Skills, tools and role models appear twice, as plain texts and as references with an id; the two
 * are described separately, and nothing here matches them up. Peer tags have no id and are
 * identified by `tag`.
 */
const agent = record<Agent>({
  id: name,
  name: text,
  avatar: text,
  signature: text,
  desiredWork: text,
  systemPrompt: text,
  model: text,
  likeness: text,
  roleModels: texts,
  skills: texts,
  tools: texts,
  skillRefs: list(reference, 'id'),
  toolRefs: list(reference, 'id'),
  roleModelRefs: list(reference, 'id'),
  peerTags: list(record({ tag: name, fromName: text, fromAvatar: text }), 'tag'),
});
/**
 * `content` is required like the id. The entries of `keySteps` only have to be records, as no
 * member of theirs is described.
 */
const memory = record<AgentMemory>({
  id: name,
  content: name,
  taskCategory: text,
  keySteps: list(record({})),
});

/**
 * Members, plan items and goals are parts of a team and are described from the inside out: a plan
 * item goes into a goal's `tasks`, a goal into the team's `goals`.
 */
const member = record<TeamMember>({ id: name, agentId: text, title: text, description: text, isLead: flag });
const planItem = record<TeamPlanItem>({ id: name, content: text, status: text, blockedBy: texts });
/**
 * A goal carries its identifier in `goalId`, so the list of goals in a team must be given that
 * name and not `id`.
 */
const goal = record<TeamGoal>({ goalId: name, title: text, projectId: text, tasks: list(planItem, 'id') });
const team = record<Team>({
  id: name,
  title: text,
  description: text,
  assetFolder: text,
  enabled: flag,
  members: list(member, 'id'),
  goals: list(goal, 'goalId'),
});
const schedule = record<TeamSchedule>({
  id: name,
  name: text,
  scheduleExpr: text,
  timezone: text,
  promptTemplate: text,
});
const scheduleRun = record<ScheduleRun>({ id: name, status: text, summary: text, errorMessage: text });
const connector = record<TeamConnector>({
  id: name,
  name: text,
  pluginId: text,
  scopeConfig: anyRecord,
  mountedTools: list(record({ id: name, name: text, description: text }), 'id'),
});
const connectorEvent = record<ConnectorEvent>({
  id: name,
  direction: text,
  eventType: text,
  summary: text,
  actorName: text,
});
/**
 * Identified by `sessionId`, which is therefore the required field and the one that the list of
 * these sessions is given.
 */
const groupSession = record<TeamAgentSession>({
  sessionId: name,
  agentId: text,
  memberId: text,
  role: text,
  title: text,
  status: text,
  fileScope: texts,
});

/**
 * Used for the models of a configured provider and for the preset models of a driver, so both have
 * the same fields.
 */
const providerModel = record<ProviderModelObject>({
  id: name,
  displayName: text,
  name: text,
  category: text,
  protocol: text,
  wireProtocol: text,
});
/**
 * A provider is identified by its name; it has no id here. The bare `name` is shorthand for a
 * field of that name with the order `name`. Fields that fall back on null or an empty list are
 * there to be read without a check for undefined, while those with plain `text` may be missing.
 */
const provider = record<ProviderRecord>({
  name,
  displayName: required(text, null),
  type: name,
  providerType: name,
  driverKey: text,
  extensionPackage: text,
  officialProvider: text,
  icon: text,
  baseUrl: text,
  proxy: text,
  routingStrategy: required(text, null),
  groupCategory: required(text, null),
  protocols: required(texts, []),
  models: required(texts, []),
  modelObjects: required(list(providerModel, 'id'), []),
});
/**
 * No field is required, not even `id`, and accordingly the lists of drivers are given no
 * identifying field.
 */
const driver = record<ProviderDriverSpec>({
  id: text,
  driverKey: text,
  name: text,
  aliases: texts,
  brandKey: text,
  defaultBaseUrl: text,
  placeholderKey: text,
  description: text,
  apiDocsUrl: text,
  defaultProtocols: texts,
  capabilities: texts,
  presetModels: list(providerModel, 'id'),
});

/**
 * Plain fields and not an order, to be spread into the records that contain them. A model group
 * and a catalogue model may lack any of the three, whereas a fallback and a default primary
 * require them all.
 */
const identity = { providerInstanceId: text, modelId: text, wireProtocol: text };
const fallback = record<ModelFallback>({
  providerInstanceId: name,
  modelId: name,
  wireProtocol: name,
  reasoningEffort: nullable(text),
  serviceTier: nullable(text),
});
/**
 * The group's own model stands beside its `fallbacks`. These have no id, so their list is given no
 * identifying field.
 */
const modelGroup = record<ModelGroup>({
  ...identity,
  id: text,
  name: text,
  fallbacks: list(fallback),
  reasoningEffort: nullable(text),
  serviceTier: nullable(text),
});
/**
 * Shared by the category settings and the settings of a space, so a new field here appears in
 * both. `nullable` lets null stand as a value of its own, as for a category without a default
 * group.
 */
const category = record<CategorySettings>({
  defaultGroupId: nullable(text),
  defaultPrimary: nullable(
    record<ModelIdentity>({ providerInstanceId: name, modelId: name, wireProtocol: name }),
  ),
  primaries: list(modelGroup),
  voice: text,
});
/**
 * The keys of `categories` are not listed here, so a new category needs no change to this order.
 */
const categorySettings = record<CategorySettingsAnswer>({ categories: dictionary(category) });
const catalogModel = record<CatalogModel>({
  ...identity,
  category: text,
  serviceTiers: list(record({ id: name, name: text, description: text }), 'id'),
  modalities: record({ input: texts, output: texts }),
  voices: list(record({ id: text, label: text, name: text })),
});
/**
 * `extensionVersions` is two levels deep: a key leads to a second dictionary, whose values are
 * texts. Each member of `toolPolicy` has a fallback, but the policy itself has none and may be
 * missing.
 */
const spaceSettings = record<SpaceSettings>({
  categories: dictionary(category),
  experts: dictionary(record<Expert>({ name, duty: name })),
  extensionVersions: dictionary(dictionary(text)),
  toolPolicy: record<ToolPolicy>({
    yoloModeEnabled: required(flag, false),
    disabledTools: required(texts, []),
    webSearchBackendPriority: required(texts, []),
  }),
});

/**
 * The fields that skills, connected data, workflows and tools have in common; the answer with a
 * skill's details spreads them too.
 */
const named = { id: text, name: text, description: text };
const skill = record<CapabilitySkill>({ ...named, promptTemplate: text, tags: texts, version: text });
/**
 * The tools of an MCP server pass through unchanged, because their order returns what it is given.
 * Of the lists directly in the snapshot, only the renderers have a required id and are identified
 * by it.
 */
const snapshot = record<CapabilitySnapshot>({
  connectedData: list(record<ConnectedData>({ ...named, uriOrPath: text, status: text, dataType: text })),
  eventSubscriptions: list(
    record<EventSubscription>({ id: text, topicOrRule: text, description: text, subscriptionType: text }),
  ),
  skills: list(skill),
  mcpServers: list(record<McpServer>({ id: text, name: text, status: text, tools: list((tool) => tool) })),
  workflows: list(record<CapabilityWorkflow>({ ...named, status: text })),
  tools: list(record<CapabilityTool>({ ...named, category: text })),
  providerDrivers: list(driver),
  renderers: list(
    record<RendererSpec>({
      id: name,
      pluginId: text,
      title: text,
      titleZh: text,
      icon: text,
      entry: text,
      allowedTools: texts,
      permissions: texts,
      match: record({ schemes: texts, extensions: texts, mimePrefixes: texts, entityTypes: texts }),
    }),
    'id',
  ),
});
/**
 * Every field is required: texts and settings that are missing become null, lists become empty.
 */
const installedExtension = record<InstalledExtension>({
  id: name,
  name,
  version: name,
  description: required(text, null),
  author: required(text, null),
  loadedTools: required(texts, []),
  loadedSkills: required(texts, []),
  settings: required(anyRecord, null),
});
const bundle = record<ExtensionBundle>({
  bundleId: name,
  packageName: text,
  displayName: text,
  displayTitle: text,
  summary: text,
  categoryTags: texts,
  version: text,
  installedVersion: text,
  availableVersion: text,
  description: text,
  author: text,
  tags: texts,
  counts: anyRecord,
  capabilities: anyRecord,
});

/**
 * One order for both lists in `compactionStats`, `recent` and `records`.
 */
const compactions = list(record<CompactionUsage>({ strategy: text, sessionId: text }));
const usedModel = { providerName: text, modelId: text, category: text };
/**
 * Only `composition` and `byModel` have fallbacks; a reader must expect the other parts to be
 * missing. The rows by agent and by category are free-form records.
 */
const breakdown = record<UsageBreakdown>({
  composition: required(anyRecord, {}),
  byModel: required(list(record<ModelUsageRow>(usedModel)), []),
  byAgent: list(anyRecord),
  byCategory: list(anyRecord),
  recentCalls: list(record<RecentModelCall>({ ...usedModel, id: name, agentName: text, outcome: text })),
  availableProviders: texts,
  availableModels: texts,
  availableAgents: list(record({ id: name, name: text }), 'id'),
  byTool: list(record<ToolUsageRow>({ toolName: text, source: text })),
  recentToolCalls: list(
    record<RecentToolCall>({ id: name, toolName: text, status: text, error: nullable(text) }),
  ),
  bySkill: list(record<SkillUsageRow>({ skillId: text, skillName: text, boundAgents: texts })),
  recentSkillCalls: list(record<RecentSkillCall>({ id: name, skillName: text, status: text })),
  contextComposition: record<ContextComposition>({
    items: list(record<ContextItem>({ key: name, label: name, tokens: required(number, 0) }), 'key'),
  }),
  compactionStats: record<CompactionStats>({
    byStrategy: list(record({ strategy: text })),
    recent: compactions,
    records: compactions,
  }),
});
/**
 * A point is identified by its hour, so `hourUnixMs` is the field given to the list. Without any
 * points the answer still holds an empty list, which a chart can go through directly.
 */
const timeseries = record<UsageTimeseries>({
  points: required(
    list(
      record<UsagePoint>({ hourUnixMs: required(number, 0), tokenTotal: required(number, 0) }),
      'hourUnixMs',
    ),
    [],
  ),
});

/**
 * Looser than the assistant's session below, which requires its id, title and time: here each
 * field may be missing, and the list is given no identifying field.
 */
const session = record<SessionRecord>({
  sessionId: text,
  projectId: text,
  title: nullable(text),
  updatedAtUnixMs: number,
});
const assistantSession = record<AssistantSessionSummary>({
  sessionId: name,
  title: required(text, null),
  updatedAtUnixMs: required(number, 0),
});
const project = record<Project>({
  id: name,
  name: text,
  rootPath: text,
  linkedDirectories: list(record<LinkedDirectory>({ id: name, name: text, path: text }), 'id'),
});
/**
 * Serves a single task and the entries of the task list alike. `result`, its `value` and `error`
 * have no fallback, so each step down to `stdout` needs its own check.
 */
const task = record<ExecutionTask>({
  execId: text,
  taskId: text,
  toolId: text,
  status: text,
  input: anyRecord,
  result: record({
    value: record({ stdout: text, stderr: text }),
    preview: text,
    artifacts: list(record({ uri: text, name: text, mimeType: text })),
  }),
  error: record({ message: text }),
});
/**
 * Used for the queues of both ordinary and assistant sessions. The items are listed without an
 * identifying field, as `queueItemId` is not required.
 */
const queue = record<QueueState>({
  sessionId: text,
  projectId: text,
  items: list(
    record<QueueItem>({
      queueItemId: text,
      status: text,
      content: text,
      attachmentIds: nullable(texts),
      mode: text,
      holdReason: nullable(text),
      sourceSteerId: nullable(text),
    }),
  ),
  frozen: flag,
  frozenReason: nullable(text),
});
const feedback = record<ToolFeedback>({
  feedbackId: text,
  toolName: text,
  title: text,
  problem: text,
  suggestion: text,
  status: text,
  category: text,
  resolution: text,
});
const trigger = record<ScheduledTrigger>({ id: name, name: text, prompt: text, cronExpression: text });
const eventSource = record<TriggerEventSource>({ id: name, name: text, url: text, promptTemplate: text });
const triggerChannel = record<TriggerChannel>({ id: name, name: text });

/**
 * Imported as a type only, so the bridge table itself is not loaded with this module. It ties the
 * orders below to the real members: a misspelt name or an order for another kind of answer does
 * not compile, while a member without an order is allowed.
 */
type Table = typeof bridgeTable;

/** How the answers of the bridge's members are put in order before anything else sees them. */
export const answerOrders: { readonly [Name in keyof Table]?: Order<AnswerOf<Table[Name]> | undefined> } = {
  listAgents: required(list(agent, 'id'), []),
  getAgent: agent,
  saveAgent: agent,
  listAgentMemories: required(list(memory, 'id'), []),

  listTeams: required(list(team, 'id'), []),
  getTeam: team,
  createTeam: team,
  updateTeam: team,
  copyTeam: team,
  addTeamMember: team,
  removeTeamMember: team,
  setTeamLead: team,
  listTeamSchedules: required(list(schedule, 'id'), []),
  listScheduleRuns: required(list(scheduleRun, 'id'), []),
  listTeamConnectors: required(list(connector, 'id'), []),
  listConnectorEvents: required(list(connectorEvent, 'id'), []),
  listTeamAgentSessions: required(list(groupSession, 'sessionId'), []),

  getProviderDetails: required(list(provider, 'name'), []),
  listProviderDrivers: required(list(driver), []),
  getCategoryModelCatalog: record<CategoryModelCatalog>({ items: list(catalogModel) }),
  getCategorySettings: categorySettings,
  saveCategorySettings: categorySettings,
  getSpaceSettings: spaceSettings,
  saveSpaceSettings: spaceSettings,

  getSpaceCapabilities: record<SpaceCapabilitiesAnswer>({ snapshot }),
  listSkills: record<SkillList>({ skills: list(skill) }),
  getSkillDetail: record<SkillDetail>({ ...named, content: text }),
  listInstalledExtensions: required(list(installedExtension, 'id'), []),
  listExtensionBundles: required(list(bundle, 'bundleId'), []),

  getUsageTimeseries: timeseries,
  getUsageBreakdown: breakdown,

  listSessions: required(list(session), []),
  listAssistantSessions: required(list(assistantSession, 'sessionId'), []),
  createAssistantSession: assistantSession,
  queueState: queue,
  assistantQueueState: queue,
  listProjects: required(list(project, 'id'), []),
  listTasks: record<TaskList>({ items: list(task) }),
  getTask: task,
  listFeedback: required(list(feedback), []),
  listTriggers: required(list(trigger, 'id'), []),
  listEventSources: required(list(eventSource, 'id'), []),
  listTriggerChannels: required(list(triggerChannel, 'id'), []),
};
