/*
 * Tells which browser the agents drive, from their session, the available targets and the state of
 * the relay. The store loads session and targets once at the start, then again when the relay's
 * status changes; a pushed session is taken directly. A pure function combines this with the
 * relay's status into a kind, a name and passkey support.
 */
import { atom, readonlyType } from 'nanostores';
import type { BrowserSessionStatus } from '../../../shared/api/browser_records';
import type { BrowserRelayStatus } from '../../../shared/api/browser_relay_records';
import {
  getBrowserSessionStatus,
  listBrowserTargets,
  onBrowserSessionChanged,
} from '../../data/browser_operations';
import { onBrowserRelayStatusChanged } from '../../data/browser_relay_operations';

interface AgentBrowserState {
  readonly session: BrowserSessionStatus | null;
  readonly targets: readonly BrowserSessionStatus[];
}

/** The browser that agents drive now: that of the window or, over the relay, one of the user's own. */
interface BrowserDriver {
  readonly kind: 'relay' | 'builtin';
  readonly name: string | null;
  readonly isPasskeySupported: boolean;
}

/**
 * Any one sign of the relay is enough. With no session and no targets, a single connected browser
 * already gives the kind 'relay' and that browser's name.
 */
export function describeBrowserDriver(
  { session, targets }: AgentBrowserState,
  { attachedTabs, connectedBrowsers }: BrowserRelayStatus,
): BrowserDriver {
  const target = targets.find(({ driver }) => driver === 'relay');
  const isRelay =
    session?.driver === 'relay' || target || attachedTabs.length > 0 || connectedBrowsers.length > 0;
  return {
    kind: isRelay ? 'relay' : 'builtin',
    name: session?.browserName || target?.browserName || connectedBrowsers[0]?.browserName || null,
    isPasskeySupported: session?.passkeySupported === true || target?.passkeySupported === true,
  };
}

/** Follows the browser session of the window's agents. */
export function createAgentBrowser() {
  const state = atom<AgentBrowserState>({ session: null, targets: [] });

  async function load(): Promise<void> {
    // Both must succeed, or the state stays as it was.
    const [session, targets] = await Promise.all([getBrowserSessionStatus(), listBrowserTargets()]);
    // An empty answer for the session keeps the known one, read after the wait so that a push in
    // the meantime counts.
    state.set({ session: session ?? state.get().session, targets });
  }
  const reload = () => void load().catch(() => {}); // What was known stays.

  return {
    state: readonlyType(state),

    start(): () => void {
      reload();
      const removals = [
        onBrowserRelayStatusChanged(reload),
        onBrowserSessionChanged((session) => {
          // The new session shows at once, and the targets follow. Each write spreads the current
          // state, so a late list of targets doesn't bring back an older session.
          state.set({ ...state.get(), session });
          listBrowserTargets().then(
            (targets) => state.set({ ...state.get(), targets }),
            () => {},
          );
        }),
      ];
      // Call this to end both subscriptions; the state keeps its last values.
      return () => {
        for (const remove of removals) remove();
      };
    },
  };
}
