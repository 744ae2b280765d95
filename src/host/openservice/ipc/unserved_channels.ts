import { browserRelayBridge } from '../../../shared/api/bridge/browser_relay.bridge';
import { identityBridge } from '../../../shared/api/bridge/identity.bridge';
import { describeMissingFeature } from '../../../shared/api/missing_feature';
import type { IpcGate } from './gate';

/** Features whose service the host doesn't have yet, by the name that a refusal shows. */
const unservedFeatures = {
  'The browser relay': browserRelayBridge,
  'Signing in': identityBridge,
};

/** A request for a missing feature says so, instead of waiting or looking like an empty answer. */
export function refuseUnservedChannels(gate: IpcGate): void {
  for (const [feature, group] of Object.entries(unservedFeatures)) {
    for (const entry of Object.values(group)) {
      if (entry.kind !== 'request') continue;
      gate.handle(entry, () => {
        throw new Error(describeMissingFeature(feature));
      });
    }
  }
}
