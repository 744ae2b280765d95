import type { Agent } from '../../shared/api/agent_records';
import { getAgent, listAgents } from '../data/agent_operations';
import { createReadRepeats } from '../stores/read_repeats';
import { keepSameEntries } from '../stores/share_unchanged';
import { type GroupState, type MemberAgentEntry, type OwnerKey, ownerKeyOf } from './group_state';

const PROFILE_CACHE_TTL_MS = 30_000;
/** What failed, where it is told. */
const PROFILES = 'profiles';

interface CachedProfiles {
  profiles: readonly Agent[];
  answeredAt: number;
}

/** The agents who hold the posts of the selected group, and which of them are at work. */
export function createMemberAgents(state: GroupState) {
  const cache = new Map<string, CachedProfiles>();
  const reads = new Map<string, Promise<readonly Agent[]>>();
  const refreshCounts = new Map<string, number>();

  function loadSpaceProfiles(spaceId: string): Promise<readonly Agent[]> {
    const cached = cache.get(spaceId);
    if (cached && performance.now() - cached.answeredAt < PROFILE_CACHE_TTL_MS) {
      return Promise.resolve(cached.profiles);
    }
    const read = async () => {
      try {
        const profiles = await listAgents(spaceId);
        cache.set(spaceId, { profiles, answeredAt: performance.now() });
        return profiles;
      } finally {
        reads.delete(spaceId);
      }
    };
    const running = reads.get(spaceId) ?? read();
    reads.set(spaceId, running);
    return running;
  }

  /** A turn of the owner's conversation is under way. */
  const isExecuting = (ownerKey: OwnerKey): boolean =>
    state.sessionOf(ownerKey)?.conversation.isTurnRunning.get() === true;

  function projectAgents(): void {
    const { team } = state;
    if (!team) return;
    const entries = (team.members ?? []).map((member): [string, MemberAgentEntry] => {
      const ownerKey = ownerKeyOf(team, member);
      const profile = state.profileOf(member.agentId);
      const position = member.title ?? '';
      return [
        ownerKey,
        {
          id: member.agentId ?? '',
          name: profile?.name || position,
          avatar: profile?.avatar ?? '',
          signature: profile?.signature ?? '',
          model: profile?.model ?? '',
          roleModels: profile?.roleModels ?? [],
          position,
          executing: isExecuting(ownerKey),
          appointments: [
            {
              groupTitle: team.title ?? '',
              roleName: position,
              positionWorkingStyle: member.description ?? '',
            },
          ],
        },
      ];
    });
    const known = state.agents.get();
    const agents = keepSameEntries<MemberAgentEntry | undefined>(known, Object.fromEntries(entries));
    if (agents !== known) state.agents.set(agents);
  }

  function takeProfiles(profiles: readonly Agent[]): void {
    state.profiles.set(profiles);
    state.profilesLoaded.set(true);
    projectAgents();
  }

  /** Shows what is known of the space's agents at once, and then what the daemon answers. */
  async function followSpace(spaceId: string): Promise<void> {
    const { generation } = state;
    const isCurrent = () => state.generation === generation;
    const cached = cache.get(spaceId);
    if (cached) takeProfiles(cached.profiles);
    try {
      const profiles = await loadSpaceProfiles(spaceId);
      if (!isCurrent()) return;
      repeats.end();
      state.forgetFailure(PROFILES);
      takeProfiles(profiles);
    } catch (error) {
      if (!isCurrent()) return;
      repeats.noteFailure();
      state.noteFailure(PROFILES, { zh: '智能体', en: 'the agents' }, error);
    }
  }

  const repeats = createReadRepeats(state.profiles, () => state.spaceId && followSpace(state.spaceId));

  return {
    projectAgents,
    followSpace,

    /** Reads an agent anew that has changed its own profile. */
    async refreshMemberProfile(agentId: string): Promise<void> {
      const { generation, spaceId } = state;
      const isMember = () => state.team?.members?.some((member) => member.agentId === agentId) === true;
      if (!spaceId || !isMember()) return;
      const count = (refreshCounts.get(agentId) ?? 0) + 1;
      refreshCounts.set(agentId, count);
      const isCurrent = () => state.generation === generation && refreshCounts.get(agentId) === count;
      try {
        const profile = await getAgent(agentId, spaceId);
        if (!isCurrent() || !isMember()) return;
        cache.delete(spaceId);
        const profiles = state.profiles.get();
        const index = profiles.findIndex(({ id }) => id === profile.id);
        state.profiles.set(index < 0 ? [...profiles, profile] : profiles.with(index, profile));
        projectAgents();
        state.forgetFailure(agentId);
      } catch (error) {
        if (isCurrent()) state.noteFailure(agentId, { zh: '智能体档案', en: 'an agent’s profile' }, error);
      }
    },
  };
}

export type MemberAgents = ReturnType<typeof createMemberAgents>;
