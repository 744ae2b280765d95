import { listener, request } from './table_entry';

export const identityBridge = {
  startDeviceLogin: request<unknown, unknown>('desktop:device-login-start'),
  onDeviceLoginEvent: listener<unknown>('desktop:device-login-event'),
  getGoogleIdentityStatus: request<void, unknown>('desktop:google-identity-status'),
  startGoogleIdentityLogin: request<unknown, unknown>('desktop:google-identity-login-start'),
  onGoogleIdentityEvent: listener<unknown>('desktop:google-identity-event'),
  logoutGoogleIdentity: request<void, unknown>('desktop:google-identity-logout'),
};
