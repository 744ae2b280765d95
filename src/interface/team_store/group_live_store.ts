import { onChatStreamEvent } from '../data/chat_operations';
import { onQueueUpdated } from '../data/queue_operations';
import { onProviderModelsChanged } from '../models/provider_models_event';
import { onDaemonReconnected } from '../stores/daemon_status_store';
import { type PageStorage, pageStorage } from '../stores/page_storage';
import { pendingSteerStore } from '../stores/pending_steer_store';
import { createFirstIds } from './first_ids';
import { createGroupGoals } from './group_goals';
import { createGroupProjection } from './group_projection';
import { GroupState } from './group_state';
import { createHistoryReader } from './history_reader';
import { createLeadChoice } from './lead_choice';
import { createMemberAgents } from './member_agents';
import { createMessageEnrichment } from './message_enrichment';
import { createMessageSender } from './message_sender';
import { createModelCapacities } from './model_capacities';
import { createPublisher, type Frames } from './publisher';
import { createStreamFollower } from './stream_follower';

interface GroupSurroundings {
  storage: PageStorage;
  steers: typeof pendingSteerStore;
  frames: Frames;
}

/** Everything that is live about the conversations of the selected project group; one for the window. */
export function createGroupLiveStore({ storage, steers, frames }: GroupSurroundings) {
  const state = new GroupState();
  const choice = createLeadChoice(state, storage);
  const capacities = createModelCapacities();
  const agents = createMemberAgents(state);
  const goals = createGroupGoals(state);
  const publisher = createPublisher({ state, choice, enrich: createMessageEnrichment(state), frames });
  const history = createHistoryReader({ state, choice, agents, publisher, capacities, steers });
  const stream = createStreamFollower({ state, agents, goals, history, publisher, steers });
  const sender = createMessageSender({ state, choice, agents, publisher, steers });
  const projection = createGroupProjection({ state, choice, agents, goals, history, publisher });
  let stop: (() => void) | null = null;

  function refreshAfterDisconnect(): Promise<void> {
    stream.interruptTurns();
    return projection.refreshAfterDisconnect();
  }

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

    /** From now on the store follows the daemon, until the returned function is called. */
    start(): () => void {
      if (stop) return stop;
      void capacities.rebuildProviderModelIndex();
      const removals = [
        onQueueUpdated(steers.dropSteersRecycledToQueue),
        onChatStreamEvent(stream.follow),
        onDaemonReconnected(refreshAfterDisconnect),
        onDaemonReconnected(capacities.rebuildProviderModelIndex),
        onProviderModelsChanged(capacities.rebuildProviderModelIndex),
      ];
      stop = () => {
        stop = null;
        for (const remove of removals) remove();
      };
      return stop;
    },

    /** Takes what the host pushes for any session. */
    follow: stream.follow,
    stopTurn: stream.stopTurn,
    refreshAfterDisconnect,
    reset: projection.reset,
    project: projection.project,
    forgetTeam: projection.forgetTeam,
    adoptGoals: goals.adoptGoals,

    /** Whether the session is known as one of the group's conversations. */
    ownsSession: (teamId: string, sessionId: string): boolean => state.sessionTeams.get(sessionId) === teamId,
    /** Whose conversation the session is. */
    ownerOf: (sessionId: string) => state.sessionKeys.get(sessionId),
    /** The messages under the ids that they were first shown with, so that a list keeps its rows. */
    withFirstIds: createFirstIds(state.firstIds),
    activeSessionIdFor: (ownerKey: string) => state.activeSessionIdFor(ownerKey),
    loadEarlierHistory: history.loadEarlierHistory,
    ensureMemberHistory: history.ensureMemberHistory,
    sessionHistoryStale: history.sessionHistoryStale,
    prewarmTopTeamsPrincipalHistory: history.prewarmTopTeamsPrincipalHistory,

    onLocalSend: sender.onLocalSend,
    send: sender.send,
    enqueuePending: sender.enqueuePending,
    ensureConversation: sender.ensureConversation,
    startNewConversation: sender.startNewConversation,
    resolveToolApproval: sender.resolveToolApproval,
  };
}

export type GroupLiveStore = ReturnType<typeof createGroupLiveStore>;

export const pageFrames: Frames = {
  request: (callback) => requestAnimationFrame(callback),
  cancel: (frame) => cancelAnimationFrame(frame),
};

export const groupLiveStore = createGroupLiveStore({
  storage: pageStorage,
  steers: pendingSteerStore,
  frames: pageFrames,
});
if (typeof window !== 'undefined') Object.assign(window, { __groupLiveStore: groupLiveStore });
