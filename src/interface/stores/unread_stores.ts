import { atom, computed } from 'nanostores';

/** Conversations in which someone has answered since the user last looked, by owner and lane. */
export function createUnreadStore() {
  const lanes = atom<ReadonlySet<string>>(new Set());
  return {
    anyUnread: computed(lanes, ({ size }) => size > 0),

    setLaneUnread(ownerId: string, lane: string, isUnread: boolean): void {
      const key = `${ownerId}:${lane}`;
      if (lanes.get().has(key) === isUnread) return;
      const next = new Set(lanes.get());
      if (isUnread) next.add(key);
      else next.delete(key);
      lanes.set(next);
    },
  };
}

export const agentUnreadStore = createUnreadStore();
