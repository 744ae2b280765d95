import { atom, readonlyType } from 'nanostores';
import type { Draft } from '../../composer/draft/draft_parts';

/** Drafts from other screens for the composers of the groups; a composer takes its own as soon as it shows. */
function createPendingSendQueue() {
  const pending = atom<Readonly<Record<string, Draft>>>({});

  function clear(teamId: string): void {
    const { [teamId]: removed, ...others } = pending.get();
    if (removed) pending.set(others);
  }

  return {
    pending: readonlyType(pending),
    clear,

    queue(teamId: string, parts: Draft): void {
      const known = pending.get();
      if (parts.length > 0) pending.set({ ...known, [teamId]: [...(known[teamId] ?? []), ...parts] });
    },

    take(teamId: string): Draft {
      const parts = pending.get()[teamId] ?? [];
      clear(teamId);
      return parts;
    },
  };
}

export const pendingSendQueue = createPendingSendQueue();
