/*
 * Starts sign-ins through the host and lets the interface listen to their events. Starting the
 * device login is more lenient than the other requests.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { isDesktopBridgeAvailable } from './bridge_access';
import { bridgeUnavailable, findRequest, listenerOperation, requestOperation } from './bridge_operation';

/** A desktop without this sign-in has nothing to start: that is no failure. */
export async function startDeviceLogin(input?: JsonRecord): Promise<void> {
  // Only a missing bridge is refused; a bridge without this member makes the next line do nothing,
  // and the promise resolves.
  if (!isDesktopBridgeAvailable()) return bridgeUnavailable('startDeviceLogin');
  await findRequest('startDeviceLogin')?.(input);
}

export const onDeviceLoginEvent = listenerOperation('onDeviceLoginEvent');

export const getGoogleIdentityStatus = requestOperation('getGoogleIdentityStatus', bridgeUnavailable);
export const startGoogleIdentityLogin = requestOperation('startGoogleIdentityLogin', bridgeUnavailable);
export const logoutGoogleIdentity = requestOperation('logoutGoogleIdentity', bridgeUnavailable);
export const onGoogleIdentityEvent = listenerOperation('onGoogleIdentityEvent');
