/*
 * Calls the exported operations by name against a scripted bridge. The tables sort them by what
 * they do when the host can't serve them: refuse with a certain text, or answer with a neutral
 * value. Names from both tables are also checked for plain forwarding, and a separate table covers
 * operations that reshape their arguments. The bridge records its calls as the member name
 * followed by the arguments, which the expectations compare in full.
 */
import { describe, expect, it } from 'vitest';
import * as desktopApi from './desktop_api';
import { removeBridge, scriptBridge } from './testing/scripted_bridge';

type OperationName = keyof typeof desktopApi;
/**
 * Widened to unknown values, so that `call` has to check that a name really belongs to a function.
 */
const operations: Record<string, unknown> = { ...desktopApi };

/**
 * Being async, this turns an error thrown at once by an operation into a rejection, so the tests
 * can await `rejects` in either case.
 */
async function call(name: OperationName, values: readonly unknown[]): Promise<unknown> {
  const operation = operations[name];
  if (typeof operation !== 'function') throw new Error(`${name} is no operation`);
  return Reflect.apply(operation, undefined, values);
}

/** Operations that hand their argument to the member of their name, by their refusal without the bridge. */
const REFUSALS: Record<string, OperationName[]> = {
  'Desktop bridge is not available': [
    'startChat',
    'stopChat',
    'steerChat',
    'steerAssistantChat',
    'createSession',
    'listSessions',
    'clearSessionContext',
    'queueState',
    'queueEnqueue',
    'queueCancel',
    'queueEdit',
    'queueReserve',
    'queueRelease',
    'queueSetConsumptionMode',
    'queueReorder',
    'queueResume',
    'assistantQueueState',
    'assistantQueueEnqueue',
    'assistantQueueCancel',
    'assistantQueueEdit',
    'assistantQueueReserve',
    'assistantQueueRelease',
    'assistantQueueSetConsumptionMode',
    'assistantQueueReorder',
    'assistantQueueResume',
  ],
  'Desktop bridge is unavailable.': [
    'compactSession',
    'getSessionCompactions',
    'runSessionStorageGc',
    'previewContextStats',
    'registerProject',
    'removeProject',
    'isDirectory',
    'associateDirectory',
    'disassociateDirectory',
    'setPrimaryDirectory',
    'openPath',
    'chooseAndUploadAttachments',
    'uploadAttachments',
    'uploadClipboardImages',
    'uploadAttachmentBytes',
    'deleteAttachment',
    'getActiveModelCapabilities',
    'getModelCapabilities',
    'saveSpaceSettings',
  ],
  'Desktop bridge startAssistantChat is unavailable.': ['startAssistantChat'],
  'Desktop bridge getAssistantHistory is unavailable.': ['getAssistantHistory'],
  'Desktop bridge getCategoryModelCatalog is unavailable.': ['getCategoryModelCatalog'],
  'Desktop bridge is not available for getProviderQuota': ['getProviderQuota'],
  'resolveApproval bridge unavailable': ['resolveApproval'],
};

/**
 * Shared by the provider operations below, each of which adds a member of its own.
 */
const PROVIDER_FAILURE = { success: false, errorMessage: 'Desktop bridge unavailable' };

/** The same for those that answer by themselves. */
const NEUTRAL_ANSWERS: [OperationName, unknown][] = [
  ['listProjectResourceSiblings', []],
  ['revealProjectResourceInFinder', false],
  ['revealInFinder', false],
  ['getTeamActivity', null],
  ['updateProviderProxy', false],
  ['toggleProviderEnabled', false],
  ['upsertCustomProvider', { ...PROVIDER_FAILURE, requiresRestart: false }],
  ['deleteCustomProvider', { ...PROVIDER_FAILURE, requiresRestart: false }],
  ['testProviderConnection', { ...PROVIDER_FAILURE, latencyMs: 0 }],
  [
    'readProjectResource',
    { ok: false, errorCode: 'BRIDGE_UNAVAILABLE', message: 'Desktop bridge is unavailable.' },
  ],
  [
    'readAttachment',
    { ok: false, errorCode: 'BRIDGE_UNAVAILABLE', message: 'Desktop bridge readAttachment is unavailable.' },
  ],
];

/**
 * One request serves all the operations in the tables, because only its unchanged passing on is
 * checked.
 */
const request = { projectId: 'p', sessionId: 's', parts: [{ type: 'text', text: 't' }] };
const ids = { projectId: 'p', sessionId: 's' };

describe('an operation', () => {
  // A name added to either table is thereby tested for forwarding too.
  const forwarding = [...Object.values(REFUSALS).flat(), ...NEUTRAL_ANSWERS.map(([name]) => name)];
  it.each(forwarding)('%s gives the host its request and the caller the answer', async (name) => {
    const bridge = scriptBridge({ [name]: async () => 'answer' });
    expect(await call(name, [request])).toBe('answer');
    // Exactly one call is allowed, to the member with the operation's own name.
    expect(bridge.calls).toEqual([[name, request]]);
  });

  // Unfolds the groups into pairs of name and text, so that each operation is reported as a test
  // of its own.
  it.each(Object.entries(REFUSALS).flatMap(([text, names]) => names.map((name) => [name, text] as const)))(
    '%s refuses without the bridge: %s',
    async (name, text) => {
      // Here the whole bridge is gone, while the neutral answers below are tested with a bridge
      // that only lacks the member.
      removeBridge();
      // An error object makes `toThrow` compare the whole message; a plain string would also match
      // a part of it.
      await expect(call(name, [request])).rejects.toThrow(new Error(text));
    },
  );

  it.each(NEUTRAL_ANSWERS)('%s answers without the member', async (name, answer) => {
    scriptBridge();
    expect(await call(name, [request])).toEqual(answer);
  });

  // Each row holds the operation, its arguments and the expected call. The rows pin down the
  // defaults (a limit of 40, an empty `arguments` or `target`), the dropping of blank ids, and the
  // trimming: the bare text ' r ' becomes the request id 'r' with an empty session id.
  it.each<[OperationName, unknown[], unknown[]]>([
    ['getSessionHistory', [ids], ['getSessionHistory', { ...ids, limit: 40 }]],
    ['getSessionHistory', [{ ...ids, limit: 10 }], ['getSessionHistory', { ...ids, limit: 10 }]],
    ['getPendingApprovals', [''], ['getPendingApprovals']],
    ['getPendingApprovals', ['s'], ['getPendingApprovals', { sessionId: 's' }]],
    ['runSessionStorageGc', [], ['runSessionStorageGc']],
    ['stopAssistantChat', [' r '], ['stopAssistantChat', { sessionId: '', requestId: 'r' }]],
    ['stopAssistantChat', [{ sessionId: ' s ' }], ['stopAssistantChat', { sessionId: 's', requestId: '' }]],
    ['openFilePreviewWindow', [{ path: 'a' }], ['openFilePreview', { path: 'a' }]],
    ['openPluginRendererWindow', [{ title: 'a' }], ['openPluginRendererWindow', { title: 'a', target: {} }]],
    [
      'invokePluginRendererTool',
      [{ pluginId: 'p', rendererId: 'r', toolName: 't', context: { spaceId: '', teamId: 'g' } }],
      [
        'invokePluginRendererTool',
        { pluginId: 'p', rendererId: 'r', toolName: 't', arguments: {}, context: { teamId: 'g' } },
      ],
    ],
  ])('%s with %j calls %j', async (name, values, expected) => {
    // The member is taken from the expected call, since it can differ from the operation's name:
    // `openFilePreviewWindow` calls `openFilePreview`.
    const bridge = scriptBridge({ [String(expected[0])]: async () => [] });
    await call(name, values);
    expect(bridge.calls).toEqual([expected]);
  });

  // None of these targets names a request or a session.
  it.each(['', {}, undefined])('stops no chat of the assistant for %j', async (target) => {
    // This promise never settles, so a call that slipped through to the host would hang until the
    // timeout instead of passing.
    const bridge = scriptBridge({ stopAssistantChat: () => new Promise(() => {}) });
    await expect(call('stopAssistantChat', [target])).rejects.toThrow('Invalid StopAssistantChatInput');
    // The refusal has to come before the host is asked.
    expect(bridge.calls).toEqual([]);
  });
});
