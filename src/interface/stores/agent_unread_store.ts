import { atom, computed, readonlyType } from 'nanostores';
import { createSeenIdStore, type SeenIdStore } from './seen_id_store';

/** An agent's talks with the user, and those in which it reflects. */
export type AgentSessionLane = 'user' | 'reflection';

const seenKeyOf = (agentId: string, lane: AgentSessionLane, sessionId: string) =>
  `${agentId}:${lane}:${sessionId}`;

/** Agents that have said something since the user last looked. */
export function createAgentUnreadStore(seenIds: SeenIdStore) {
  /** Each as the agent's id, a colon and the lane. */
  const unread = atom<ReadonlySet<string>>(new Set());
  const laneUnread = (agentId: string, lane: AgentSessionLane) => unread.get().has(`${agentId}:${lane}`);
  let before = seenIds.seen.get();
  seenIds.seen.listen((_seen, earlier = before) => {
    before = earlier;
  });
  // Conversations that the user has looked at in another window aren't new here either, whether or not agents show.
  seenIds.seenElsewhere.listen(() => {
    const looked = [...seenIds.seen.get()].filter(([key, id]) => before.get(key) !== id);
    const left = [...unread.get()].filter((lane) => !looked.some(([key]) => key.startsWith(`${lane}:`)));
    if (left.length < unread.get().size) unread.set(new Set(left));
  });

  return {
    /** For components: changes with every mark. */
    unread: readonlyType(unread),
    anyUnread: computed(unread, ({ size }) => size > 0),
    laneUnread,
    agentUnread: (agentId: string) => laneUnread(agentId, 'user') || laneUnread(agentId, 'reflection'),

    setLaneUnread(agentId: string, lane: AgentSessionLane, isUnread: boolean): void {
      if (laneUnread(agentId, lane) === isUnread) return;
      const next = new Set(unread.get());
      if (isUnread) next.add(`${agentId}:${lane}`);
      else next.delete(`${agentId}:${lane}`);
      unread.set(next);
    },

    seenElsewhere: seenIds.seenElsewhere,
    seenId: (agentId: string, lane: AgentSessionLane, sessionId: string) =>
      seenIds.seenId(seenKeyOf(agentId, lane, sessionId)),
    hasSeen: (agentId: string, lane: AgentSessionLane, sessionId: string) =>
      seenIds.hasSeen(seenKeyOf(agentId, lane, sessionId)),
    markSeen: (agentId: string, lane: AgentSessionLane, sessionId: string, messageId: string) =>
      seenIds.markSeen(seenKeyOf(agentId, lane, sessionId), messageId),
  };
}

export type AgentUnreadStore = ReturnType<typeof createAgentUnreadStore>;

export const agentUnreadStore = createAgentUnreadStore(createSeenIdStore('tessarin:agent-unread-seen-id:v1'));
