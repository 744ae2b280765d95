/*
 * Checks what the capabilities, model, project and workspace handlers make of a page's input. The
 * handlers are registered once on a recorded daemon, which is shared by the cases and emptied
 * before each. One table pairs an input with the single request that must reach the daemon, by
 * HTTP or by the channel; another pairs it with the error that must come before a request is made.
 * The last two cases look at how answers and failures come back.
 */
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { FakeDesktop } from '../../../platform/testing/fake_desktop';
import { capabilitiesBridge } from '../../../shared/api/bridge/capabilities.bridge';
import { modelBridge } from '../../../shared/api/bridge/model.bridge';
import { projectBridge } from '../../../shared/api/bridge/project.bridge';
import { workspaceBridge } from '../../../shared/api/bridge/workspace.bridge';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerCapabilitiesIpc } from './capabilities.ipc';
import { registerModelIpc } from './model.ipc';
import { registerProjectIpc } from './project.ipc';
import { registerWorkspaceIpc } from './workspace.ipc';

/**
 * Merged so that a row can name its entry by a text; if two bridges had the same key, the later
 * one would win.
 */
const bridge = { ...capabilitiesBridge, ...modelBridge, ...projectBridge, ...workspaceBridge };
type Member = keyof typeof bridge;

const daemon = new RecordedDaemon();
beforeAll(async () => {
  const desktop = new FakeDesktop();
  registerCapabilitiesIpc(daemon);
  registerModelIpc(daemon);
  registerProjectIpc(daemon);
  registerWorkspaceIpc({
    gate: daemon.gate,
    rpc: daemon.rpc,
    host: desktop,
    shell: desktop,
    ownFolders: { dataDir: '/data', profileDir: '/profile' },
  });
  await daemon.start();
});
afterAll(() => daemon.stop());
// The lists are emptied in place because the server and the channel keep pushing to these same
// arrays. Planned methods stay from case to case, so a case must set the ones it relies on.
beforeEach(() => {
  daemon.requests.length = 0;
  daemon.channel.calls.length = 0;
  daemon.answer = {};
});

/**
 * What a request body holds where the caller names no model: the fields are sent as null, not left
 * out.
 */
const noModel = {
  groupId: null,
  providerName: null,
  providerInstanceId: null,
  modelId: null,
  wireProtocol: null,
};
/**
 * The padded id shows that handlers trim it, as the rows expect 'p'.
 */
const turn = { projectId: ' p ', mode: 'solo' };
const model = { providerInstanceId: ' i ', modelId: 'm', wireProtocol: 'w', name: 'n' };
/**
 * What is left of the model above as an identity: the instance id trimmed, the name dropped.
 */
const identity = { providerInstanceId: 'i', modelId: 'm', wireProtocol: 'w' };

// The call is a method name for the channel or a request line for HTTP. A row without a body
// expects the line alone. The event rows show the limit: 2.7 is floored to 2, and 100 is cut to
// the capacity of 5. Storage cleanup without input must ask for a dry run.
it.each<[member: Member, input: unknown, call: string, body?: unknown]>([
  [
    'associateDirectory',
    { projectId: ' p ', path: ' /a ', name: ' ', isPrimary: 'yes', readOnly: false },
    'AssociateDirectoryAsync',
    { projectId: 'p', path: '/a', readOnly: false },
  ],
  [
    'setPrimaryDirectory',
    { projectId: 'p', directoryId: ' d ', other: 1 },
    'SetPrimaryDirectoryAsync',
    { projectId: 'p', directoryId: 'd' },
  ],
  ['saveSpaceSettings', { toolPolicy: null, other: 1 }, 'UpdateSpaceSettingsAsync', { toolPolicy: null }],
  [
    'compactSession',
    { sessionId: ' s ', focus: ' ' },
    'POST /api/v1/sessions/compact',
    { sessionId: 's', agentId: null, strategy: null, focus: null },
  ],
  [
    'getSessionCompactions',
    { sessionId: 's 1', agentId: ' a ' },
    'GET /api/v1/sessions/compactions?sessionId=s+1&agentId=a',
  ],
  [
    'runSessionStorageGc',
    undefined,
    'POST /api/v1/sessions/gc',
    { agentId: null, dryRun: true, force: false },
  ],
  [
    'getActiveModelCapabilities',
    { ...turn, sessionId: ' ', groupId: 'g', resetModelToDefault: true },
    'GetActiveModelCapabilitiesAsync',
    { projectId: 'p', mode: 'solo', sessionId: null, ...noModel, groupId: 'g', resetModelToDefault: true },
  ],
  [
    'getModelCapabilities',
    { providerInstanceId: ' i ', model: 'm' },
    'GetModelCapabilitiesAsync',
    { provider: 'i', providerInstanceId: 'i', model: 'm', category: null, wireProtocol: null },
  ],
  [
    'previewContextStats',
    { ...turn, userPrompt: ' hi ', attachmentIds: [' ', 3], fileReferences: [], draftRevision: '7' },
    'PreviewContextStatsAsync',
    {
      projectId: 'p',
      mode: 'solo',
      sessionId: null,
      userPrompt: ' hi ',
      ...noModel,
      resetModelToDefault: false,
      fileReferences: null,
      attachmentIds: [],
      draftRevision: 7,
    },
  ],
  [
    'saveCategorySettings',
    { category: 'chat', defaultPrimary: model, primaries: [model], defaultGroupId: null },
    'SaveCategorySettingsAsync',
    {
      category: 'chat',
      defaultPrimary: identity,
      primaries: [{ ...model, ...identity, fallbacks: [] }],
      defaultGroupId: null,
    },
  ],
  [
    'saveCategorySettings',
    { category: 'chat', defaultPrimary: null, primaries: null },
    'SaveCategorySettingsAsync',
    { category: 'chat', defaultPrimary: null },
  ],
  ['listProjectEvents', { limit: 2.7 }, 'GetRecentProjectEventsAsync', { projectId: null, limit: 2 }],
  [
    'listProjectEvents',
    { projectId: ' p ', limit: 100 },
    'GetGlobalWorkspaceEventsAsync',
    { projectId: 'p', limit: 5 },
  ],
  [
    'getSpaceCapabilities',
    { spaceId: ' ' },
    'GetSpaceCapabilitiesAsync',
    { spaceId: 'spc_default_workstation' },
  ],
])('%s of %j asks the daemon', async (member, input, call, body) => {
  // Set for HTTP rows too, where it goes unused: those get the server's default answer, an empty
  // object.
  daemon.methods[call] = () => ({});
  await daemon.call(bridge[member], input);
  // Joining both records proves that there was exactly one request by either route. toEqual passes
  // over keys that are undefined, so a null in a row stands for a real null.
  expect([...daemon.requests, ...daemon.channel.calls]).toEqual([body === undefined ? [call] : [call, body]]);
});

// toThrow looks for the text within the message, so a row may give just its start. In the long row
// the first primary is complete and the second has a fallback with a blank wireProtocol, hence the
// path primaries[1].fallbacks[0].
it.each<[member: Member, input: unknown, refusal: string]>([
  ['associateDirectory', { projectId: 'p' }, 'Invalid or missing path'],
  ['disassociateDirectory', { projectId: 'p', directoryId: 3 }, 'Invalid or missing directoryId'],
  ['getTeamActivity', undefined, 'Invalid or missing sessionId'],
  ['compactSession', { sessionId: ' ' }, 'Invalid or missing sessionId'],
  [
    'getActiveModelCapabilities',
    { ...turn, mode: 'group' },
    "Invalid or missing mode: expected 'solo' or 'team', received 'group'",
  ],
  [
    'previewContextStats',
    { ...turn, providerName: 'n' },
    'modelId is required when a provider instance is specified',
  ],
  ['getModelCapabilities', { provider: 'p' }, 'provider and model are required'],
  [
    'saveCategorySettings',
    { primaries: [model, { ...model, fallbacks: [{ ...model, wireProtocol: ' ' }] }] },
    'MODEL_IDENTITY_INCOMPLETE: primaries[1].fallbacks[0] 需要',
  ],
  ['saveCategorySettings', { primaries: 'all' }, 'Invalid primaries: expected a list'],
  ['getSpaceCapabilities', { spaceId: 3 }, 'Invalid spaceId'],
])('%s of %j is refused before anyone is asked', async (member, input, refusal) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await expect(daemon.call(bridge[member], input)).rejects.toThrow(refusal);
  // The channel notes a call before it looks for the method, so even a call to an unplanned method
  // would show up here.
  expect([daemon.requests, daemon.channel.calls]).toEqual([[], []]);
});

it('a change of directories answers the project wherever the daemon puts it', async () => {
  // The first answer wraps the project and must be unwrapped; the second has a null there and must
  // come back whole. They are shifted off in turn, so the two changes have to run one after the
  // other.
  const answers = [{ project: { id: 'p' } }, { project: null, id: 'p' }];
  daemon.methods.DisassociateDirectoryAsync = () => answers.shift();
  const change = () => daemon.call(bridge.disassociateDirectory, { projectId: 'p', directoryId: 'd' });
  expect([await change(), await change()]).toEqual([{ id: 'p' }, { project: null, id: 'p' }]);
});

it('a refused request of the session store says where and why', async () => {
  // A body of 300 characters shows the cut: the message may quote only the first 200.
  daemon.answer = { status: 500, body: 'x'.repeat(300) };
  await expect(daemon.call(bridge.runSessionStorageGc)).rejects.toMatchObject({
    message: `/api/v1/sessions/gc failed: HTTP 500 ${'x'.repeat(200)}`,
    status: 500,
  });
});
