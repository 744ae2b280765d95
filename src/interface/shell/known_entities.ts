import { listAgents } from '../data/agent_operations';
import { listTeams } from '../data/team_operations';

/** Whether the space has no such agent or group. Tasks belong to plans that only their group reads. */
export async function isGone(kind: string, id: string, spaceId: string | null): Promise<boolean> {
  if (kind === 'task' || !spaceId) return false;
  try {
    const teams = await listTeams(spaceId);
    if (kind !== 'agent') return teams.every((team) => team.id !== id);
    const members = teams.flatMap((team) => team.members ?? []);
    const agents = await listAgents(spaceId);
    return [...agents, ...members].every(
      (agent) => agent.id !== id && !('agentId' in agent && agent.agentId === id),
    );
  } catch {
    return false;
  }
}
