/*
 * Describes the requests for spaces, teams and what belongs to a team: members, messages,
 * schedules, connectors, workspace files and knowledge, along with agents and their memories.
 * Nearly everything forwards one payload unchanged to its channel; the session of a connector is
 * the exception and builds its payload from two arguments. The answers have the types that the
 * daemon promises, so optional members such as `deleted` in the answer to deleteTeam may be
 * absent. The effect of an entry decides whether the page must have its data read again after a
 * change, and it differs between these groups.
 */
import type {
  Agent,
  AgentInput,
  AgentMemory,
  AgentSession,
  AgentSessionInput,
  SaveAgentInput,
  SaveAgentMemoryInput,
} from '../agent_records';
import type { JsonRecord } from '../json_record';
import type { ToolRunInput, ToolRunResult } from '../task_records';
import type {
  TeamFileAnswer,
  TeamFileList,
  TeamFileListInput,
  TeamFilePath,
  TeamUploadAnswer,
  TeamUploadInput,
} from '../team_file_records';
import type {
  KnowledgeCreateInput,
  KnowledgeDocAnswer,
  KnowledgeDocReference,
  KnowledgeList,
  KnowledgeListInput,
  KnowledgeRollbackInput,
  KnowledgeStatusInput,
  KnowledgeUpdateInput,
  TeamKnowledgeDoc,
} from '../team_knowledge_records';
import type {
  ConnectorEvent,
  ScheduleRun,
  SpaceRecord,
  Team,
  TeamAgentSession,
  TeamConnector,
  TeamConnectorInput,
  TeamConnectorReference,
  TeamCreateInput,
  TeamMemberInput,
  TeamMemberReference,
  TeamMessageAnswer,
  TeamMessageSendInput,
  TeamReference,
  TeamSchedule,
  TeamScheduleInput,
  TeamScheduleReference,
  TeamUpdateInput,
} from '../team_records';
import { byDaemon, packedRequest, relayedRequest } from './table_entry';

/**
 * Team and knowledge changes are `announced`, while changes to schedules, connectors, files and
 * agents are `unannounced`, so a new entry should not just copy its neighbour's effect. byDaemon
 * is set entry by entry and returns a marked copy. Payload shapes vary too: listTeams and
 * listTeamSchedules take a bare string, most others an object, and copyTeam needs the team's
 * reference but takes the creation fields as optional. ensureTeamConnectorSession('t1', 'c1')
 * sends { teamId: 't1', connectorId: 'c1' }; both arguments are strings, so the compiler can't
 * notice when they are swapped.
 */
export const teamBridge = {
  listSpaces: byDaemon(relayedRequest<void, SpaceRecord[]>('desktop:space-list', 'reads')),
  ensureSpace: byDaemon(
    relayedRequest<{ spaceId: string; name: string }, SpaceRecord>('desktop:space-ensure', 'own'),
  ),
  listTeams: byDaemon(relayedRequest<string, Team[]>('desktop:team-list', 'reads')),
  getTeam: byDaemon(relayedRequest<{ spaceId: string; teamId: string }, Team>('desktop:team-get', 'reads')),
  createTeamConversation: byDaemon(
    relayedRequest<TeamMemberReference, { sessionId: string }>(
      'desktop:team-new-conversation',
      'unannounced',
    ),
  ),
  createTeam: byDaemon(relayedRequest<TeamCreateInput, Team>('desktop:team-create', 'announced')),
  addTeamMember: byDaemon(relayedRequest<TeamMemberInput, Team>('desktop:team-member-add', 'announced')),
  removeTeamMember: byDaemon(
    relayedRequest<TeamMemberReference, Team>('desktop:team-member-remove', 'announced'),
  ),
  updateTeam: byDaemon(relayedRequest<TeamUpdateInput, Team>('desktop:team-update', 'announced')),
  setTeamLead: byDaemon(
    relayedRequest<TeamMemberReference, Team>('desktop:team-member-set-lead', 'announced'),
  ),
  copyTeam: byDaemon(
    relayedRequest<TeamReference & Partial<TeamCreateInput>, Team>('desktop:team-copy', 'announced'),
  ),
  deleteTeam: relayedRequest<TeamReference, { deleted?: boolean; teamId?: string }>(
    'desktop:team-delete',
    'announced',
  ),
  sendTeamMessage: byDaemon(
    relayedRequest<TeamMessageSendInput, TeamMessageAnswer>('desktop:team-message', 'announced'),
  ),
  listTeamSchedules: relayedRequest<string, TeamSchedule[]>('desktop:team-schedules-list', 'reads'),
  upsertTeamSchedule: relayedRequest<TeamScheduleInput, TeamSchedule>(
    'desktop:team-schedule-upsert',
    'unannounced',
  ),
  removeTeamSchedule: relayedRequest<TeamScheduleReference, boolean>(
    'desktop:team-schedule-remove',
    'unannounced',
  ),
  triggerTeamSchedule: relayedRequest<TeamScheduleReference, ScheduleRun>(
    'desktop:team-schedule-trigger',
    'unannounced',
  ),
  listScheduleRuns: relayedRequest<TeamScheduleReference & { limit?: number | null }, ScheduleRun[]>(
    'desktop:team-schedule-runs-list',
    'reads',
  ),
  listTeamConnectors: relayedRequest<string, TeamConnector[]>('desktop:team-connectors-list', 'reads'),
  upsertTeamConnector: relayedRequest<TeamConnectorInput, TeamConnector>(
    'desktop:team-connector-upsert',
    'unannounced',
  ),
  removeTeamConnector: relayedRequest<TeamConnectorReference, boolean>(
    'desktop:team-connector-remove',
    'unannounced',
  ),
  ensureTeamConnectorSession: packedRequest<
    [teamId: string, connectorId: string],
    { teamId: string; connectorId: string },
    TeamAgentSession
  >('desktop:team-connector-session-ensure', 'own', (teamId, connectorId) => ({ teamId, connectorId })),
  listConnectorEvents: relayedRequest<TeamConnectorReference & { limit?: number | null }, ConnectorEvent[]>(
    'desktop:team-connector-events-list',
    'reads',
  ),
  listTeamAgentSessions: relayedRequest<{ teamId: string; agentId?: string }, TeamAgentSession[]>(
    'desktop:team-agent-sessions-list',
    'reads',
  ),
  triggerTeamReflection: relayedRequest<{ teamId: string; agentId: string }, JsonRecord>(
    'desktop:team-reflection-trigger',
    'announced',
  ),
  listTeamWorkspaceFiles: relayedRequest<TeamFileListInput, TeamFileList>('desktop:team-files-list', 'reads'),
  createTeamWorkspaceFolder: relayedRequest<TeamFilePath, TeamFileAnswer>(
    'desktop:team-files-mkdir',
    'unannounced',
  ),
  uploadTeamWorkspaceFiles: relayedRequest<TeamUploadInput, TeamUploadAnswer>(
    'desktop:team-files-upload',
    'unannounced',
  ),
  renameTeamWorkspaceEntry: relayedRequest<
    { teamId: string; fromPath: string; newName: string },
    TeamFileAnswer
  >('desktop:team-files-rename', 'unannounced'),
  deleteTeamWorkspaceEntry: relayedRequest<TeamFilePath, JsonRecord>(
    'desktop:team-files-delete',
    'unannounced',
  ),
  listTeamKnowledge: relayedRequest<KnowledgeListInput, KnowledgeList>(
    'desktop:team-knowledge-list',
    'reads',
  ),
  getTeamKnowledgeDoc: relayedRequest<KnowledgeDocReference, KnowledgeDocAnswer>(
    'desktop:team-knowledge-get',
    'reads',
  ),
  createTeamKnowledgeDoc: relayedRequest<KnowledgeCreateInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-create',
    'announced',
  ),
  updateTeamKnowledgeDoc: relayedRequest<KnowledgeUpdateInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-update',
    'announced',
  ),
  rollbackTeamKnowledgeDoc: relayedRequest<KnowledgeRollbackInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-rollback',
    'announced',
  ),
  setTeamKnowledgeDocStatus: relayedRequest<KnowledgeStatusInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-status',
    'announced',
  ),
  deleteTeamKnowledgeDoc: relayedRequest<KnowledgeDocReference, JsonRecord>(
    'desktop:team-knowledge-delete',
    'announced',
  ),
  distillTeamKnowledge: relayedRequest<{ teamId: string; goalId: string; force?: boolean }, JsonRecord>(
    'desktop:team-knowledge-distill',
    'announced',
  ),
  runTool: relayedRequest<ToolRunInput, ToolRunResult>('desktop:tool-run', 'own'),
  listAgents: byDaemon(relayedRequest<{ spaceId?: string }, Agent[]>('desktop:agent-list', 'reads')),
  getAgent: byDaemon(relayedRequest<AgentInput, Agent>('desktop:agent-get', 'reads')),
  saveAgent: byDaemon(relayedRequest<SaveAgentInput, Agent>('desktop:agent-save', 'unannounced')),
  listAgentMemories: byDaemon(
    relayedRequest<AgentInput, AgentMemory[]>('desktop:agent-memory-list', 'reads'),
  ),
  saveAgentMemory: byDaemon(
    relayedRequest<SaveAgentMemoryInput, AgentMemory>('desktop:agent-memory-save', 'unannounced'),
  ),
  createAgentSession: byDaemon(
    relayedRequest<AgentSessionInput, AgentSession>('desktop:agent-session', 'unannounced'),
  ),
};
