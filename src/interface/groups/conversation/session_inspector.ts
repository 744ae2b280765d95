import { onChatStreamEvent } from '../../data/chat_operations';
import { onDaemonReconnected } from '../../stores/daemon_status_store';
import { createPageStorage } from '../../stores/page_storage';
import { createPendingSteerStore } from '../../stores/pending_steer_store';
import { createGroupLiveStore, pageFrames } from '../../team_store/group_live_store';

/** Under this id the agent is the only member of a group that has no other session. */
const OWNER = 'inspected';

/** As many sessions show at once what they held when the user left them. */
const MAX_KEPT = 32;

/** One session of an agent by itself, whatever it was opened for. */
function createSessionInspector(spaceId: string, teamId: string, agentId: string, sessionId: string) {
  const store = createGroupLiveStore({
    storage: createPageStorage(() => undefined),
    steers: createPendingSteerStore(),
    frames: pageFrames,
  });

  return {
    ownerKey: OWNER,
    agentMessages: store.agentMessages,
    paginationByOwner: store.paginationByOwner,
    isListed: store.isListed,
    withFirstIds: store.withFirstIds,
    error: store.error,
    loadEarlier: () => store.loadEarlierHistory(OWNER),
    resolveToolApproval: store.resolveToolApproval,

    /** Reads the session and follows it until the returned function is called. */
    open(status: string | undefined): () => void {
      const removals = [
        onChatStreamEvent((envelope) => {
          if (envelope.sessionId === sessionId) store.follow(envelope);
        }),
        onDaemonReconnected(store.refreshAfterDisconnect),
      ];
      const isKnown = store.isListed.get();
      store.reset(spaceId, { id: teamId, members: [{ id: OWNER, agentId }] });
      const project = () => store.project([{ memberId: OWNER, sessionId, status }]);
      // What has happened since the user left was not followed.
      void (isKnown ? store.refreshAfterDisconnect().then(project) : project());
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}

export type SessionInspector = ReturnType<typeof createSessionInspector>;

/** The one used last at the end. */
const kept = new Map<string, SessionInspector>();

export function inspectSession(...session: Parameters<typeof createSessionInspector>): SessionInspector {
  const key = session.join(' ');
  const inspector = kept.get(key) ?? createSessionInspector(...session);
  kept.delete(key);
  kept.set(key, inspector);
  const [oldest] = kept.keys();
  if (kept.size > MAX_KEPT && oldest !== undefined) kept.delete(oldest);
  return inspector;
}
