/*
 * Carries the requests about project groups, with their members, schedules, connectors, files and
 * knowledge, from the interface to the bridge. They share one refusal text for when the service
 * can't be reached. Only the list of groups is cached, by space, and it can be forgotten on
 * demand. Functions written out here check or reshape their arguments or answers; the rest are
 * built directly from the name of the request.
 */
import type {
  ConnectorEvent,
  ScheduleRun,
  Team,
  TeamAgentSession,
  TeamMessageAnswer,
  TeamMessageSendInput,
} from '../../shared/api/team_records';
import { inLocale } from '../texts/bilingual_text';
import { refusal, requestOperation, requireRequest } from './bridge_operation';
import { createSharedResults, withSingleFlightCache } from './shared_reads';

const teamsUnavailable = refusal({
  zh: '项目组服务仅可通过 tessarin 桌面端访问。',
  en: 'Project groups can only be used in the tessarin desktop application.',
});

/**
 * Callers served from the same entry get the same array, so one that sorts or changes it in place
 * changes it for the others too.
 */
const teamLists = createSharedResults<Team[]>();

export async function listTeams(spaceId: string): Promise<Team[]> {
  // Trimming serves this check alone. The id goes into the key and the request as given, so `a`
  // and ` a` are read and kept apart.
  if (spaceId.trim() === '') {
    throw new TypeError('listTeams: spaceId must be a non-empty string');
  }
  return withSingleFlightCache(teamLists, spaceId, () =>
    requireRequest('listTeams', teamsUnavailable)(spaceId),
  );
}

/** The next `listTeams` asks the daemon again. */
export function invalidateTeamListCache(): void {
  // This forgets the lists of every space, including reads still running. Their callers still get
  // an answer, but later callers start a new read, and the late end of an old one doesn't touch
  // the newer entry.
  teamLists.clear();
}

export async function getTeam(spaceId: string, teamId: string): Promise<Team> {
  return requireRequest('getTeam', teamsUnavailable)({ spaceId, teamId });
}

/**
 * The changes from here on are not given the table of lists. Whoever needs the new state in
 * `listTeams` at once has to call `invalidateTeamListCache` after the change; otherwise a list may
 * be served for up to a second after it came.
 */
export const createTeam = requestOperation('createTeam', teamsUnavailable);
export const updateTeam = requestOperation('updateTeam', teamsUnavailable);
export const copyTeam = requestOperation('copyTeam', teamsUnavailable);
export const deleteTeam = requestOperation('deleteTeam', teamsUnavailable);
export const addTeamMember = requestOperation('addTeamMember', teamsUnavailable);
export const removeTeamMember = requestOperation('removeTeamMember', teamsUnavailable);
export const setTeamLead = requestOperation('setTeamLead', teamsUnavailable);
export const createTeamConversation = requestOperation('createTeamConversation', teamsUnavailable);
export const triggerTeamReflection = requestOperation('triggerTeamReflection', teamsUnavailable);

/** An answer without a session says nothing about where the message is: that counts as a failure. */
export async function sendTeamMessage(
  input: TeamMessageSendInput,
): Promise<TeamMessageAnswer & { sessionId: string }> {
  const answer = await requireRequest('sendTeamMessage', teamsUnavailable)(input);
  // The answer is checked at run time, whatever its type says: null, a missing session and an
  // empty one all end in the error below.
  const sessionId = answer?.sessionId;
  if (typeof sessionId !== 'string' || sessionId === '') {
    // The request has already gone out at this point, so the message may have arrived all the
    // same. A caller that simply sends it again risks a duplicate.
    throw new Error(
      inLocale({
        zh: '聊天服务未返回会话，消息状态无法确认。',
        en: 'The answer names no conversation, so it is unknown what became of the message.',
      }),
    );
  }
  // Sets the checked value again so that the result type promises a string, and callers need no
  // check of their own.
  return { ...answer, sessionId };
}

export const listTeamSchedules = requestOperation('listTeamSchedules', teamsUnavailable);
export const upsertTeamSchedule = requestOperation('upsertTeamSchedule', teamsUnavailable);

/**
 * Takes the two ids one by one and packs them into the single object that the request expects.
 * Being async, it turns anything thrown on the way into a rejection.
 */
export async function removeTeamSchedule(teamId: string, scheduleId: string): Promise<boolean> {
  return requireRequest('removeTeamSchedule', teamsUnavailable)({ teamId, scheduleId });
}

/** Starts the job now. */
export async function triggerTeamSchedule(teamId: string, scheduleId: string): Promise<ScheduleRun> {
  return requireRequest('triggerTeamSchedule', teamsUnavailable)({ teamId, scheduleId });
}

export async function listScheduleRuns(
  teamId: string,
  scheduleId: string,
  limit?: number | null,
): Promise<ScheduleRun[]> {
  const list = requireRequest('listScheduleRuns', teamsUnavailable);
  // Only `undefined` leaves the limit out. Null and 0 are passed on as they are: `null` gives `{
  // teamId, scheduleId, limit: null }`, and no limit gives `{ teamId, scheduleId }`.
  return list({ teamId, scheduleId, ...(limit !== undefined && { limit }) });
}

export const listTeamConnectors = requestOperation('listTeamConnectors', teamsUnavailable);
export const upsertTeamConnector = requestOperation('upsertTeamConnector', teamsUnavailable);
/** Takes the ids of the group and the connector; answers the session that serves it. */
export const ensureTeamConnectorSession = requestOperation('ensureTeamConnectorSession', teamsUnavailable);

export async function removeTeamConnector(teamId: string, connectorId: string): Promise<boolean> {
  return requireRequest('removeTeamConnector', teamsUnavailable)({ teamId, connectorId });
}

export async function listConnectorEvents(
  teamId: string,
  connectorId: string,
  limit?: number | null,
): Promise<ConnectorEvent[]> {
  const list = requireRequest('listConnectorEvents', teamsUnavailable);
  // The same rule as for the runs of a schedule: null is sent, `undefined` is not.
  return list({ teamId, connectorId, ...(limit !== undefined && { limit }) });
}

export async function listTeamAgentSessions(teamId: string, agentId?: string): Promise<TeamAgentSession[]> {
  const list = requireRequest('listTeamAgentSessions', teamsUnavailable);
  // Without an agent the member is absent from the request rather than present as `undefined`. An
  // empty string would still be sent.
  return list({ teamId, ...(agentId !== undefined && { agentId }) });
}

/**
 * These take their arguments in the form of the request itself, so there is no reshaping or check
 * here, and nothing is kept between calls in this module.
 */
export const listTeamWorkspaceFiles = requestOperation('listTeamWorkspaceFiles', teamsUnavailable);
export const createTeamWorkspaceFolder = requestOperation('createTeamWorkspaceFolder', teamsUnavailable);
export const uploadTeamWorkspaceFiles = requestOperation('uploadTeamWorkspaceFiles', teamsUnavailable);
export const renameTeamWorkspaceEntry = requestOperation('renameTeamWorkspaceEntry', teamsUnavailable);
export const deleteTeamWorkspaceEntry = requestOperation('deleteTeamWorkspaceEntry', teamsUnavailable);

export const listTeamKnowledge = requestOperation('listTeamKnowledge', teamsUnavailable);
export const getTeamKnowledgeDoc = requestOperation('getTeamKnowledgeDoc', teamsUnavailable);
export const createTeamKnowledgeDoc = requestOperation('createTeamKnowledgeDoc', teamsUnavailable);
export const updateTeamKnowledgeDoc = requestOperation('updateTeamKnowledgeDoc', teamsUnavailable);
export const rollbackTeamKnowledgeDoc = requestOperation('rollbackTeamKnowledgeDoc', teamsUnavailable);
export const setTeamKnowledgeDocStatus = requestOperation('setTeamKnowledgeDocStatus', teamsUnavailable);
export const deleteTeamKnowledgeDoc = requestOperation('deleteTeamKnowledgeDoc', teamsUnavailable);
export const distillTeamKnowledge = requestOperation('distillTeamKnowledge', teamsUnavailable);
