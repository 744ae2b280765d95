import { atom, readonlyType } from 'nanostores';
import type { Agent } from '../../../shared/api/agent_records';
import type { ProjectEvent } from '../../../shared/api/project_records';
import type { Team } from '../../../shared/api/team_records';
import type { getAgent, listAgents, saveAgent } from '../../data/agent_operations';
import type { listTeams } from '../../data/team_operations';
import { prefetchResourcePreview } from '../../resources/prefetch_resource';
import { clearResourceFailure } from '../../resources/resource_blob_cache';
import { createRuns } from '../../stores/latest_run';
import type { spaceCatalogCache } from '../../stores/space_catalog_cache';
import { type AgentsBanner, shortErrorText } from '../agents_banner';
import { getAgentsTexts } from '../agents_texts';

const SAVED_MARK_MS = 1800;
const TEAM_ACTIONS: readonly unknown[] = [
  'team.created',
  'team.updated',
  'team.deleted',
  'team.member.updated',
];

export type SaveState = 'idle' | 'saving' | 'saved' | 'error';
export type ProfileMap = ReadonlyMap<string, Agent>;

interface ProfilesSurroundings {
  spaceId: string;
  client: {
    getAgent: typeof getAgent;
    listAgents: typeof listAgents;
    listTeams: typeof listTeams;
    saveAgent: typeof saveAgent;
  };
  cache: Pick<
    typeof spaceCatalogCache,
    'getCachedAgents' | 'getCachedTeams' | 'invalidateCachedTeams' | 'setCachedAgents' | 'setCachedTeams'
  >;
  banner: AgentsBanner;
  /** Reads the agents once more, after that has failed. */
  readAgain(): unknown;
}

interface ProfilesLoad {
  /** There is a list to show, be it an old one. */
  isLoaded: boolean;
  isRefreshing: boolean;
  /** Why there is nothing to show. */
  error: string | null;
}

const mapOf = (agents: readonly Agent[]): ProfileMap => new Map(agents.map((agent) => [agent.id, agent]));

/** The agents of a space and their posts in its project groups. */
export function createAgentProfiles({ spaceId, client, cache, banner, readAgain }: ProfilesSurroundings) {
  const cached = cache.getCachedAgents(spaceId);
  const profiles = atom(mapOf(cached ?? []));
  const load = atom<ProfilesLoad>({ isLoaded: cached !== null, isRefreshing: false, error: null });
  /** None as long as they are not known. */
  const teams = atom<readonly Team[] | null>(cache.getCachedTeams(spaceId));
  const saveState = atom<SaveState>('idle');
  const startLoad = createRuns();
  const startTeamLoad = createRuns();
  const repeats = banner.createRepeats('refreshFailed', load, readAgain);
  const teamRepeats = banner.createRepeats('teamsFailed', teams, loadTeams);
  let saving: Promise<unknown> = Promise.resolve();
  let savedMark: ReturnType<typeof setTimeout> | undefined;

  function replace(next: ProfileMap): void {
    profiles.set(next);
    cache.setCachedAgents(spaceId, [...next.values()]);
  }

  function upsert(agent: Agent): void {
    replace(new Map(profiles.get()).set(agent.id, agent));
    const avatar = agent.avatar?.trim() ?? '';
    if (avatar === '' || /^https?:/i.test(avatar)) return;
    // The agent may just have drawn the picture that could not be found before.
    clearResourceFailure(agent.id, avatar, { spaceId });
    prefetchResourcePreview(agent.id, avatar, spaceId);
  }

  async function loadTeams(): Promise<void> {
    const isLatest = startTeamLoad();
    try {
      const list = await client.listTeams(spaceId);
      if (!isLatest()) return;
      teamRepeats.end();
      teams.set(list);
      cache.setCachedTeams(spaceId, list);
    } catch (error) {
      if (isLatest()) teamRepeats.noteFailure(error);
    }
  }

  /** One after the other, so that each change is made to what the one before has left. */
  function save(change: () => Agent | Promise<Agent>): Promise<Agent> {
    const next = saving.then(async () => {
      const agent = await change();
      // The daemon finds these itself.
      const { skillRefs: _skills, toolRefs: _tools, roleModelRefs: _models, ...body } = agent;
      const stored = await client.saveAgent(body, spaceId);
      upsert(stored);
      return stored;
    });
    saving = next.catch(() => {});
    return next;
  }

  return {
    profiles: readonlyType(profiles),
    load: readonlyType(load),
    teams: readonlyType(teams),
    saveState: readonlyType(saveState),
    save,

    /**
     * Reads the agents and their posts; what is known already shows meanwhile, and a quiet read leaves the page as it
     * is. Answers whether that worked.
     */
    async loadAgents({ isQuiet = false } = {}): Promise<boolean> {
      const isLatest = startLoad();
      const { isLoaded } = load.get();
      if (!isQuiet) load.set({ isLoaded, isRefreshing: true, error: null });
      void loadTeams();
      try {
        const agents = await client.listAgents(spaceId);
        if (!isLatest()) return false;
        repeats.end();
        replace(mapOf(agents));
        load.set({ isLoaded: true, isRefreshing: false, error: null });
        return true;
      } catch (error) {
        if (!isLatest()) return false;
        repeats.noteFailure(isLoaded && error);
        const reason = isLoaded ? null : getAgentsTexts().agentsFailed + shortErrorText(error);
        load.set({ isLoaded, isRefreshing: false, error: reason });
        return false;
      }
    },

    async refresh(agentId: string): Promise<void> {
      try {
        upsert(await client.getAgent(agentId, spaceId));
      } catch (error) {
        banner.reportFailure('rereadFailed', error);
      }
    },

    /** Saves what the change makes of the profile as the daemon has it: the whole of it is written. */
    async saveProfile(agentId: string, change: (agent: Agent) => Partial<Agent>): Promise<void> {
      clearTimeout(savedMark);
      saveState.set('saving');
      banner.clear();
      try {
        await save(async () => {
          const agent = await client.getAgent(agentId, spaceId);
          return { ...agent, ...change(agent) };
        });
        saveState.set('saved');
        savedMark = setTimeout(() => saveState.set('idle'), SAVED_MARK_MS);
      } catch (error) {
        saveState.set('error');
        banner.reportFailure('saveFailed', error);
      }
    },

    /** Project groups have changed, and with them perhaps the agents' posts. */
    followProjectEvent({ event, action, teamId, projectId, project }: ProjectEvent): void {
      if (event !== 'project_changed' || !TEAM_ACTIONS.includes(action)) return;
      if (action === 'team.deleted') {
        const goneId = [teamId, projectId, project?.id].map((id) => id?.trim()).find(Boolean);
        const known = teams.get();
        if (known) teams.set(known.filter(({ id }) => id !== goneId));
      }
      cache.invalidateCachedTeams();
      void loadTeams();
    },

    stop: () => clearTimeout(savedMark),
  };
}
