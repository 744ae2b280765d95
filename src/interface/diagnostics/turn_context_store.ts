/*
 * Holds the one state of the turn context view and fills it by asking the desktop bridge for a
 * session's last model request. A load sets `loading`, picks the session, calls the bridge and
 * sets one final state, with failures of the call kept as a state too. Without a given session it
 * takes that of the newest chat event, which is known only while `followChatSessions` keeps the
 * channels listening.
 */
import { atom, readonlyType } from 'nanostores';
import { messageOf } from '../../shared/api/failure';
import { getBridge } from '../data/bridge_access';
import { bridgeEventChannels } from '../stores/bridge_event_channels';
import { redactSecrets } from '../stores/secret_redaction';
import { normalizeTurnContext, type TurnContextSnapshot } from './turn_context';

export type TurnContextReason =
  'desktop-bridge-absent' | 'ipc-contract-pending' | 'no-session' | 'no-capture';

interface TurnContextState {
  status: 'idle' | 'loading' | 'ready' | 'empty' | 'unavailable' | 'error';
  /** Why there is no snapshot. */
  reason: TurnContextReason | null;
  errorText: string | null;
  snapshot: TurnContextSnapshot | null;
}

/**
 * Starts from nulls, so no reason, error or snapshot of an earlier state survives into the next.
 */
const state = (
  status: TurnContextState['status'],
  rest: Partial<TurnContextState> = {},
): TurnContextState => ({
  status,
  reason: null,
  errorText: null,
  snapshot: null,
  ...rest,
});

const current = atom(state('idle'));
/**
 * The same atom under a type without `set`; writing stays with this module.
 */
export const turnContextState = readonlyType(current);

const chatChannels = [bridgeEventChannels.chatStreamEvent, bridgeEventChannels.assistantChatStreamEvent];

/** A channel forgets what arrives while nobody listens; until this ends, the last chat's session stays known. */
export function followChatSessions(): () => void {
  // The listener does nothing; being subscribed is what makes the channel keep its record.
  const removals = chatChannels.map((channel) => channel.on(() => {}));
  return () => {
    for (const remove of removals) remove();
  };
}

function latestChatSession(): string {
  let latest = { at: 0, sessionId: '' };
  for (const channel of chatChannels) {
    const remove = channel.subscribe((record) => {
      // At equal times the channel read later wins, here the assistant's. A newest event without a
      // session gives an empty text, not the session of an older event.
      if (record && record.at >= latest.at)
        latest = { at: record.at, sessionId: record.payload.sessionId ?? '' };
    });
    // Removed at once: this relies on `subscribe` handing over the kept record during the call.
    remove();
  }
  return latest.sessionId;
}

async function load(sessionId: string | undefined): Promise<TurnContextState> {
  const bridge = getBridge();
  if (!bridge) return state('unavailable', { reason: 'desktop-bridge-absent' });
  if (typeof bridge.getCurrentTurnContext !== 'function')
    return state('unavailable', { reason: 'ipc-contract-pending' });
  // An empty text passes `??` and ends as `no-session`; only undefined asks for the latest chat.
  const session = sessionId ?? latestChatSession();
  if (session === '') return state('empty', { reason: 'no-session' });
  try {
    const snapshot = normalizeTurnContext(await bridge.getCurrentTurnContext({ sessionId: session }));
    return snapshot ? state('ready', { snapshot }) : state('empty', { reason: 'no-capture' });
  } catch (error) {
    return state('error', {
      errorText: redactSecrets(messageOf(error)),
    });
  }
}

/** Without a session: that of the last chat event in this window. */
export async function loadTurnContext(sessionId?: string): Promise<void> {
  current.set(state('loading'));
  current.set(await load(sessionId));
}

export function resetTurnContext(): void {
  current.set(state('idle'));
}
