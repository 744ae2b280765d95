import type { BridgeEvent } from '../../platform/bridge_port';
import type { HostState } from '../bizservice/window/host_state';
import type { WindowBinding } from '../bizservice/window/window_binding';

/** Finds the window that a bridge request comes from; throws for everything but a page of our own. */
export function createSenderCheck(
  state: HostState,
  isTrustedAppUrl: (url: string) => boolean,
): (event: BridgeEvent) => WindowBinding {
  return ({ frame, page }) => {
    if (!frame?.isTopFrame) throw new Error('Unauthorized: IPC call rejected from non-top frame.');
    if (!isTrustedAppUrl(frame.url))
      throw new Error(`Unauthorized: IPC call rejected from untrusted URL '${frame.url}'.`);
    const binding = state.windowBindings.get(page.id);
    if (!binding) throw new Error('Window binding not found for sender.');
    return binding;
  };
}
