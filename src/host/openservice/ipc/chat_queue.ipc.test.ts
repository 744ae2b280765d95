/*
 * Checks how queue requests from a window turn into daemon calls. A scripted window stands in for
 * both the gate and the daemon and records the calls, so a test sees the method with the exact
 * body. One table covers input that is accepted and tidied, the other input that has to fail
 * before a call is made.
 */
import { expect, test } from 'vitest';
import { chatQueueBridge } from '../../../shared/api/bridge/chat_queue.bridge';
import { ScriptedWindow } from '../testing/scripted_window';
import { registerChatQueueIpc } from './chat_queue.ipc';

const scope = { sessionId: 's', projectId: 'p' };
const target = { groupId: null, providerInstanceId: 'prov', modelId: 'm', wireProtocol: null };
/**
 * These are the fields of an enqueue body when the input names none of them. The two nulls at the
 * end must follow the spread of target, since they override its 'prov' and 'm'.
 */
const enqueued = {
  ...scope,
  degradedFromSteer: false,
  sourceSteerId: null,
  sourceSteerRequestId: null,
  attachmentIds: null,
  fileReferences: null,
  ...target,
  providerInstanceId: null,
  modelId: null,
};
/**
 * Eighty characters are the longest attachment id that passes; the enqueue case adds one more to
 * cross the limit.
 */
const longestId = 'a'.repeat(80);

type Member = keyof typeof chatQueueBridge;

/**
 * Sends one request through a fresh window, so no calls are left over from another case. The
 * result is the recorded calls on success and the error's message on failure.
 */
async function request(member: Member, payload: unknown) {
  const window = new ScriptedWindow();
  registerChatQueueIpc(window);
  window.answer = () => ({ items: [] });
  try {
    expect(await window.call(chatQueueBridge[member], payload)).toEqual({ items: [] });
    return window.calls;
  } catch (error) {
    // A refusal counts only if the daemon was left alone, so this is checked for each failing
    // request before its message is returned.
    expect(window.calls).toEqual([]);
    return error instanceof Error && error.message;
  }
}

// Ids are trimmed but content keeps its blanks. Blank content is accepted beside a valid
// attachment; of the four ids given there, the one with 81 characters, the one with a blank and
// the number are dropped. Releasing [' i ', 'i', '', 3] leaves ['i'], without duplicates, whereas
// reordering keeps them: ['b', ' a ', 'b', ' '] becomes ['b', 'a', 'b'].
test.each<[member: Member, input: object, method: string, body: object]>([
  ['queueState', { sessionId: ' s ' }, 'GetQueueStateAsync', scope],
  [
    'assistantQueueState',
    { projectId: '__assistant__' },
    'GetQueueStateAsync',
    { ...scope, projectId: '__assistant__' },
  ],
  [
    'queueEnqueue',
    {
      content: ' hi ',
      providerName: 'prov',
      modelId: 'm',
      sourceSteerId: ' steer ',
      fileReferences: [{ relativePath: ' a.ts ' }, {}],
      degradedFromSteer: true,
    },
    'EnqueueQueueItemAsync',
    {
      ...enqueued,
      ...target,
      content: ' hi ',
      sourceSteerId: 'steer',
      fileReferences: [{ relativePath: 'a.ts', expectedHash: null }],
      degradedFromSteer: true,
    },
  ],
  [
    'assistantQueueEnqueue',
    { content: ' ', attachmentIds: [longestId, `${longestId}a`, 'no blank', 3] },
    'EnqueueQueueItemAsync',
    { ...enqueued, content: ' ', attachmentIds: [longestId] },
  ],
  ['queueCancel', { queueItemId: ' i ' }, 'CancelQueueItemAsync', { ...scope, queueItemId: 'i' }],
  [
    'queueEdit',
    { queueItemId: 'i', content: ' new ' },
    'EditQueueItemAsync',
    { ...scope, queueItemId: 'i', content: ' new ' },
  ],
  [
    'queueReserve',
    { reservingRequestId: 'r' },
    'ReserveNextQueueItemAsync',
    { ...scope, reservingRequestId: 'r' },
  ],
  [
    'queueRelease',
    { queueItemIds: [' i ', 'i', '', 3], reason: ' done ' },
    'ReleaseQueueItemsAsync',
    { ...scope, queueItemIds: ['i'], reason: 'done' },
  ],
  ['queueSetConsumptionMode', { mode: 'merge' }, 'SetQueueConsumptionModeAsync', { ...scope, mode: 'merge' }],
  [
    'queueReorder',
    { orderedIds: ['b', ' a ', 'b', ' '] },
    'ReorderQueueItemsAsync',
    { ...scope, orderedIds: ['b', 'a', 'b'] },
  ],
  ['queueReorder', {}, 'ReorderQueueItemsAsync', { ...scope, orderedIds: [] }],
  [
    'assistantQueueResume',
    { providerName: 'prov', modelId: 'm', teamId: 't' },
    'ResumeQueueAsync',
    {
      ...scope,
      ...target,
      providerName: 'prov',
      spaceId: null,
      workspaceRoot: null,
      sharedAssetRoot: null,
      teamId: 't',
    },
  ],
])('%s of %j', async (member, input, method, body) => {
  // The input is spread last, so a case can replace a part of the scope, as ' s ' does to show
  // that the session's id is trimmed.
  expect(await request(member, { ...scope, ...input })).toEqual([[method, body]]);
});

// Payloads are sent as they stand, without the scope filled in, so that its absence can be tested
// too. The session is checked before the project, and the scope before the fields of the request.
// The attachment 'a b' is dropped as invalid, which leaves blank content with nothing beside it.
// Modes are compared exactly, so 'Merge' isn't 'merge'.
test.each<[member: Member, payload: unknown, message: string]>([
  ['queueEdit', undefined, 'Invalid QueueStateInput: sessionId is required.'],
  [
    'queueSetConsumptionMode',
    { sessionId: 's', projectId: ' ' },
    'Invalid QueueStateInput: projectId is required.',
  ],
  ['queueCancel', scope, 'Invalid QueueItemInput: queueItemId is required.'],
  [
    'queueEnqueue',
    { ...scope, content: ' ', attachmentIds: ['a b'] },
    'Invalid QueueEnqueueInput: content or an attachment is required.',
  ],
  ['queueEdit', { ...scope, queueItemId: 'i', content: ' ' }, 'Invalid QueueEditInput: content is required.'],
  ['queueReserve', scope, 'Invalid QueueReserveInput: reservingRequestId is required.'],
  [
    'queueRelease',
    { ...scope, queueItemIds: [' '], reason: 'r' },
    'Invalid QueueReleaseInput: queueItemIds must be a non-empty array.',
  ],
  ['queueRelease', { ...scope, queueItemIds: ['i'] }, 'Invalid QueueReleaseInput: reason is required.'],
  [
    'queueSetConsumptionMode',
    { ...scope, mode: 'Merge' },
    'Invalid consumption mode: expected one of one_by_one, continuous, merge.',
  ],
])('%s refuses %j before the daemon is asked', async (member, payload, message) => {
  expect(await request(member, payload)).toBe(message);
});
