import { atom, readonlyType } from 'nanostores';
import { formatErrorMessage } from '../design/notify';
import { limitText } from '../stores/limited_text';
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
  return {
    banner: readonlyType(banner),
    show: (text: string, kind: Banner['kind'] = 'success', action?: Banner['action']) =>
      banner.set({ kind, text, action }),
    reportFailure: (what: FailureText, error: unknown) =>
      banner.set({ kind: 'error', text: getAgentsTexts()[what] + shortErrorText(error) }),
    clear: () => banner.set(null),
  };
}

export type AgentsBanner = ReturnType<typeof createAgentsBanner>;
