import { bridgeTable } from '../../shared/api/bridge/bridge_table';
import { type BridgeCall, subscribeBridgeCalls } from './bridge_access';

export interface BridgeCallTiming extends BridgeCall {
  /** Who does the work: the daemon, or the host itself. */
  category: 'daemon' | 'bridge';
}

const DAEMON_SERVED_METHODS: ReadonlySet<string> = new Set(
  Object.entries(bridgeTable).flatMap(([name, entry]) => ('isDaemonServed' in entry ? name : [])),
);

export const bridgeCallCategory = (method: string): BridgeCallTiming['category'] =>
  DAEMON_SERVED_METHODS.has(method) ? 'daemon' : 'bridge';

/** Apart from the access itself, since it takes the bridge's whole table, which no first picture needs. */
export const subscribeBridgeCallTimings = (listener: (timing: BridgeCallTiming) => void): (() => void) =>
  subscribeBridgeCalls((call) => listener({ ...call, category: bridgeCallCategory(call.method) }));
