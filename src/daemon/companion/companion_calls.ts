/*
 * Answers the calls about phones, the control plane and Google sign-in with fixed replies,
 * touching no state of the daemon. Queries report that nothing is paired, enrolled or signed in,
 * and most requests to change that are refused. Enrolling reports its failure in an ordinary reply
 * instead of throwing.
 */
import { inSystemLanguage, type Wording } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import { requiredText } from '../common/request_fields';
import type { MethodTable, RecordRouteTable } from '../wire/method_table';

const loopbackOnly: Wording = {
  zh: '替身守护进程只能从本机访问。',
  en: 'The stand-in daemon can be reached from this computer only.',
};

/** Nobody gets in from outside: no phone is ever paired, and no cloud knows this daemon. */
export const companionRoutes: RecordRouteTable = {
  'GET /api/v1/mobile/status': () => ({ lanCompanionEnabled: false, pairedDeviceCount: 0 }),
  'GET /api/v1/mobile/paired-devices': () => [],
  'GET /api/v1/mobile/pairing-qr'() {
    throw new Refusal('unimplemented', loopbackOnly);
  },
  'POST /api/v1/mobile/toggle-lan'(_daemon, { enabled }) {
    // Switching off succeeds, since it is off already; any other value, even a missing one, is
    // refused.
    if (enabled !== false) throw new Refusal('unimplemented', loopbackOnly);
    return { success: true };
  },
  'POST /api/v1/mobile/revoke-device'(_daemon, request) {
    // The id is read first, so a request without one gets `invalid_argument` and not `not_found`.
    throw notFound({ zh: '设备', en: 'Device' }, requiredText(request, 'deviceId'));
  },
  'GET /api/v1/control-plane/status': () => ({ enrolled: false }),
  'POST /api/v1/control-plane/enroll': () => ({
    ok: false,
    errorCode: 'UNAVAILABLE',
    message: inSystemLanguage(loopbackOnly),
  }),
};

/**
 * The status is an ordinary reply, while asking for a token without a sign-in throws.
 */
export const identityMethods: MethodTable = {
  GetGoogleIdentityStatus: () => ({ eventType: 'signed_out' }),
  GetGoogleIdentityDesktopToken() {
    throw new Refusal('unauthenticated', { zh: '尚未登录。', en: 'Nobody is signed in.' });
  },
};
