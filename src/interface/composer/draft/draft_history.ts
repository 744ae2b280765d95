import type { Draft } from './draft_parts';
import { changeBetween, type DraftChange, invertChange } from './draft_places';

const MAX_STEPS = 200;
/** Typing goes on in the same step as long as no pause is longer. */
const PAUSE_MS = 1000;

export type EditKind = 'typing' | 'deleting' | 'dragging' | 'other';

/** The steps by which a draft can go back and forth. */
export function createDraftHistory(now: () => number = Date.now) {
  let past: DraftChange[] = [];
  let future: DraftChange[] = [];
  /** The step that is still growing: from the draft at its start to the one of its last edit. */
  let step: { from: Draft; to: Draft; kind: EditKind; at: number } | null = null;

  function closeStep(): void {
    const change = step && changeBetween(step.from, step.to);
    step = null;
    if (change) past = [...past, change].slice(-MAX_STEPS);
  }

  return {
    record(from: Draft, to: Draft, kind: EditKind): void {
      future = [];
      const continues = kind !== 'other' && step?.kind === kind && now() - step.at < PAUSE_MS;
      if (!continues) closeStep();
      step = { from: step?.from ?? from, to, kind, at: now() };
    },

    /** The change that takes the last step back; nothing when there is none. */
    undo(): DraftChange | null {
      closeStep();
      const change = past.at(-1);
      if (!change) return null;
      past = past.slice(0, -1);
      future = [...future, change];
      return invertChange(change);
    },

    redo(): DraftChange | null {
      const change = future.at(-1);
      if (!change) return null;
      future = future.slice(0, -1);
      past = [...past, change];
      return change;
    },

    clear(): void {
      past = [];
      future = [];
      step = null;
    },
  };
}
