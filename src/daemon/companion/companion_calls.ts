import { Refusal } from '../common/refusal';
import { requiredText } from '../common/request_fields';
import type { MethodTable, RecordRouteTable } from '../wire/method_table';

const LOOPBACK_ONLY = 'The stand-in daemon can be reached from this computer only.';

/** Nobody gets in from outside: no phone is ever paired, and no cloud knows this daemon. */
export const companionRoutes: RecordRouteTable = {
  'GET /api/v1/mobile/status': () => ({ lanCompanionEnabled: false, pairedDeviceCount: 0 }),
  'GET /api/v1/mobile/paired-devices': () => [],
  'GET /api/v1/mobile/pairing-qr'() {
    throw new Refusal('unimplemented', LOOPBACK_ONLY);
  },
  'POST /api/v1/mobile/toggle-lan'(_daemon, { enabled }) {
    if (enabled !== false) throw new Refusal('unimplemented', LOOPBACK_ONLY);
    return { success: true };
  },
  'POST /api/v1/mobile/revoke-device'(_daemon, request) {
    throw new Refusal('not_found', `Device not found: ${requiredText(request, 'deviceId')}`);
  },
  'GET /api/v1/control-plane/status': () => ({ enrolled: false }),
  'POST /api/v1/control-plane/enroll': () => ({
    ok: false,
    errorCode: 'UNAVAILABLE',
    message: LOOPBACK_ONLY,
  }),
};

export const identityMethods: MethodTable = {
  GetGoogleIdentityStatus: () => ({ eventType: 'signed_out' }),
  GetGoogleIdentityDesktopToken() {
    throw new Refusal('unauthenticated', 'Nobody is signed in.');
  },
};
