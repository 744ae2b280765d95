import type { Agent } from '../../shared/api/agent_records';
import type { ProjectEvent } from '../../shared/api/project_records';
import type { Team } from '../../shared/api/team_records';
import { getAgent, invalidateAgentListCache, listAgents } from '../data/agent_operations';
import { onProjectEventChanged } from '../data/project_activity_operations';
import { invalidateTeamListCache, listTeams } from '../data/team_operations';
import { createRuns } from './latest_run';
import { usualSigns } from './live_read';
import { createRecordList } from './record_list';

const TEAM_ACTIONS: readonly unknown[] = [
  'team.created',
  'team.updated',
  'team.deleted',
  'team.member.updated',
];

/** Makes one for each space, which all screens of the window share. */
function perSpace<Made>(make: (spaceId: string) => Made): (spaceId: string) => Made {
  const bySpace = new Map<string, Made>();
  return (spaceId) => {
    const made = bySpace.get(spaceId) ?? make(spaceId);
    bySpace.set(spaceId, made);
    return made;
  };
}

// An answer from a moment ago may not know of what another window has just saved: each read asks the daemon.

/** The agents of a space. */
export const spaceAgents = perSpace((spaceId) => {
  const agents = createRecordList<Agent>({ zh: '智能体', en: 'the agents' }, () => {
    invalidateAgentListCache();
    return listAgents(spaceId);
  });
  const readsOfOne = new Map<string, ReturnType<typeof createRuns>>();
  return {
    ...agents,

    /** Reads an agent anew that may have changed its own profile. */
    async readOne(agentId: string): Promise<void> {
      const startRun = readsOfOne.get(agentId) ?? createRuns();
      readsOfOne.set(agentId, startRun);
      const isLatest = startRun();
      const agent = await getAgent(agentId, spaceId);
      if (isLatest()) agents.put(agent);
    },
  };
});

/** The project groups of a space. */
export const spaceTeams = perSpace((spaceId) =>
  createRecordList<Team>({ zh: '项目组', en: 'the project groups' }, () => {
    invalidateTeamListCache();
    return listTeams(spaceId);
  }, [
    ...usualSigns,
    (listener) =>
      onProjectEventChanged(({ event, action }: ProjectEvent) => {
        if (event === 'project_changed' && TEAM_ACTIONS.includes(action)) listener();
      }),
  ]),
);
