import { atom, readonlyType } from 'nanostores';
import type { TeamAgentSession } from '../../../shared/api/team_records';
import { onChatStreamEvent } from '../../data/chat_operations';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { createPageStorage } from '../../stores/page_storage';
import { createPendingSteerStore } from '../../stores/pending_steer_store';
import { createGroupLiveStore, pageFrames } from '../../team_store/group_live_store';

/** Under this id the agent is the only member of a group that has no other session. */
const OWNER = 'inspected';

/** One session of an agent by itself, whatever it was opened for. */
export function createSessionInspector(
  spaceId: string,
  teamId: string,
  agentId: string,
  { sessionId, status }: Pick<TeamAgentSession, 'sessionId' | 'status'>,
) {
  const store = createGroupLiveStore({
    storage: createPageStorage(() => undefined),
    steers: createPendingSteerStore(),
    frames: pageFrames,
  });
  const isLoaded = atom(false);

  return {
    ownerKey: OWNER,
    agentMessages: store.agentMessages,
    paginationByOwner: store.paginationByOwner,
    withFirstIds: store.withFirstIds,
    error: store.error,
    isLoaded: readonlyType(isLoaded),
    loadEarlier: () => store.loadEarlierHistory(OWNER),
    resolveToolApproval: store.resolveToolApproval,

    /** Reads the session and follows it until the returned function is called. */
    open(): () => void {
      const removals = [
        onChatStreamEvent((envelope) => {
          if (envelope.sessionId === sessionId) store.follow(envelope);
        }),
        onDaemonReconnected(store.refreshAfterDisconnect),
      ];
      store.reset(spaceId, { id: teamId, members: [{ id: OWNER, agentId }] });
      void store.project([{ memberId: OWNER, sessionId, status }]).then(() => isLoaded.set(true));
      return () => {
        for (const remove of removals) remove();
        store.reset(null, null);
      };
    },
  };
}

export type SessionInspector = ReturnType<typeof createSessionInspector>;
