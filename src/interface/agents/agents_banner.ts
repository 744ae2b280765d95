import { atom, computed, type ReadableAtom, readonlyType } from 'nanostores';
import { limitText } from '../../shared/limited_text';
import { formatErrorMessage } from '../design/notify';
import type { ReadState } from '../stores/live_read';
import { createReadRepeats } from '../stores/read_repeats';
import { type AgentsTexts, getAgentsTexts } from './agents_texts';

const MAX_REASON_LENGTH = 180;

type FailureText = {
  [Name in keyof AgentsTexts]: Name extends `${string}Failed` ? Name : never;
}[keyof AgentsTexts];

export interface Banner {
  kind: 'error' | 'success';
  text: string;
  /** A remedy that the user can press at once. */
  action?: { label: string; run(): void };
}

export function shortErrorText(error: unknown): string {
  const text = formatErrorMessage(error, '').replace(/\s+/g, ' ').trim();
  return limitText(text, MAX_REASON_LENGTH) || getAgentsTexts().unknownError;
}

/** The one line in which the agents screen tells how something went. It stays until something else happens. */
export function createAgentsBanner() {
  const banner = atom<Banner | null>(null);
  /** Answers what takes the words away once they no longer hold. */
  function show(text: string, kind: Banner['kind'] = 'success', action?: Banner['action']): () => void {
    const told = { kind, text, action };
    banner.set(told);
    return () => {
      if (banner.get() === told) banner.set(null);
    };
  }
  const reportFailure = (what: FailureText, error: unknown) =>
    show(getAgentsTexts()[what] + shortErrorText(error), 'error');
  return {
    banner: readonlyType(banner),
    show,
    reportFailure,
    clear: () => banner.set(null),

    /** Follows what is read, and tells once why that doesn't work, no longer than it holds. */
    followRead<Value>(
      read: ReadableAtom<ReadState<Value>>,
      what: FailureText,
      isTold = (_state: ReadState<Value>) => true,
    ): () => void {
      let takeBack = () => {};
      return computed(read, (state) => state.cause !== null && isTold(state)).subscribe((hasFailed) => {
        takeBack();
        takeBack = hasFailed ? reportFailure(what, read.get().cause) : () => {};
      });
    },

    /** For a read that is repeated while it fails: the banner tells of that once, and no longer than it holds. */
    createRepeats(usual: FailureText, shown: ReadableAtom, read: () => unknown) {
      const repeats = createReadRepeats(shown, read);
      let takeBack = () => {};
      return {
        /** Nothing for a failure that the page itself tells. */
        noteFailure(error: unknown, what = usual): void {
          if (!repeats.noteFailure() || !error) return;
          takeBack = reportFailure(what, error);
        },
        end(): void {
          repeats.end();
          takeBack();
        },
      };
    },
  };
}

export type AgentsBanner = ReturnType<typeof createAgentsBanner>;
