import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { providerBridge } from '../../../shared/api/bridge/provider.bridge';
import type { JsonRecord } from '../../../shared/api/json_record';
import { mergeProviderDetails, providerIsLocal } from '../dto/provider_details.dto';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerProviderIpc } from './provider.ipc';

const daemon = new RecordedDaemon();
beforeAll(async () => {
  registerProviderIpc(daemon);
  await daemon.start();
});
afterAll(() => daemon.stop());
beforeEach(() => {
  daemon.requests.length = 0;
  daemon.answer = {};
});

type Member = keyof typeof providerBridge;
const record = { anything: 1 };
const service = 'POST /tessarin.v1.hostservice';
const drivers = '/api/v1/providers/drivers';
const panel = { driverId: '@a.b:c', providerInstanceId: ' p ' };

it.each<[member: Member, input: unknown, line: string, body?: unknown]>([
  ['listProviderDrivers', undefined, `GET ${drivers}`],
  [
    'updateProviderProxy',
    { providerName: ' p ', proxy: ' socks5h://h:1 ' },
    `${service}/ProxyProvider`,
    { providerName: 'p', proxy: 'socks5h://h:1' },
  ],
  [
    'updateProviderProxy',
    { providerName: 'p', proxy: ' ' },
    `${service}/ProxyProvider`,
    { providerName: 'p', proxy: null },
  ],
  [
    'toggleProviderEnabled',
    { providerName: ' p ', enabled: false },
    `${service}/ToggleProvider`,
    { name: ' p ', enabled: false },
  ],
  ['testProviderConnection', record, `${service}/TestProvider`, record],
  ['upsertCustomProvider', record, `${service}/UpsertProvider`, record],
  ['deleteCustomProvider', record, `${service}/DeleteProvider`, record],
  ['getProviderQuota', record, 'POST /api/rpc/provider/quota/get', record],
  ['importLocalCodexAuth', undefined, 'POST /api/rpc/provider/codex/import-local', {}],
  ['migrateLegacySettings', undefined, 'POST /api/rpc/models/settings/migrate-legacy', {}],
  [
    'invokeProviderPanelAction',
    { ...panel, action: ' a ' },
    `POST ${drivers}/%40a.b%3Ac/panel-action`,
    { providerInstanceId: 'p', action: 'a', payload: null },
  ],
])('%s of %j asks the daemon', async (member, input, line, body) => {
  await daemon.call(providerBridge[member], input);
  expect(daemon.requests).toEqual([body === undefined ? [line] : [line, body]]);
});

it.each<[member: Member, input: unknown, refusal: string]>([
  ['updateProviderProxy', { providerName: ' ' }, 'providerName is required'],
  ['updateProviderProxy', { providerName: 'p', proxy: 'h:' }, "Unsupported proxy protocol 'h:'."],
  ['updateProviderProxy', { providerName: 'p', proxy: ' h ' }, "Invalid proxy URL: 'h'"],
  ['toggleProviderEnabled', {}, 'providerName is required'],
  ['loadProviderPanel', { driverId: ' ' }, '[PROVIDER_PANEL_UNAVAILABLE] driverId is required'],
  ['loadProviderPanel', { ...panel, driverId: '..' }, 'must not contain "." or ".." segments'],
  ['invokeProviderPanelAction', panel, '[PROVIDER_PANEL_ACTION_FAILED] action is required'],
])('%s refuses %j', async (member, input, refusal) => {
  await expect(daemon.call(providerBridge[member], input)).rejects.toThrow(refusal);
  expect(daemon.requests).toEqual([]);
});

it.each([
  [{ errorMessage: 'HTTP 401' }, '服务拒绝了所填的密钥，请检查。'],
  [{ errorMessage: 'fetch failed' }, '该地址没有服务应答，请确认地址无误、服务已启动。'],
  [
    { errorMessage: "Unexpected token '<'" },
    '该地址的服务没有给出模型列表。请检查地址；如果地址无误，请手动添加模型。',
  ],
  [{ cause: 'key', errorMessage: 'Fetch failed for the key' }, '服务拒绝了所填的密钥，请检查。'],
  [{ errorMessage: '余额不足' }, '余额不足'],
])('a failed test of a provider, %j, says what to look at', async (answer, errorMessage) => {
  daemon.answer = { body: { success: false, ...answer } };
  const outcome = await daemon.call(providerBridge.testProviderConnection, { name: 'p' });
  expect(outcome).toEqual({ success: false, ...answer, errorMessage });
});

describe('a refusal of the daemon', () => {
  const saved = { success: false, name: 'p', requiresRestart: false };
  const tested = { success: false, latencyMs: 0, models: [] };

  it.each<[member: Member, body: unknown, answer: unknown]>([
    ['listProviderDrivers', 'down', []],
    ['upsertCustomProvider', 'down', { ...saved, errorMessage: 'HTTP 500: down' }],
    ['deleteCustomProvider', { errorMessage: 'in use' }, { ...saved, errorMessage: 'in use' }],
    ['importLocalCodexAuth', { message: 'no file' }, { success: false, errorMessage: 'no file' }],
    ['migrateLegacySettings', '', { success: false, errorMessage: 'HTTP 500' }],
    ['testProviderConnection', 'down', { ...tested, errorMessage: '[PROVIDER_DISCOVERY_FAILED] HTTP 500' }],
  ])('is an answer of %s (%j)', async (member, body, answer) => {
    daemon.answer = { status: 500, body };
    expect(await daemon.call(providerBridge[member], { name: 'p' })).toEqual(answer);
  });

  it.each<[member: Member, body: unknown, refusal: string]>([
    ['toggleProviderEnabled', 'down', 'HTTP 500'],
    ['getProviderQuota', 'down', 'Failed to query provider quota (500): down'],
    ['getProviderDetails', 'down', '[PROVIDER_LIST_FAILED] 无法读取供应商配置，请重试。'],
    ['loadProviderPanel', { message: 'gone' }, '[PROVIDER_PANEL_UNAVAILABLE] gone'],
  ])('fails %s (%j)', async (member, body, refusal) => {
    daemon.answer = { status: 500, body };
    await expect(daemon.call(providerBridge[member], { ...panel, providerName: 'p' })).rejects.toMatchObject({
      message: refusal,
    });
  });
});

it('gets a panel, unless it is too large', async () => {
  const load = () => daemon.call(providerBridge.loadProviderPanel, { ...panel, entry: 'a b' });
  daemon.answer = { headers: { 'content-type': 'text/html' }, body: '<p>' };
  expect(await load()).toEqual({ entry: 'a b', contentType: 'text/html', html: '<p>' });
  expect(daemon.requests).toEqual([
    [`GET ${drivers}/%40a.b%3Ac/panel-asset?providerInstanceId=p&entry=a%20b`],
  ]);
  daemon.answer = (_line, response) => {
    response.writeHead(200, { 'content-length': 8 * 1024 * 1024 + 1 });
    response.write('x');
    return undefined;
  };
  await expect(load()).rejects.toThrow('[PROVIDER_PANEL_UNAVAILABLE] 面板响应体积超出上限。');
});

it('asks for the providers first and does without their drivers', async () => {
  daemon.answer = (line) => (line.startsWith('POST') ? { body: { items: [{ name: 'a' }] } } : { body: 'no' });
  expect(await daemon.call(providerBridge.getProviderDetails)).toMatchObject([{ name: 'a', type: 'custom' }]);
  expect(daemon.requests).toEqual([[`${service}/ListProviders`, {}], [`GET ${drivers}`]]);
});

it('joins a provider with its driver and hides its keys', () => {
  const listed = {
    name: 'Alpha',
    driverKey: ' Acme ',
    baseUrl: 'https://acme.example/v1',
    modelObjects: [{ id: 'a', category: 'text' }],
    models: ['a', 'b', ''],
    accounts: [
      { id: 'one', key: 'secret', enabled: true, authType: 'basic' },
      { accountId: 'two', maskedKey: ' k… ' },
      {},
    ],
  };
  const others = [null, { name: ' alpha ' }, { name: '' }];
  const knownDrivers = [
    { id: 'x', aliases: ['ALPHA'], quotaTool: 'q', groupCategory: 'vendor', extensionPackage: '@x.y' },
    { driverKey: 'acme' },
  ];
  expect(mergeProviderDetails([listed, ...others], knownDrivers)).toEqual([
    {
      name: 'Alpha',
      displayName: null,
      type: 'acme',
      providerType: 'acme',
      driverKey: 'acme',
      extensionPackage: '@x.y',
      protocols: [],
      baseUrl: 'https://acme.example/v1',
      models: ['a', 'b'],
      modelObjects: [{ id: 'a', category: 'text' }, { id: 'b' }],
      credentialStatus: 'configured',
      loginStatus: null,
      authType: 'api_key',
      supportsDeviceFlow: false,
      isCustom: true,
      enabled: true,
      routingStrategy: null,
      supportsQuota: true,
      isLocal: false,
      groupCategory: 'vendor',
      accounts: [
        { accountId: 'one', maskedKey: 'sk-••••', enabled: true },
        { accountId: 'two', maskedKey: ' k… ' },
      ],
    },
  ]);
});

it.each<[listed: JsonRecord, driver: JsonRecord, outcome: JsonRecord]>([
  [
    { type: ' Official ' },
    {},
    { type: 'official', driverKey: undefined, officialProvider: 'p', isCustom: false },
  ],
  [{ officialProvider: '' }, {}, { type: 'official', officialProvider: 'p' }],
  [
    { accounts: [{ id: 'a', key: 'k', enabled: false }] },
    {},
    { credentialStatus: 'not_configured', authType: 'none', loginStatus: null },
  ],
  [{}, { authType: 'oauth' }, { authType: 'oauth', loginStatus: 'not_logged_in', supportsDeviceFlow: true }],
  [{ credentialStatus: 'expired' }, { authType: 'oauth' }, { loginStatus: 'login_expired' }],
  [{ key: 'k' }, {}, { credentialStatus: 'configured', authType: 'api_key' }],
  [{ enabled: false, isLocal: true }, {}, { enabled: false, isLocal: true }],
  [
    {
      modelObjects: [
        { id: 'a', protocol: 'gemini' },
        { id: 'a', wireProtocol: 'runninghub' },
        { id: 'a', protocol: 'gemini', category: 'text' },
      ],
      models: ['a'],
    },
    {},
    {
      models: ['a'],
      modelObjects: [
        { id: 'a', protocol: 'gemini' },
        { id: 'a', wireProtocol: 'runninghub' },
      ],
    },
  ],
])('reads the provider %j with the driver %j', (listed, driver, outcome) => {
  const [merged] = mergeProviderDetails([{ name: 'P', ...listed }], [{ id: 'p', ...driver }]);
  expect(merged).toMatchObject(outcome);
});

it('knows a provider on this computer by its address', () => {
  const addresses = [
    'http://127.0.0.1:80/v1',
    'http://[::1]:80',
    'localhost:80',
    'http://localhost.example',
    '',
  ];
  expect(addresses.map((address) => providerIsLocal({}, address))).toEqual([true, true, true, false, false]);
});

it.each<[answer: JsonRecord, result: JsonRecord]>([
  [
    { ok: false, error: ' no ' },
    { success: false, errorMessage: 'no' },
  ],
  [{ success: false }, { success: false, errorMessage: '未能从本机 ~/.codex/auth.json 导入' }],
  [
    { auth: { email: 'e', tokens: { access_token: ' t ', account_id: 'a' } } },
    { success: true, accountId: 'a', alias: 'e', key: 't', maskedKey: 'token ••••', authType: 'oauth' },
  ],
  [{ account: { apiKey: 'k' } }, { success: true, key: 'k', maskedKey: 'sk-••••', authType: 'api_key' }],
  [{ account: { authType: 'api_key' } }, { success: true, authType: 'api_key' }],
])('reads the local sign-in in %j', async (answer, result) => {
  daemon.answer = { body: answer };
  expect(await daemon.call(providerBridge.importLocalCodexAuth)).toEqual(result);
});
