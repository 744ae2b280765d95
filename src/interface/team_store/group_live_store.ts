import { followSessionNews } from '../session_chat/session_news';
import { onDaemonReconnected } from '../stores/daemon_status_store';
import { type PageStorage, pageStorage } from '../stores/page_storage';
import { providerList, textCatalog } from '../stores/text_models';
import { activeLocale } from '../texts/active_locale';
import { createGroupGoals } from './group_goals';
import { createGroupProjection } from './group_projection';
import { createGroupSessions } from './group_sessions';
import { GroupState } from './group_state';
import { createLeadChoice } from './lead_choice';
import { createMemberAgents } from './member_agents';
import { createMessageEnrichment } from './message_enrichment';
import { createMessageSender } from './message_sender';
import { createStreamFollower } from './stream_follower';

/** Whose conversations the sessions of the project groups are, and what else is live about the selected group. */
export function createGroupLiveStore(storage: PageStorage) {
  const state = new GroupState();
  const choice = createLeadChoice(storage);
  const agents = createMemberAgents(state);
  const goals = createGroupGoals(state);
  const enrich = createMessageEnrichment(state);
  const sessions = createGroupSessions({ state, agents, enrich });
  const sender = createMessageSender({ state, choice, sessions });
  const projection = createGroupProjection({ state, choice, agents, goals, sessions });
  let stop: (() => void) | null = null;

  return {
    agents: state.agents,
    agentMessages: state.agentMessages,
    contextStatsByOwner: state.contextStatsByOwner,
    paginationByOwner: state.paginationByOwner,
    isListed: state.isListed,
    tasks: state.tasks,
    goals: state.goals,
    profiles: state.profiles,
    profilesLoaded: state.profilesLoaded,
    error: state.error,
    talkFailure: state.talkFailure,

    /** From now on the store follows the daemon, until the returned function is called. */
    start(): () => void {
      if (stop) return stop;
      const removals = [
        // Conversations name agents, tasks and the room of models, which may come after them, and events in the user's
        // language.
        ...[state.profiles, state.tasks, activeLocale, providerList.known, textCatalog.known].map((named) =>
          named.listen(sessions.showAll),
        ),
        followSessionNews({
          follow: createStreamFollower({ state, sessions, agents, goals }),
          findConversation: (sessionId) => state.sessions.get(sessionId)?.conversation,
          loseConnection: sessions.loseConnection,
          renew: sender.renew,
        }),
        onDaemonReconnected(sessions.readAgain),
      ];
      stop = () => {
        stop = null;
        for (const remove of removals) remove();
      };
      return stop;
    },

    ...projection,
    ...sender,
    adoptGoals: goals.adoptGoals,
    outdateShown: sessions.outdateShown,
    enrich,

    /** Whether the session is known as one of the group's conversations. */
    ownsSession: (teamId: string, sessionId: string): boolean =>
      state.sessions.get(sessionId)?.teamId === teamId,
    /** Whose conversation the session is. */
    ownerOf: (sessionId: string) => state.ownerOf(state.sessions.get(sessionId)),
    /** The conversation of any session in the group, whatever it was opened for. */
    openSession: (...session: Parameters<typeof sessions.open>) => sessions.open(...session).conversation,
    activeSessionIdFor: (ownerKey: string): string | undefined =>
      state.sessionOf(ownerKey)?.conversation.sessionId.get() ?? undefined,
    /** Reads a member's conversation where that hasn't worked so far. */
    async ensureMemberHistory(memberId: string): Promise<void> {
      const history = state.sessionOf(memberId)?.conversation.history;
      if (history && !history.pages.get().isRead) await history.load();
    },
    loadEarlierHistory: async (ownerKey: string): Promise<void> =>
      state.sessionOf(ownerKey)?.conversation.history.loadEarlier(),
  };
}

export type GroupLiveStore = ReturnType<typeof createGroupLiveStore>;

export const groupLiveStore = createGroupLiveStore(pageStorage);
if (typeof window !== 'undefined') Object.assign(window, { __groupLiveStore: groupLiveStore });
