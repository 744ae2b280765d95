/*
 * Declares the calls that start a login and the listeners through which a window hears of its
 * events.
 */
import type { GoogleIdentityEvent } from '../identity_records';
import type { JsonRecord } from '../json_record';
import { listener, request } from './table_entry';

/**
 * `startDeviceLogin` answers nothing, so a window should listen with `onDeviceLoginEvent` before
 * it starts one. For Google, the status, the start and the event share one type, and a single
 * handler can take all three.
 */
export const identityBridge = {
  startDeviceLogin: request<JsonRecord | undefined, void>('desktop:device-login-start', 'announced'),
  onDeviceLoginEvent: listener<JsonRecord>('desktop:device-login-event'),
  getGoogleIdentityStatus: request<void, GoogleIdentityEvent>('desktop:google-identity-status', 'reads'),
  startGoogleIdentityLogin: request<JsonRecord | undefined, GoogleIdentityEvent>(
    'desktop:google-identity-login-start',
    'announced',
  ),
  onGoogleIdentityEvent: listener<GoogleIdentityEvent>('desktop:google-identity-event'),
  logoutGoogleIdentity: request<void, void>('desktop:google-identity-logout', 'announced'),
};
