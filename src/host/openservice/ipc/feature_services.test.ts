import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startDaemon, type TestDaemon } from '../../../daemon/testing/start_daemon';
import { cutloomBridge } from '../../../shared/api/bridge/cutloom.bridge';
import { extensionBridge } from '../../../shared/api/bridge/extension.bridge';
import { mobileBridge } from '../../../shared/api/bridge/mobile.bridge';
import { providerBridge } from '../../../shared/api/bridge/provider.bridge';
import { taskBridge } from '../../../shared/api/bridge/task.bridge';
import { teamBridge } from '../../../shared/api/bridge/team.bridge';
import { triggerBridge } from '../../../shared/api/bridge/trigger.bridge';
import { recordOf } from '../../../shared/api/json_record';
import { createConnectRpcChannel } from '../../call/connect_rpc/connect_rpc_channel';
import { createTestBinding, createTestGate, createTestRpc } from '../testing/test_binding';
import { registerCutloomIpc } from './cutloom.ipc';
import { registerExtensionIpc } from './extension.ipc';
import { registerMobileIpc } from './mobile.ipc';
import { registerProviderIpc } from './provider.ipc';
import { registerTaskIpc } from './task.ipc';
import { registerTeamIpc } from './team.ipc';
import { registerTriggerIpc } from './trigger.ipc';

const bridge = {
  ...cutloomBridge,
  ...extensionBridge,
  ...mobileBridge,
  ...providerBridge,
  ...taskBridge,
  ...teamBridge,
  ...triggerBridge,
};

const gate = createTestGate();
let daemon: TestDaemon;

beforeAll(async () => {
  daemon = await startDaemon();
  const channel = createConnectRpcChannel({
    endpoint: daemon.endpoint,
    accessToken: () => '',
    onHubEvent() {},
    onReconnecting() {},
    onReconnected() {},
    onClose() {},
  });
  const rpc = { ...createTestRpc({}), requireHub: async () => channel };
  for (const register of [
    registerCutloomIpc,
    registerExtensionIpc,
    registerMobileIpc,
    registerProviderIpc,
    registerTaskIpc,
    registerTeamIpc,
    registerTriggerIpc,
  ]) {
    register({ gate, rpc });
  }
});
afterAll(() => daemon.kill());
beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

const ask = (member: keyof typeof bridge, input?: unknown): Promise<unknown> =>
  gate.request(createTestBinding({ connection: daemon.endpoint }), bridge[member].channel, input);

/** Enough for the host to pass every request on; only the daemon finds that nothing of it exists. */
const names = ['docId', 'goalId', 'path', 'fromPath', 'newName', 'execId', 'pluginId', 'rendererId', 'entry'];
names.push('teamId', 'toolName', 'driverId', 'providerInstanceId', 'action', 'providerName', 'feedbackId');
names.push('resolution', 'bindCode', 'id');
const record = {
  ...Object.fromEntries(names.map((name) => [name, 'x'])),
  status: 'active',
  targetVersion: 1,
  enabled: true,
  files: [{ name: 'x', bytes: new Uint8Array(1) }],
};
const takesId =
  /^list(Teams|TeamSchedules|TeamConnectors)$|^(get|delete)EventSource$|^(delete|toggle|fire)Trigger$/;

test('the stand-in daemon knows every call of the feature handlers', async () => {
  const members = Object.keys(bridge) as (keyof typeof bridge)[];
  const answers = members.map(async (member) => {
    const input = member === 'listTasks' ? {} : takesId.test(member) ? 'x' : record;
    return `${member}: ${await ask(member, input).catch((error: Error) => error.message)}`;
  });
  // The daemon ends its complaint about a missing member with a full stop; the host does without.
  const isUnserved = (answer: string) => /has no (GET|POST|method) |is required$|: Invalid /.test(answer);
  expect((await Promise.all(answers)).filter(isUnserved)).toEqual([]);
});

test('a provider keeps its key, which no page ever gets', async () => {
  const account = { accountId: 'a', alias: 'mine' };
  await ask('upsertCustomProvider', { name: 'Lab', accounts: [{ ...account, key: 'sk-secret' }] });
  expect(await ask('upsertCustomProvider', { name: 'Lab', accounts: [account], enabled: false })).toEqual({
    success: true,
    name: 'Lab',
    requiresRestart: false,
  });
  const providers = await ask('getProviderDetails');
  expect(providers).toMatchObject([
    { name: 'Scripts', type: 'official' },
    { name: 'Lab', enabled: false, accounts: [{ ...account, maskedKey: '••••' }] },
  ]);
  expect(JSON.stringify(providers)).not.toContain('sk-secret');
  const config = join(daemon.dataDir, 'plugin/datas/@tessarin.core/config.json');
  expect(readFileSync(config, 'utf8')).toContain('sk-secret');
});

test('an extension comes from a folder, shows its page and keeps its form', async () => {
  const source = join(daemon.dataDir, 'notes');
  const [loadTool, saveTool] = ['@x.notes:robots.list', '@x.notes:robots.save'];
  const renderer = { id: '@x.notes:page', entry: 'page.html' };
  const settings = { loadTool, saveTool, statePath: '/robots' };
  mkdirSync(source);
  writeFileSync(join(source, 'page.html'), '<p>notes</p>');
  writeFileSync(
    join(source, 'manifest.json'),
    JSON.stringify({ id: '@x.notes', version: '1.0.0', renderers: [renderer], settings }),
  );
  await expect(ask('previewExtensionBundle', { source: '@x.notes@1.0.0' })).rejects.toThrow(
    'folders with a manifest.json',
  );
  const { previewId } = recordOf(await ask('previewExtensionBundle', { source }));
  expect(await ask('installExtensionBundle', { previewId })).toMatchObject({ success: true });
  const bundles = await ask('listExtensionBundles');
  expect(bundles).toContainEqual(expect.objectContaining({ bundleId: '@x.notes', selected: true }));
  expect(await ask('listInstalledExtensions')).toMatchObject([
    { id: '@tessarin.core', isActive: true },
    { id: '@x.notes', version: '1.0.0', settings },
  ]);

  const page = { pluginId: '@x.notes', rendererId: renderer.id };
  expect(await ask('loadPluginRendererAsset', { ...page, entry: 'page.html' })).toMatchObject({
    html: '<p>notes</p>',
    mime: 'text/html; charset=utf-8',
  });
  const robots = [{ appId: 'a', appSecret: 'hush' }];
  const kept = { success: true, output: { robots: [{ id: 'a', appId: 'a', hasAppSecret: true }] } };
  expect(await ask('runTool', { tool: saveTool, arguments: { robots } })).toEqual(kept);
  expect(await ask('runTool', { tool: loadTool })).toEqual(kept);
  expect(await ask('unloadExtension', '@x.notes')).toBe(true);
  expect(await ask('runTool', { tool: loadTool })).toMatchObject({ success: false });
});

test('a trigger sends its prompt, and the task that comes of it is kept', async () => {
  const trigger = recordOf(
    await ask('createTrigger', {
      name: 'Paint',
      targetScope: 'assistant',
      prompt: 'background',
      scheduleType: 'daily',
      dailyTime: '09:30',
      timeZoneId: 'Asia/Shanghai',
    }),
  );
  expect(new Date(Number(trigger.nextTriggerAtUnixMs)).toISOString()).toMatch(/T01:30:00.000Z$/);
  expect(await ask('toggleTrigger', trigger.id)).toMatchObject({ enabled: false, nextTriggerAtUnixMs: 0 });
  expect(await ask('fireTrigger', trigger.id)).toMatchObject({ lastTriggerAtUnixMs: expect.any(Number) });
  const [task] = await vi.waitFor(
    async () => {
      const { items } = recordOf(await ask('listTasks', { spaceId: 'space_default', status: 'completed' }));
      expect(items).toMatchObject([{ result: { artifacts: [{ name: 'landscape.png' }] } }]);
      return Array.isArray(items) ? items : [];
    },
    { timeout: 30_000, interval: 200 },
  );
  expect(await ask('getTask', { taskId: task.taskId })).toEqual(task);
});
