import { keepSameEntries } from '../stores/share_unchanged';
import { spaceAgents } from '../stores/space_lists';
import { type GroupState, type MemberAgentEntry, type OwnerKey, ownerKeyOf } from './group_state';

/** The name under which the group's state keeps the failure of reading the agents. */
const PROFILES = 'profiles';

/** The agents who hold the posts of the selected group, and which of them are at work. */
export function createMemberAgents(state: GroupState) {
  let stopFollowing = () => {};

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

  return {
    projectAgents,

    /** Shows what is known of the space's agents, now and later: the pages on show have them read. */
    followSpace(spaceId: string): void {
      stopFollowing();
      stopFollowing = spaceAgents(spaceId).known.subscribe(({ value, error }) => {
        state.profiles.set(value ?? []);
        state.profilesLoaded.set(value !== null);
        if (error) state.setFailure(PROFILES, error);
        else state.forgetFailure(PROFILES);
        projectAgents();
      });
    },

    /** Reads an agent anew that has changed its own profile. */
    async refreshMemberProfile(agentId: string): Promise<void> {
      const { generation, spaceId } = state;
      if (!spaceId || !state.team?.members?.some((member) => member.agentId === agentId)) return;
      const isCurrent = () => state.generation === generation;
      try {
        await spaceAgents(spaceId).readOne(agentId);
        if (isCurrent()) state.forgetFailure(agentId);
      } catch (error) {
        if (isCurrent()) state.noteFailure(agentId, { zh: '智能体档案', en: 'an agent’s profile' }, error);
      }
    },
  };
}

export type MemberAgents = ReturnType<typeof createMemberAgents>;
