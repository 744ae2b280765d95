/*
 * Pins down how answers of differing shapes become the form that handlers read. A table runs one
 * method and answer per row through `mapRpcResult`, and a second one covers settings that must
 * fail the call.
 */
import { expect, test } from 'vitest';
import { mapRpcResult } from './rpc_result';

const daemonInfo = {
  daemonVersion: '1.2',
  platform: 'linux',
  processArchitecture: 'x64',
  startedAtUnixMs: 7,
};
/**
 * A blank instance id stays as it is, while `modelId` is still filled in from `model`.
 */
const blankEntry = { providerInstanceId: ' ', model: 'm' };
/**
 * Mixes entries that can be completed with ones that can't: 'odd' and the number under `voice`
 * have to come through untouched.
 */
const category = { primaries: [{ provider: 'p', model: 'm' }, 'odd'], defaultPrimary: blankEntry, voice: 1 };
const usableCategory = {
  primaries: [{ provider: 'p', model: 'm', providerInstanceId: 'p', modelId: 'm' }, 'odd'],
  defaultPrimary: { ...blankEntry, modelId: 'm' },
  voice: 1,
};

// Rows for one method differ in wrapping, spelling or missing fields. A start time given as the
// text '7' becomes 0, because numbers aren't parsed from text. `{ data: [1] }` gives an empty
// project list, because `data` is unwrapped only when it is a record. A turn context that has a
// snapshot comes back with its wrapper still on.
test.each<[method: string, answer: unknown, result: unknown]>([
  ['GetDaemonInfoAsync', { data: daemonInfo }, daemonInfo],
  [
    'GetDaemonInfoAsync',
    { daemon_version: '1.2', platform: 'linux', process_architecture: 'x64', started_at_unix_ms: '7' },
    { ...daemonInfo, startedAtUnixMs: 0 },
  ],
  ['ListProjectsAsync', { data: { projects: [1] } }, [1]],
  ['ListProjectsAsync', { projects: [1] }, [1]],
  ['ListProjectsAsync', [1], [1]],
  ['ListProjectsAsync', { data: [1] }, []],
  ['RegisterProjectAsync', { project: { id: 'a' } }, { id: 'a' }],
  ['RenameProject', { project: null, id: 'a' }, { project: null, id: 'a' }],
  ['ListSessionsAsync', { sessions: [{}] }, [{}]],
  ['ListSessionsAsync', { sessions: [{}], sessionIds: ['s'] }, ['s']],
  [
    'GetCategorySettingsAsync',
    { categories: { chat: category, odd: 3 }, updatedAtUnixMs: 5, more: 1 },
    { categories: { chat: usableCategory, odd: 3 }, updatedAtUnixMs: 5 },
  ],
  ['GetSpaceSettingsAsync', { settingsJson: '{}' }, {}],
  [
    'UpdateSpaceSettingsAsync',
    { categories: { chat: category }, more: 1 },
    { categories: { chat: usableCategory }, more: 1 },
  ],
  ['GetCurrentTurnContextAsync', null, null],
  ['GetCurrentTurnContextAsync', { data: {} }, null],
  ['GetCurrentTurnContextAsync', { snapshot: null, revision: 1 }, null],
  ['GetCurrentTurnContextAsync', { data: { snapshot: {} } }, { data: { snapshot: {} } }],
  ['ClearSessionContextAsync', {}, { success: true, sessionId: '', revision: 1 }],
  ['ListBrowserTargets', { items: [2] }, [2]],
  ['GetPendingApprovalsAsync', { approvals: [1] }, [1]],
  ['ListPendingApprovalsAsync', { approvals: [1] }, { items: [1], approvals: [1] }],
  ['ListPendingApprovalsAsync', { items: [1], approvals: [2] }, { items: [1], approvals: [2] }],
  ['DeleteAttachmentAsync', false, false],
  ['DeleteAttachmentAsync', {}, true],
  ['StopChatAsync', { data: { outcome: 'stopped' } }, { outcome: 'stopped' }],
  ['StopChatAsync', 3, {}],
])('%s reads %j', (method, answer, result) => {
  expect(mapRpcResult(method, answer)).toEqual(result);
});

// One answer for each way to fail: no field, a field that isn't text, text that isn't JSON, and
// JSON that holds a list instead of a record.
test.each([{}, { settingsJson: 3 }, { settingsJson: '{' }, { settingsJson: '[]' }])(
  'unreadable space settings %j fail the call',
  (answer) => {
    // The message is the same for all four; the particular reason is in the error's `cause`.
    expect(() => mapRpcResult('GetSpaceSettingsAsync', answer)).toThrow(
      'GetSpaceSettings returned invalid settingsJson.',
    );
  },
);
