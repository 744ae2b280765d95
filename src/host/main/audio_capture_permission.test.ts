/*
 * Calls the two session rules, one for page permissions and one for request headers, as plain
 * functions. A fake session keeps the function that each registration hands it, and the tests put
 * their requests to that function. A test therefore has to register its rule before it asks.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { OutgoingRequest, PermissionRequest, SessionPort } from '../../platform/session_port';
import { createTestBinding } from '../openservice/testing/test_binding';
import { authorizeTaskArtifact, registerAudioCapturePermission } from './audio_capture_permission';

const OWN_PAGE = 'file:///app/index.html';

let mayHave: (request: PermissionRequest) => boolean;
let headersOf: (request: OutgoingRequest) => Record<string, string>;
const session: SessionPort = {
  partition: undefined,
  setPermissionRequestRule(rule) {
    mayHave = rule;
  },
  // The same maker builds this rule and the request rule, so the cases below ask the request rule
  // alone.
  setPermissionCheckRule() {},
  setLoopbackHeaderRule(rule) {
    headersOf = rule;
  },
  getCookies: async () => [],
};

// The spy is itself a function, and Vitest would call a function returned from here as a clean-up;
// void prevents that.
beforeEach(() => void vi.spyOn(console, 'log').mockImplementation(() => {}));
afterEach(() => void vi.restoreAllMocks());

it.each<[permission: string, details: Partial<PermissionRequest>, isAllowed: boolean]>([
  ['media', { mediaTypes: ['audio'] }, true],
  ['media', { mediaTypes: ['audio'], securityOrigin: 'file://' }, true],
  ['media', { mediaTypes: ['audio'], securityOrigin: 'https://a.example' }, false],
  ['media', { mediaTypes: ['audio', 'video'] }, false],
  ['media', { mediaTypes: [] }, false],
  ['media', { mediaTypes: ['audio'], isMainFrame: false }, false],
  ['media', { mediaTypes: ['audio'], requestingUrl: 'https://a.example/' }, false],
  ['clipboard-sanitized-write', {}, true],
  ['clipboard-sanitized-write', { isMainFrame: false }, false],
  ['fullscreen', {}, true],
  ['fullscreen', { requestingUrl: 'https://a.example/' }, false],
  ['clipboard-read', {}, false],
  ['geolocation', {}, false],
  ['notifications', {}, false],
])('%s with %j is granted: %s', (permission, details, isAllowed) => {
  registerAudioCapturePermission(session, (url) => url === OWN_PAGE);
  // With no page, the rule judges requestingUrl. The details come last, so that a case overrides
  // just the defaults it names.
  const request = { permission, page: undefined, isMainFrame: true, requestingUrl: OWN_PAGE, ...details };
  expect(mayHave(request)).toBe(isAllowed);
});

it('only the daemon’s artifacts are fetched with its token', () => {
  const connection = { daemonUrl: 'http://127.0.0.1:5', token: 't' };
  // The first binding has no token, so the rule has to pass over it to reach the second.
  const bindings = [
    createTestBinding({ connection: { daemonUrl: '', token: '' } }),
    createTestBinding({ connection }),
  ];
  authorizeTaskArtifact(session, () => bindings);
  const path = '/api/v1/tasks/artifact?id=1';
  // Only the first address fits in both origin and path: the second differs in port, the third in
  // host name, the fourth in path.
  const answers = [
    `http://127.0.0.1:5${path}`,
    `http://127.0.0.1:6${path}`,
    `http://localhost:5${path}`,
    'http://127.0.0.1:5/api/v1/tasks',
  ].map((url) => headersOf({ url, method: 'GET', headers: { accept: '*/*' } }));
  const plain = { accept: '*/*' };
  expect(answers).toEqual([{ ...plain, Authorization: 'Bearer t' }, plain, plain, plain]);
});
