import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import { formatErrorMessage } from '../design/notify';
import { limitText } from '../stores/limited_text';
import { createReadRepeats } from '../stores/read_repeats';
import { type AgentsTexts, getAgentsTexts } from './agents_texts';

const MAX_REASON_LENGTH = 180;

type FailureText = {
  [Name in keyof AgentsTexts]: Name extends `${string}Failed` ? Name : never;
}[keyof AgentsTexts];

export interface Banner {
  kind: 'error' | 'success';
  text: string;
  /** What the user can do about it at once. */
  action?: { label: string; run(): void };
}

export function shortErrorText(error: unknown): string {
  const text = formatErrorMessage(error, '').replace(/\s+/g, ' ').trim();
  return limitText(text, MAX_REASON_LENGTH) || getAgentsTexts().unknownError;
}

/** The one line in which the agents screen tells how something went. It stays until something else happens. */
export function createAgentsBanner() {
  const banner = atom<Banner | null>(null);
  const reportFailure = (what: FailureText, error: unknown) =>
    banner.set({ kind: 'error', text: getAgentsTexts()[what] + shortErrorText(error) });
  return {
    banner: readonlyType(banner),
    show: (text: string, kind: Banner['kind'] = 'success', action?: Banner['action']) =>
      banner.set({ kind, text, action }),
    reportFailure,
    clear: () => banner.set(null),

    /** For a read that is repeated while it fails: the banner tells of that once, and no longer than it holds. */
    createRepeats(usual: FailureText, shown: ReadableAtom, read: () => unknown) {
      const repeats = createReadRepeats(shown, read);
      let told: Banner | null = null;
      return {
        /** Nothing for a failure that the page itself tells. */
        noteFailure(error: unknown, what = usual): void {
          if (!repeats.noteFailure() || !error) return;
          reportFailure(what, error);
          told = banner.get();
        },
        end(): void {
          repeats.end();
          if (told && banner.get() === told) banner.set(null);
          told = null;
        },
      };
    },
  };
}

export type AgentsBanner = ReturnType<typeof createAgentsBanner>;
