import { identityBridge } from '../../../shared/api/bridge/identity.bridge';
import type { RequestEntry } from '../../../shared/api/bridge/table_entry';
import { Failure, hostFailures } from '../../../shared/api/failure';
import type { IpcGate } from './gate';

/** A request for a missing feature says so, instead of waiting or looking like an empty answer. */
export function refuseUnservedChannels(gate: IpcGate): void {
  const refuse = <Arguments extends unknown[], Payload, Answer>(
    entry: RequestEntry<Arguments, Payload, Answer>,
  ) =>
    gate.handle(entry, () => {
      const message = 'Signing in: not available in this version of tessarin yet.';
      throw new Failure(message, { code: hostFailures.missingFeature });
    });
  refuse(identityBridge.startDeviceLogin);
  refuse(identityBridge.getGoogleIdentityStatus);
  refuse(identityBridge.startGoogleIdentityLogin);
  refuse(identityBridge.logoutGoogleIdentity);
}
