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
import type { Repeatable } from '../repeatable';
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

export const teamBridge = {
  listSpaces: byDaemon(relayedRequest<void, SpaceRecord[]>('desktop:space-list')),
  ensureSpace: byDaemon(
    relayedRequest<{ spaceId: string; name: string }, SpaceRecord>('desktop:space-ensure'),
  ),
  listTeams: byDaemon(relayedRequest<string, Team[]>('desktop:team-list')),
  getTeam: byDaemon(relayedRequest<{ spaceId: string; teamId: string }, Team>('desktop:team-get')),
  createTeamConversation: byDaemon(
    relayedRequest<TeamMemberReference, { sessionId: string }>('desktop:team-new-conversation'),
  ),
  createTeam: byDaemon(relayedRequest<TeamCreateInput & Repeatable, Team>('desktop:team-create')),
  addTeamMember: byDaemon(relayedRequest<TeamMemberInput & Repeatable, Team>('desktop:team-member-add')),
  removeTeamMember: byDaemon(relayedRequest<TeamMemberReference, Team>('desktop:team-member-remove')),
  updateTeam: byDaemon(relayedRequest<TeamUpdateInput, Team>('desktop:team-update')),
  setTeamLead: byDaemon(relayedRequest<TeamMemberReference, Team>('desktop:team-member-set-lead')),
  copyTeam: byDaemon(relayedRequest<TeamReference & Partial<TeamCreateInput>, Team>('desktop:team-copy')),
  deleteTeam: relayedRequest<TeamReference, { deleted?: boolean; teamId?: string }>('desktop:team-delete'),
  sendTeamMessage: byDaemon(
    relayedRequest<TeamMessageSendInput & Repeatable, TeamMessageAnswer>('desktop:team-message'),
  ),
  listTeamSchedules: relayedRequest<string, TeamSchedule[]>('desktop:team-schedules-list'),
  upsertTeamSchedule: relayedRequest<TeamScheduleInput & Repeatable, TeamSchedule>(
    'desktop:team-schedule-upsert',
  ),
  removeTeamSchedule: relayedRequest<TeamScheduleReference, boolean>('desktop:team-schedule-remove'),
  triggerTeamSchedule: relayedRequest<TeamScheduleReference, ScheduleRun>('desktop:team-schedule-trigger'),
  listScheduleRuns: relayedRequest<TeamScheduleReference & { limit?: number | null }, ScheduleRun[]>(
    'desktop:team-schedule-runs-list',
  ),
  listTeamConnectors: relayedRequest<string, TeamConnector[]>('desktop:team-connectors-list'),
  upsertTeamConnector: relayedRequest<TeamConnectorInput & Repeatable, TeamConnector>(
    'desktop:team-connector-upsert',
  ),
  removeTeamConnector: relayedRequest<TeamConnectorReference, boolean>('desktop:team-connector-remove'),
  ensureTeamConnectorSession: packedRequest<
    [teamId: string, connectorId: string],
    { teamId: string; connectorId: string },
    TeamAgentSession
  >('desktop:team-connector-session-ensure', (teamId, connectorId) => ({ teamId, connectorId })),
  listConnectorEvents: relayedRequest<TeamConnectorReference & { limit?: number | null }, ConnectorEvent[]>(
    'desktop:team-connector-events-list',
  ),
  listTeamAgentSessions: relayedRequest<{ teamId: string; agentId?: string }, TeamAgentSession[]>(
    'desktop:team-agent-sessions-list',
  ),
  triggerTeamReflection: relayedRequest<{ teamId: string; agentId: string }, JsonRecord>(
    'desktop:team-reflection-trigger',
  ),
  listTeamWorkspaceFiles: relayedRequest<TeamFileListInput, TeamFileList>('desktop:team-files-list'),
  createTeamWorkspaceFolder: relayedRequest<TeamFilePath, TeamFileAnswer>('desktop:team-files-mkdir'),
  uploadTeamWorkspaceFiles: relayedRequest<TeamUploadInput, TeamUploadAnswer>('desktop:team-files-upload'),
  renameTeamWorkspaceEntry: relayedRequest<
    { teamId: string; fromPath: string; newName: string },
    TeamFileAnswer
  >('desktop:team-files-rename'),
  deleteTeamWorkspaceEntry: relayedRequest<TeamFilePath, JsonRecord>('desktop:team-files-delete'),
  listTeamKnowledge: relayedRequest<KnowledgeListInput, KnowledgeList>('desktop:team-knowledge-list'),
  getTeamKnowledgeDoc: relayedRequest<KnowledgeDocReference, KnowledgeDocAnswer>(
    'desktop:team-knowledge-get',
  ),
  createTeamKnowledgeDoc: relayedRequest<KnowledgeCreateInput & Repeatable, TeamKnowledgeDoc>(
    'desktop:team-knowledge-create',
  ),
  updateTeamKnowledgeDoc: relayedRequest<KnowledgeUpdateInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-update',
  ),
  rollbackTeamKnowledgeDoc: relayedRequest<KnowledgeRollbackInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-rollback',
  ),
  setTeamKnowledgeDocStatus: relayedRequest<KnowledgeStatusInput, TeamKnowledgeDoc>(
    'desktop:team-knowledge-status',
  ),
  deleteTeamKnowledgeDoc: relayedRequest<KnowledgeDocReference, JsonRecord>('desktop:team-knowledge-delete'),
  distillTeamKnowledge: relayedRequest<{ teamId: string; goalId: string; force?: boolean }, JsonRecord>(
    'desktop:team-knowledge-distill',
  ),
  runTool: relayedRequest<ToolRunInput, ToolRunResult>('desktop:tool-run'),
  listAgents: byDaemon(relayedRequest<{ spaceId?: string }, Agent[]>('desktop:agent-list')),
  getAgent: byDaemon(relayedRequest<AgentInput, Agent>('desktop:agent-get')),
  saveAgent: byDaemon(relayedRequest<SaveAgentInput, Agent>('desktop:agent-save')),
  listAgentMemories: byDaemon(relayedRequest<AgentInput, AgentMemory[]>('desktop:agent-memory-list')),
  saveAgentMemory: byDaemon(
    relayedRequest<SaveAgentMemoryInput & Repeatable, AgentMemory>('desktop:agent-memory-save'),
  ),
  createAgentSession: byDaemon(relayedRequest<AgentSessionInput, AgentSession>('desktop:agent-session')),
};
