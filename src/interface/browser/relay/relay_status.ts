import { atom, readonlyType } from 'nanostores';
import { createEmptyRelayStatus } from '../../../shared/api/browser_relay_address';
import { getBrowserRelayStatus, onBrowserRelayStatusChanged } from '../../data/browser_relay_operations';
import { changerOf } from '../../stores/change_state';

/** The relay to the user's own browsers, as the daemon tells of it. */
export function createRelayStatus() {
  const status = atom(createEmptyRelayStatus());
  let pushCount = 0;
  return {
    status: readonlyType(status),

    follow: () =>
      onBrowserRelayStatusChanged((pushed) => {
        pushCount += 1;
        status.set(pushed);
      }),

    async refresh(): Promise<void> {
      const pushCountBefore = pushCount;
      const read = await getBrowserRelayStatus();
      if (pushCount === pushCountBefore) status.set(read); // Else something newer has come.
    },

    /** Shows a change as done until the daemon tells of it. */
    assume: changerOf(status),
  };
}
