/*
 * Exercises the extension handlers against a recording daemon that can answer over HTTP and
 * through host service methods. The first tables pin which of the two a bridge member uses, what
 * it sends and how it refuses bad input or reports a refusal. The later groups cover loading with
 * its fallback, the shared listing of installed extensions, and plugin renderers. A case prepares
 * the daemon's answer or methods, makes the call, and then compares the result or what was
 * recorded.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerExtensionIpc } from './extension.ipc';

const daemon = new RecordedDaemon();
beforeAll(async () => {
  registerExtensionIpc(daemon);
  await daemon.start();
});
afterAll(() => daemon.stop());
// Handlers are registered once on this shared daemon, so its state is emptied in place. A host
// service method left over from another case would let a fallback succeed where the next case
// expects a failure.
beforeEach(() => {
  daemon.requests.length = 0;
  daemon.channel.calls.length = 0;
  daemon.answer = {};
  for (const name of Object.keys(daemon.methods)) delete daemon.methods[name];
});

type Member = keyof typeof extensionBridge;
/**
 * Stands for input that is passed on unread: the same object has to arrive as the body.
 */
const record = { anything: 1 };
const route = '/api/v1/extensions';
/**
 * Both ids contain characters that must be escaped in a URL, so a handler that forgets the
 * encoding fails the comparison.
 */
const renderer = { pluginId: '@a.b', rendererId: 'c:d' };

// Missing input becomes an empty body for a POST. A space id is trimmed and encoded, from ' s 1 '
// to s%201. Feedback keeps its spaces but loses unknown fields such as more, while an extension id
// is trimmed and may come bare or in a record. A tool call without arguments or with a null
// context sends empty objects for them.
it.each<[member: Member, input: unknown, line: string, body?: unknown]>([
  ['listSkillChannels', undefined, `GET ${route}/skills/channels`],
  ['saveSkillChannel', record, `POST ${route}/skills/channels/save`, record],
  ['deleteSkillChannel', record, `POST ${route}/skills/channels/delete`, record],
  ['searchSkills', undefined, `POST ${route}/skills/search`, {}],
  ['checkSkillUpdate', record, `POST ${route}/skills/check-update`, record],
  ['applySkillUpdate', record, `POST ${route}/skills/apply-update`, record],
  ['getMcpConfig', undefined, `GET ${route}/mcp/config`],
  ['startMcpServer', record, `POST ${route}/mcp/start`, record],
  ['stopMcpServer', record, `POST ${route}/mcp/stop`, record],
  ['listAssetFlows', undefined, `GET ${route}/assetflow/list`],
  ['getAssetFlowDetail', record, `POST ${route}/assetflow/detail`, record],
  ['listExtensionBundles', { spaceId: ' s 1 ' }, `GET ${route}/bundles/list?spaceId=s%201`],
  ['listExtensionBundles', undefined, `GET ${route}/bundles/list`],
  ['previewExtensionBundle', record, `POST ${route}/bundles/preview`, record],
  ['installExtensionBundle', record, `POST ${route}/bundles/install`, record],
  ['removeExtensionBundle', undefined, `POST ${route}/bundles/remove`, {}],
  ['listFeedback', undefined, 'GET /api/v1/feedback/list'],
  ['listFeedback', { limit: 200 }, 'GET /api/v1/feedback/list?limit=200'],
  [
    'resolveFeedback',
    { feedbackId: ' f ', resolution: ' r ', more: 1 },
    'POST /api/v1/feedback/resolve',
    { feedbackId: ' f ', resolution: ' r ' },
  ],
  ['loadExtension', ' x ', 'POST /api/extensions/load', { id: 'x' }],
  ['unloadExtension', { id: ' x ' }, 'POST /api/extensions/unload', { id: 'x' }],
  ['listInstalledExtensions', undefined, `GET ${route}`],
  [
    'invokePluginRendererTool',
    { ...renderer, toolName: ' t ', context: null },
    'POST /api/v1/plugins/%40a.b/renderers/c%3Ad/invoke',
    { toolName: 't', arguments: {}, context: {} },
  ],
])('%s of %j asks the daemon', async (member, input, line, body) => {
  await daemon.call(extensionBridge[member], input);
  // A row without a body expects the line alone, which also proves that a GET carries no body.
  expect(daemon.requests).toEqual([body === undefined ? [line] : [line, body]]);
});

// These members go over the RPC channel instead of HTTP. Input that isn't a record is replaced by
// an empty one, except for removeSkill, which takes a bare string as the id.
it.each<[member: Member, input: unknown, method: string, body: unknown]>([
  ['listSkills', 'x', 'ListSkillsAsync', {}],
  ['getSkillDetail', record, 'GetSkillDetailAsync', record],
  ['installSkill', 'x', 'InstallSkillAsync', {}],
  ['removeSkill', 'x', 'RemoveSkillAsync', { id: 'x' }],
  ['refreshSkills', undefined, 'RefreshSkillsAsync', {}],
  ['listToolModules', undefined, 'ListToolModulesAsync', {}],
  ['installToolModule', record, 'InstallToolModuleAsync', record],
  ['removeToolModule', record, 'RemoveToolModuleAsync', record],
  ['setToolModuleEnabled', record, 'SetToolModuleEnabledAsync', record],
])('%s of %j calls the host service', async (member, input, method, body) => {
  daemon.methods[method] = () => ({ ok: 1 });
  expect(await daemon.call(extensionBridge[member], input)).toEqual({ ok: 1 });
  expect(daemon.channel.calls).toEqual([[method, body]]);
});

// A null limit is refused and not read as a missing one. The prefix in brackets is part of the
// message, and the load and unload refusals go without it.
it.each<[member: Member, input: unknown, refusal: string]>([
  ['listFeedback', { limit: null }, '[INVALID_ARGUMENT] limit must be an integer from 1 to 200'],
  ['listFeedback', { limit: 1.5 }, '[INVALID_ARGUMENT] limit must be an integer from 1 to 200'],
  [
    'resolveFeedback',
    { feedbackId: 'f', resolution: ' ' },
    '[INVALID_ARGUMENT] feedbackId and resolution must be non-empty strings',
  ],
  ['loadExtension', ' ', 'Extension ID is required for desktop:extension-load'],
  ['unloadExtension', {}, 'Extension ID is required for desktop:extension-unload'],
  ['loadPluginRendererAsset', { entry: '' }, '[PLUGIN_RENDERER_UNAVAILABLE] pluginId is required'],
  [
    'loadPluginRendererAsset',
    { ...renderer, entry: 'a/../b' },
    '[PLUGIN_RENDERER_UNAVAILABLE] The path must not contain "." or ".." segments.',
  ],
  ['invokePluginRendererTool', renderer, '[PLUGIN_RENDERER_INVOKE_FAILED] toolName is required'],
])('%s refuses %j', async (member, input, refusal) => {
  await expect(daemon.call(extensionBridge[member], input)).rejects.toMatchObject({ message: refusal });
  // The refusal has to come before any request, so bad input never reaches the daemon.
  expect(daemon.requests).toEqual([]);
});

// The rows differ in how they treat the body. Bundles use a trimmed error field, or else their own
// sentence with at most 300 characters of the text. Feedback takes the error field with its spaces
// and ignores message. A renderer puts its code in front and falls back on the bare status.
it.each<[member: Member, body: unknown, refusal: string]>([
  ['listSkillChannels', 'down', 'Failed to list skill channels (500): down'],
  ['installExtensionBundle', { error: ' busy ' }, 'busy'],
  ['installExtensionBundle', 'x'.repeat(400), `Failed to install extension bundle (500): ${'x'.repeat(300)}`],
  ['installExtensionBundle', '', 'Failed to install extension bundle (500)'],
  ['listFeedback', { message: 'unread' }, 'Failed to list feedback (500)'],
  ['listFeedback', { error: ' busy ' }, ' busy '],
  ['loadPluginRendererAsset', { error: 'gone' }, '[PLUGIN_RENDERER_UNAVAILABLE] gone'],
  ['loadPluginRendererAsset', '', '[PLUGIN_RENDERER_UNAVAILABLE] HTTP 500'],
])('%s tells why the daemon refused (%j)', async (member, body, refusal) => {
  daemon.answer = { status: 500, body };
  // The ids and the entry satisfy the renderer rows, so that these get as far as the daemon; the
  // feedback list is asked without input.
  await expect(
    daemon.call(extensionBridge[member], member === 'listFeedback' ? undefined : { ...renderer, entry: 'e' }),
  ).rejects.toMatchObject({ message: refusal });
});

describe('loading an extension', () => {
  // Only an explicit false, bare or as success, counts as not loaded. An empty record and text
  // that isn't JSON both count as loaded.
  it.each([
    ['false', false],
    [{ success: false }, false],
    [{}, true],
    ['done', true],
  ])('that answers %j gives %s', async (body, outcome) => {
    daemon.answer = { body };
    expect(await daemon.call(extensionBridge.loadExtension, 'x')).toBe(outcome);
  });

  it.each([
    [500, 'Failed to load extension (500): down'],
    [404, 'no such call'],
  ])(
    'falls back on the host service after %i and then fails as the one that says more',
    async (status, reason) => {
      daemon.answer = { status, body: 'down' };
      // With the HTTP route refusing, the host service is asked, and its answer is handed on as it
      // is instead of being reduced to true or false.
      daemon.methods.LoadExtensionAsync = () => ({ loaded: true });
      expect(await daemon.call(extensionBridge.loadExtension, 'x')).toEqual({ loaded: true });
      // Now both ways fail. After a 500 the HTTP refusal is reported, because it has the daemon's
      // own reason; after a 404, the error of the host service is.
      daemon.methods.LoadExtensionAsync = () => {
        throw new Error('no such call');
      };
      await expect(daemon.call(extensionBridge.loadExtension, 'x')).rejects.toMatchObject({
        message: reason,
      });
    },
  );
});

describe('the installed extensions', () => {
  const list = () => daemon.call(extensionBridge.listInstalledExtensions);

  it('come in both spellings, in one read for all who ask together', async () => {
    // Snake case input with gaps: the number 7 becomes the id '7', the 3 among the tools is
    // dropped so that the count is 1, and missing fields get their defaults. The result carries
    // camel and snake case names side by side.
    const item = { extension_id: 7, is_active: true, loaded_tools: ['a', 3] };
    daemon.answer = { body: { extensions: [item] } };
    const extension = {
      id: '7',
      name: '',
      version: '0.0.0',
      isActive: true,
      is_active: true,
      toolsCount: 1,
      tools_count: 1,
      description: null,
      author: null,
      path: null,
      loadedTools: ['a'],
      loaded_tools: ['a'],
      loadedSkills: [],
      loaded_skills: [],
      settings: null,
    };
    // Both calls start before either has an answer, and a single request serves them.
    expect(await Promise.all([list(), list()])).toEqual([[extension], [extension]]);
    expect(daemon.requests).toHaveLength(1);
    // The sharing ends with the read: a call made afterwards asks the daemon again, so the result
    // isn't cached.
    await list();
    expect(daemon.requests).toHaveLength(2);
  });

  it('are asked of the host service where the address fails', async () => {
    daemon.answer = { status: 500, body: 'down' };
    daemon.methods.ListInstalledExtensionsAsync = () => ({ extensions: [{ id: 'a' }] });
    expect(await list()).toMatchObject([{ id: 'a' }]);
    // Without the host service method the fallback fails too, and the HTTP refusal is what the
    // caller sees.
    delete daemon.methods.ListInstalledExtensionsAsync;
    await expect(list()).rejects.toThrow('Failed to list installed extensions (500): down');
    // A 404 with no host service method behind it means an empty list, not an error.
    daemon.answer = { status: 404 };
    expect(await list()).toEqual([]);
  });
});

describe('a plugin renderer', () => {
  it('gets its page', async () => {
    const load = () => daemon.call(extensionBridge.loadPluginRendererAsset, { ...renderer, entry: 'a b/c' });
    daemon.answer = { headers: { 'content-type': 'text/html' }, body: ' <p> ' };
    expect(await load()).toEqual({ ...renderer, html: ' <p> ', mime: 'text/html' });
    // Each id is encoded as one segment, but the slash in the entry stays a separator: 'a b/c'
    // becomes a%20b/c.
    expect(daemon.requests).toEqual([['GET /api/v1/plugins/%40a.b/renderers/c%3Ad/assets/a%20b/c?inline=1']]);
    // Blankness is judged on the trimmed text, although the page above came back with its outer
    // spaces intact.
    daemon.answer = { body: ' ' };
    await expect(load()).rejects.toThrow('[PLUGIN_RENDERER_UNAVAILABLE] 渲染器入口内容为空。');
  });

  // Success follows the truthiness of the field, so 1 counts and a missing field doesn't, even
  // where there is an output. An empty body gets a message of its own; the JSON number 5 is a
  // failure without one. toEqual treats a key that is undefined like a missing one.
  it.each([
    ['', { success: false, output: null, errorMessage: 'Empty response from daemon' }],
    [
      { success: 1, errorMessage: null },
      { success: true, output: null },
    ],
    ['5', { success: false, output: null }],
    [
      { output: [1], errorMessage: 'no' },
      { success: false, output: [1], errorMessage: 'no' },
    ],
  ])('gets the outcome of a tool from %j', async (body, outcome) => {
    daemon.answer = { body };
    const run = daemon.call(extensionBridge.invokePluginRendererTool, { ...renderer, toolName: 't' });
    expect(await run).toEqual(outcome);
  });

  it('fails at once without a daemon', async () => {
    // A literal null is rejected as malformed, unlike the 5 above, which still resolves to a
    // failed outcome.
    daemon.answer = { body: 'null' };
    const input = { ...renderer, toolName: 't' };
    await expect(daemon.call(extensionBridge.invokePluginRendererTool, input)).rejects.toThrow(
      '[PLUGIN_RENDERER_INVOKE_FAILED] 守护进程响应格式无效。',
    );
    const { daemonUrl } = daemon.binding.connection;
    // The answer is still the null from before, so the different message shows that the empty
    // address was noticed before any answer was read.
    Object.assign(daemon.binding.connection, { daemonUrl: '' });
    await expect(daemon.call(extensionBridge.invokePluginRendererTool, input)).rejects.toThrow(
      '[PLUGIN_RENDERER_INVOKE_FAILED] 无法连接守护进程，工具未执行。',
    );
    // The binding is shared by the whole file, so the address has to be put back for the cases
    // that run later.
    Object.assign(daemon.binding.connection, { daemonUrl });
  });
});
