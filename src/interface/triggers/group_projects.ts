import type { Project } from '../../shared/api/project_records';
import { listTeamAgentSessions, listTeams } from '../data/team_operations';
import { LOCAL_SPACE_ID, workspaceStore } from '../stores/workspace_store';

/**
 * The projects that a prompt can go to: project groups with somebody to read it. No screen shows the conversations of
 * others. Groups that take no work at present come last.
 */
export async function listGroupProjects(): Promise<Project[]> {
  const teams = await listTeams(workspaceStore.getActiveSpaceId() ?? LOCAL_SPACE_ID);
  return teams
    .filter(({ members }) => members?.some(({ isLead, agentId }) => isLead && agentId))
    .sort((left, right) => Number(right.enabled !== false) - Number(left.enabled !== false))
    .map(({ id, title, assetFolder }) => ({ id, name: title, rootPath: assetFolder }));
}

/** The conversations of a group, without those of single jobs. */
export async function listGroupConversations(projectId: string) {
  const sessions = await listTeamAgentSessions(projectId);
  return sessions.filter(({ role }) => role === 'main');
}
