import type { Team, TeamMember } from '../../../shared/api/team_records';
import type { DesktopBridge } from '../../data/page';

const makeRefusal = (message: string) => new Error(`HTTP 400 [req_1] ${message}`);

/** Keeps project groups in memory and answers like the daemon. */
export function createGroupService(teams: readonly Team[], folders: readonly string[] = []) {
  const groups = new Map(teams.map((team) => [team.id, team]));
  // Groups and members share this counter, and it rises before use: the first thing created gets
  // 2, as in `new_2`, the next 3.
  let nextId = 1;

  function requireTeam(teamId: string): Team {
    const team = groups.get(teamId);
    if (!team) throw makeRefusal(`Project group not found: ${teamId}`);
    return team;
  }
  function put(team: Team): Team {
    groups.set(team.id, team);
    return team;
  }
  const changeMembers = (teamId: string, change: (members: TeamMember[]) => TeamMember[]): Team => {
    const team = requireTeam(teamId);
    return put({ ...team, members: change(team.members ?? []) });
  };

  const members = {
    isDirectory: async (path) => folders.includes(path),
    listTeams: async () => [...groups.values()],
    getTeam: async ({ teamId }) => requireTeam(teamId),
    async createTeam(input) {
      nextId += 1;
      return put({ ...input, id: `new_${nextId}`, enabled: true, members: [] });
    },
    async updateTeam({ spaceId, teamId, memberId, ...changes }) {
      // Without a member's id the changes go to the group itself. `spaceId` is taken out above so
      // that it doesn't end up in the stored record.
      if (typeof memberId !== 'string') return put({ ...requireTeam(teamId), ...changes });
      return changeMembers(teamId, (all) =>
        all.map((member) => (member.id === memberId ? { ...member, ...changes } : member)),
      );
    },
    // Rewrites the flag of each member, so the former lead loses it in the same step.
    setTeamLead: async ({ teamId, memberId }) =>
      changeMembers(teamId, (all) => all.map((member) => ({ ...member, isLead: member.id === memberId }))),
    async addTeamMember({ teamId, agentId, title, description }) {
      nextId += 1;
      const member = { id: `mbr_new_${nextId}`, agentId, title, description, isLead: false };
      return changeMembers(teamId, (all) => [...all, member]);
    },
    removeTeamMember: async ({ teamId, memberId }) =>
      changeMembers(teamId, (all) => all.filter(({ id }) => id !== memberId)),
    async deleteTeam({ teamId }) {
      groups.delete(teamId);
      return { deleted: true, teamId };
    },
  } satisfies DesktopBridge;

  return { members, requireTeam };
}
