import { computed, map, readonlyType } from 'nanostores';
import type { Agent } from '../../../shared/api/agent_records';
import { getAgent, saveAgent } from '../../data/agent_operations';
import { prefetchResourcePreview } from '../../resources/prefetch_resource';
import { clearResourceFailure } from '../../resources/resource_blob_cache';
import { spaceAgents, spaceTeams } from '../../stores/space_lists';
import { type AgentsBanner, shortErrorText } from '../agents_banner';
import { getAgentsTexts } from '../agents_texts';

const SAVED_MARK_MS = 1800;
export type SaveState = 'saving' | 'saved' | 'error';
export type ProfileMap = ReadonlyMap<string, Agent>;

const mapOf = (agents: readonly Agent[]): ProfileMap => new Map(agents.map((agent) => [agent.id, agent]));

/** The agents of a space and their posts in its project groups. */
export function createAgentProfiles(spaceId: string, banner: AgentsBanner) {
  const agents = spaceAgents(spaceId);
  const teams = spaceTeams(spaceId);
  const profiles = computed(agents.known, ({ value }) => mapOf(value ?? []));
  /** By agent: the user may look at another one before the answer comes. */
  const saveStates = map<Record<string, SaveState | undefined>>({});
  let saving: Promise<unknown> = Promise.resolve();
  const savedMarks = new Map<string, ReturnType<typeof setTimeout>>();

  /** The agent may just have drawn the picture that could not be found before. */
  function lookForPicture(agentId: string): void {
    const avatar = profiles.get().get(agentId)?.avatar?.trim() ?? '';
    if (avatar === '' || /^https?:/i.test(avatar)) return;
    clearResourceFailure(agentId, avatar, { spaceId });
    prefetchResourcePreview(agentId, avatar, spaceId);
  }

  /** Saves run one after the other, since each changes the profile that the one before has left. */
  function save(change: () => Agent | Promise<Agent>): Promise<Agent> {
    const next = saving.then(async () => {
      const agent = await change();
      // The daemon finds these itself.
      const { skillRefs: _skills, toolRefs: _tools, roleModelRefs: _models, ...body } = agent;
      const stored = await saveAgent(body, spaceId);
      agents.put(stored);
      lookForPicture(stored.id);
      return stored;
    });
    saving = next.catch(() => {});
    return next;
  }

  return {
    profiles,
    /** Until then, that there are none says nothing. */
    isLoaded: computed(agents.known, ({ value }) => value !== null),
    /** Why there is nothing to show. */
    error: computed(agents.known, ({ value, cause }) =>
      value || !cause ? null : getAgentsTexts().agentsFailed + shortErrorText(cause),
    ),
    /** None as long as they are not known. */
    teams: computed(teams.known, ({ value }) => value),
    saveStates: readonlyType(saveStates),
    save,

    /** Keeps both current until the answer is called. */
    follow(): () => void {
      const removals = [
        // The page itself tells why it has nothing to show.
        banner.followRead(agents.live, 'refreshFailed', ({ value }) => value !== null),
        banner.followRead(teams.live, 'teamsFailed'),
      ];
      return () => {
        for (const [agentId, mark] of savedMarks) {
          clearTimeout(mark);
          saveStates.setKey(agentId, undefined);
        }
        savedMarks.clear();
        for (const remove of removals) remove();
      };
    },

    async refresh(agentId: string): Promise<void> {
      try {
        await agents.readOne(agentId);
        lookForPicture(agentId);
      } catch (error) {
        banner.reportFailure('rereadFailed', error);
      }
    },

    /** Saves what the change makes of the profile as the daemon has it; what the change leaves out stays. */
    async saveProfile(agentId: string, change: (agent: Agent) => Partial<Agent>): Promise<void> {
      clearTimeout(savedMarks.get(agentId));
      savedMarks.delete(agentId);
      saveStates.setKey(agentId, 'saving');
      banner.clear();
      try {
        await save(async () => {
          const agent = await getAgent(agentId, spaceId);
          return { ...agent, ...change(agent) };
        });
        saveStates.setKey(agentId, 'saved');
        const unmark = () => saveStates.setKey(agentId, undefined);
        clearTimeout(savedMarks.get(agentId));
        savedMarks.set(agentId, setTimeout(unmark, SAVED_MARK_MS));
      } catch (error) {
        saveStates.setKey(agentId, 'error');
        banner.reportFailure('saveFailed', error);
      }
    },
  };
}
