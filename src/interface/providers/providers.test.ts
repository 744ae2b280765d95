/*
 * Checks the rules behind the provider screens without rendering them: quotas, accounts, drivers,
 * models, workflow mappings and capability items. Most cases start from `record` and compare the
 * plain data that comes out. Where the code reads or saves, the test passes in its own functions
 * and keeps the stored state in a local variable, so a save can be followed by reading back what
 * it left.
 */
import { describe, expect, it, vi } from 'vitest';
import type {
  ProviderModelObject,
  ProviderQuota,
  ProviderRecord,
  ProviderTestResult,
} from '../../shared/api/provider_records';
import { buildProviderModelObjects } from '../models/provider_model_objects';
import { createAccountQuotas } from './account_quotas';
import type { CapabilityItem } from './capability_item';
import { snapshotToCapabilityItems } from './capability_items';
import { capabilityPackageOf, normalizeCapabilityRef } from './capability_refs';
import { addManualModel, mergeDiscoveredModels, withStoredModels } from './model_catalog';
import { createModelDiscovery } from './model_discovery';
import { buildNewProvider, describeNewProvider } from './new_provider';
import {
  addImportedAccount,
  addKeyAccount,
  editableProviderAccounts,
  providerAccountsForSave,
  removeAccount,
} from './provider_accounts';
import {
  describeProviderDriver,
  presetModelsOfDriver,
  providerGroupCategory,
  toProviderDriverPresets,
} from './provider_presets';
import { describeAccountCount, formatQuotaLabel } from './quota_texts';
import { mergeWorkflowMapping, saveProviderModelMapping, validateWorkflowMapping } from './workflow_mapping';

/**
 * A provider that is switched on and has no models and no credential. `changes` is spread last, so
 * a case names only the fields it is about.
 */
const record = (changes: Partial<ProviderRecord> = {}) =>
  ({
    name: 'gateway',
    displayName: 'Gateway',
    protocols: ['openai-compatible'],
    models: [],
    modelObjects: [],
    credentialStatus: 'not_configured',
    authType: 'none',
    loginStatus: null,
    enabled: true,
    ...changes,
  }) as ProviderRecord;

describe('quotas', () => {
  // Known phrases in an error message are recognised in any case, "socket closed" falls back to
  // the general failure text, and a message that is already Chinese is shown as it is.
  it.each<[ProviderQuota, string]>([
    [{ supportStatus: 'unsupported' }, '暂不支持余额接口'],
    [{ supportStatus: 'error', statusMessage: 'Account NOT FOUND' }, '未找到供应商'],
    [{ supportStatus: 'error', statusMessage: 'login has expired' }, '登录已过期'],
    [{ supportStatus: 'error', statusMessage: 'no enabled account' }, '未配置密钥'],
    [{ supportStatus: 'error', statusMessage: 'socket closed' }, '额度读取失败'],
    [{ supportStatus: 'error', statusMessage: '余额服务维护中' }, '余额服务维护中'],
    [{ balance: { credits: 1234.56 } }, '1,234.6 credits'],
    [{ balance: { credits: 0, unit: 'points' } }, '0.0 points'],
    [{ balance: { credits: Number.NaN, remainPoint: 12_000, cashBalance: 3.5 } }, '12,000 币 (¥3.5)'],
    [
      { balance: { totalBalance: 20, currency: 'usd ' }, shortTermWindow: { remainingPercent: 5 } },
      '$20 USD',
    ],
    [{ balance: { totalBalance: '20', currency: 'CNY' } }, '20 CNY'],
    [{ weeklyWindow: { remainingPercent: 42 } }, '剩余 42%'],
    [{ monthlyWindow: { remainingPercent: 100 / 3 } }, '剩余 33.3%'],
    [{ shortTermWindow: {}, weeklyWindow: { remainingPercent: 80 } }, '额度读取失败'],
  ])('%j reads %s', (quota, label) => {
    // Rounding goes to one decimal: 1234.56 reads 1,234.6 and 100 / 3 reads 33.3%. Credits that
    // aren't a number give way to points, and a balance goes before a window. An empty short-term
    // window is not replaced by the weekly 80%; the label then tells of a failure.
    expect(formatQuotaLabel(quota, { loading: false, supportsQuota: true })).toBe(label);
  });

  it('of each account are read once, and all again when asked for', async () => {
    const read = vi.fn(async ({ accountId = '' }) => {
      // Account b fails so that its error can be seen to stay in its own entry, while a keeps its
      // balance.
      if (accountId === 'b') throw new Error('no enabled account');
      return { accountQuotas: [{ accountId, balance: { credits: 1 } }] };
    });
    const { quotas, refresh } = createAccountQuotas(read);
    const [a, b] = [{ accountId: 'a' }, { accountId: 'b' }];
    refresh('gateway', [a], 0);
    // The last argument numbers the round. It is still 0, so a isn't read again and b makes the
    // second call.
    refresh('gateway', [a, b], 0);
    // The failing read settles later than `refresh` returns, so the entries are compared only once
    // b has stopped loading.
    await vi.waitFor(() => expect(quotas.get().b?.isLoading).toBe(false));
    expect([
      read.mock.calls.length,
      quotas.get().a?.quota?.balance,
      quotas.get().b?.quota?.supportStatus,
    ]).toEqual([2, { credits: 1 }, 'error']);
    // A new round number reads both accounts again, 2 + 2 = 4 calls. They are counted without
    // waiting, so the reads must start within `refresh` itself.
    refresh('gateway', [a, b], 1);
    expect(read).toHaveBeenCalledTimes(4);
  });
});

describe('accounts', () => {
  // Two accounts without any credential still read as lacking a key, and a configured provider
  // without an account list counts as having one. A local provider needs no key at all.
  it.each<[Partial<ProviderRecord>, string]>([
    [{ isLocal: true }, '本地免密'],
    [{}, '未配置密钥'],
    [{ accounts: [{ accountId: 'a' }, { accountId: 'b' }] }, '未配置密钥'],
    [{ credentialStatus: 'configured' }, '1 个账号'],
  ])('of %j are told as %s', (changes, text) => {
    expect(describeAccountCount(record(changes))).toBe(text);
  });

  it('send new keys only, and never a mask', () => {
    // A provider without an account list gets one account made from its own name. That account is
    // enabled even though the provider is switched off: the two flags are independent.
    const [first] = editableProviderAccounts(record({ authType: 'api_key', enabled: false }));
    // The four things a key field may hold: a new key with spaces around it, the mask of this
    // account, a mask in another style, and nothing. The index becomes the id, so each result can
    // be told apart.
    const keys = [' sk-new ', 'sk-••••', 'sk-***', ''].map((key, index) => ({
      accountId: `${index}`,
      maskedKey: 'sk-••••',
      key,
    }));
    expect(first).toMatchObject({
      accountId: 'default',
      alias: 'Gateway',
      maskedKey: 'sk-••••',
      enabled: true,
      preferred: true,
    });
    // Only the first key is sent, and trimmed. `toEqual` treats an undefined `key` like a missing
    // one, so either would pass here.
    expect(providerAccountsForSave(keys)).toEqual([
      { accountId: '0', key: 'sk-new' },
      { accountId: '1' },
      { accountId: '2' },
      { accountId: '3' },
    ]);
  });

  it('have ids of their own and always a preferred one', () => {
    const two = addKeyAccount(addKeyAccount([], 'A', 'k'), 'B', 'k');
    // The preferred account is the one removed, so the remaining one has to take over that role.
    const rest = removeAccount(two, 'account-1');
    expect(rest).toMatchObject([{ accountId: 'account-2', preferred: true, isDefault: true }]);
    // One account is left, but its id is account-2. Counting the accounts would give that number a
    // second time, so the new id must be account-3.
    expect(addKeyAccount(rest, 'C', 'k').map(({ accountId }) => accountId)).toEqual([
      'account-2',
      'account-3',
    ]);
    // The id has spaces around it, which must be gone before it is compared or stored.
    const imported = { success: true, accountId: ' me ', key: 'k', authType: 'oauth' } as const;
    // Importing the same account again updates it: two accounts plus one import stay three, and
    // the newer key replaces the earlier one.
    const again = addImportedAccount(addImportedAccount(two, imported), { ...imported, key: 'newer' });
    expect(again).toHaveLength(3);
    // `two` already has a preferred account, so an imported one must not claim that role.
    expect(again[2]).toMatchObject({
      accountId: 'me',
      key: 'newer',
      maskedKey: 'token ••••',
      preferred: false,
    });
  });
});

describe('drivers', () => {
  // The rows follow the order of the rules: an extension's package beats a known vendor id, an
  // unknown category is ignored, and the core package is recognised with a dot as well as with a
  // slash. An id that nothing is known about ends up with the plugins.
  it.each<[Parameters<typeof providerGroupCategory>[0], string]>([
    [{ id: 'openai', extensionPackage: '@dravent.allinone' }, 'plugin'],
    [{ id: 'codex', extensionPackage: '@tessarin.core', groupCategory: 'official' }, 'vendor'],
    [{ id: 'codex', extensionPackage: '@tessarin/core' }, 'vendor'],
    [{ id: 'pellmora', extensionPackage: '@tessarin.core' }, 'plugin'],
    [{ id: 'x', groupCategory: ' Local' }, 'local'],
    [{ id: 'ollama' }, 'local'],
    [{ id: 'x', isLocal: true }, 'local'],
    [{ id: 'x' }, 'plugin'],
  ])('%j is listed under %s', (preset, group) => expect(providerGroupCategory(preset)).toBe(group));

  // There is no `driverKey`, so the package has to be read out of the id. The blank protocol, the
  // id repeated in another case and the empty id are there to be skipped.
  const [clips] = toProviderDriverPresets([
    {
      id: '@acme.video:clips',
      name: 'Clips',
      aliases: ['Acme'],
      capabilities: ['video'],
      defaultProtocols: [' ', 'kie'],
      defaultBaseUrl: 'https://clips.example.com',
      fixedBaseUrl: true,
      presetModels: [
        { id: ' H3 ' },
        { id: 'h3' },
        { id: 'say', category: 'TTS', wireProtocol: 'voice' },
        { id: '' },
      ],
    },
  ]);
  // Narrows the type for the cases below, as a destructured element may be undefined.
  if (!clips) throw new Error('There is a driver.');

  it('bring models along and serve providers by key, name or alias', () => {
    expect(clips.extensionPackage).toBe('@acme.video');
    // "H3" declares neither protocol nor category, so it takes the first default that isn't blank
    // and the driver's single capability. "say" keeps its own protocol and is filed under audio.
    expect(presetModelsOfDriver(clips)).toEqual([
      { id: 'H3', protocol: 'kie', displayName: 'H3', category: 'video' },
      { id: 'say', protocol: 'voice', displayName: 'say', category: 'audio' },
    ]);
    // Matches by type in another case, then by name through the alias. The last is a driver key
    // that no preset has.
    const labels = [{ type: '@ACME.video:clips' }, { name: 'acme' }, 'nothing'].map(
      (provider) => describeProviderDriver(provider, [clips]).label,
    );
    expect(labels).toEqual(['Clips', 'Clips', '自定义']);
  });

  it('make a new provider whole', () => {
    // A blank alias gives way to the provider's name, and the typed address to the driver's fixed
    // one.
    const form = { groupName: ' 我的 剪辑 ', accountAlias: ' ', baseUrl: 'https://elsewhere', apiKey: '' };
    expect(buildNewProvider(form, clips)).toMatchObject({
      name: '我的 剪辑',
      baseUrl: 'https://clips.example.com',
      models: ['H3', 'say'],
      accounts: [{ accountId: '我的 剪辑', authType: 'api_key', preferred: true }],
    });
    // `toMatchObject` lets additional properties pass, so their absence is checked in the
    // serialised text: an empty key field must not leave an empty key behind.
    expect(JSON.stringify(buildNewProvider(form, clips))).not.toMatch(/"key"|maskedKey/);
    // The name isn't plain ASCII, so the id holds it percent-encoded. The status asks for a key
    // because none was typed.
    expect(describeNewProvider(form, clips)).toMatchObject({
      id: `app-model-backend-${encodeURIComponent('我的 剪辑')}`,
      providerType: '视频生成 (Video)',
      statusText: '待授权 · 需输入 API Key',
    });
  });
});

describe('models of a provider', () => {
  // One entry for each origin: found earlier, added by hand, and two without a `source`, of which
  // "legacy" names its protocol only in `wireProtocol`.
  const existing: ProviderModelObject[] = [
    { id: 'old', protocol: 'openai-compatible', source: 'discovered' },
    { id: 'mine', protocol: 'gemini', source: 'manual' },
    { id: 'legacy', wireProtocol: 'anthropic', label: 'kept' },
    { id: 'gone', protocol: 'anthropic' },
  ];

  it('follow what the service lists, but for those added by hand', () => {
    const provider = record({ modelObjects: existing });
    const upstream = [{ id: 'legacy', ownedBy: 'openai', category: ' ' }, { id: 'new' }];
    // "old" was discovered and is no longer listed, so it goes. "gone" isn't listed either, but
    // nothing says that it was discovered, so it stays. "legacy" keeps its label, takes over its
    // owner and ignores the blank category. Entries that are listed come first, followed by those
    // that are merely kept.
    expect(mergeDiscoveredModels(provider, ['legacy', 'mine', 'new'], upstream)).toEqual({
      models: ['legacy', 'new', 'mine', 'gone'],
      protocols: ['openai-responses', 'openai-compatible', 'gemini', 'anthropic'],
      modelObjects: [
        {
          id: 'legacy',
          wireProtocol: 'anthropic',
          label: 'kept',
          ownedBy: 'openai',
          protocol: 'openai-responses',
          source: 'discovered',
        },
        { id: 'new', protocol: 'openai-compatible', source: 'discovered' },
        existing[1],
        existing[3],
      ],
    });
  });

  it('stay under each of their protocols, whatever is saved', () => {
    // The same id three times: an entry is identified by id and protocol together, and merging by
    // id alone would lose two of them.
    const both: ProviderModelObject[] = [
      { id: 'gpt-4o', protocol: 'openai-compatible', category: 'text', source: 'discovered' },
      { id: 'gpt-4o', protocol: 'openai-responses', category: 'text', source: 'discovered' },
      { id: 'gpt-4o', protocol: 'runninghub', category: 'video', source: 'manual', workflowId: 'w' },
    ];
    const provider = record({ modelObjects: both });
    const added = { modelId: 'new', category: 'text', protocol: 'gemini' } as const;
    // The id is selected, but no RunningHub entry is, which is what separates the third entry from
    // the first two below.
    const selection = {
      selectedIds: ['gpt-4o'],
      existingObjects: both,
      providerProtocols: [],
      runningHub: [],
    };
    const found = mergeDiscoveredModels(provider, ['gpt-4o'], []);
    // The list of ids names the model once, although it has three entries.
    expect([found.models, found.modelObjects]).toEqual([['gpt-4o'], both]);
    expect(addManualModel(provider, added).modelObjects.slice(0, 3)).toEqual(both);
    // Adding the same id under a further protocol must leave the three entries as they are and in
    // their places.
    expect(addManualModel(provider, { ...added, modelId: 'gpt-4o' }).modelObjects.slice(0, 3)).toEqual(both);
    // The workflow entry is left out because `runningHub` is empty, even though its id is among
    // the selected ones.
    expect(buildProviderModelObjects(selection).modelObjects).toEqual(both.slice(0, 2));
  });

  it('take one added by hand, once for each protocol', () => {
    const provider = record({ models: ['old'], modelObjects: existing });
    const add = (modelId: string, protocol: string) =>
      addManualModel(provider, { modelId, category: 'audio', protocol });
    expect(() => add('', 'x')).toThrow('请填写模型 ID。');
    expect(() => add('x', '')).toThrow('请先选择或填写接口协议。');
    const addLegacy = (category: 'image' | 'text') =>
      addManualModel(provider, { modelId: 'legacy', category, protocol: 'anthropic' });
    // "legacy" is found through its `wireProtocol`, and without a category it counts as text.
    // Adding it as text would therefore repeat it, whereas adding it as an image is accepted.
    expect(() => addLegacy('text')).toThrow('该模型与协议已在目录中。');
    const asImage = addLegacy('image');
    expect(asImage.modelObjects.map(({ id, category }) => [id, category])).toContainEqual([
      'legacy',
      'image',
    ]);
    const { models, protocols, modelObjects } = add('legacy', 'kie');
    // Ids and protocols extend the lists of the provider itself, ["old"] and
    // ["openai-compatible"], and are not collected from the model objects.
    expect([models, protocols]).toEqual([
      ['legacy', 'old'],
      ['openai-compatible', 'kie'],
    ]);
    // Stands where "legacy" stood. The label is kept, but both protocol fields must say "kie", or
    // the earlier `wireProtocol` would contradict the new protocol.
    expect(modelObjects[2]).toEqual({
      id: 'legacy',
      label: 'kept',
      protocol: 'kie',
      wireProtocol: 'kie',
      category: 'audio',
      source: 'manual',
    });
  });

  // After the title, each row gives the answer of the service, the edits made while that answer is
  // under way, the error expected and how often the models are announced.
  it.each<[string, ProviderTestResult, Partial<ProviderRecord>, errorText: string, announced: number]>([
    ['takes over what is found', { success: true, latencyMs: 1, models: ['new'] }, {}, '', 1],
    [
      'tells why the service refuses',
      { success: false, latencyMs: 1, errorMessage: 'HTTP 401' },
      {},
      'HTTP 401',
      0,
    ],
    [
      'drops an answer for an earlier address',
      { success: true, latencyMs: 1, models: ['new'] },
      { baseUrl: 'https://b' },
      '',
      0,
    ],
    [
      'notices models that are not stored',
      { success: true, latencyMs: 1, models: ['lost'] },
      {},
      '模型目录未能完成保存并读回，请重新加载后重试。',
      0,
    ],
  ])('%s', async (_, result, edits, errorText, announced) => {
    // `edited` is what the form holds and `stored` what a later read returns; the two move
    // independently, as they do while someone is typing.
    let edited = record();
    let stored = record();
    const announceProviderModels = vi.fn();
    const discovery = createModelDiscovery({
      getProvider: () => edited,
      getTypedKey: () => 'sk-new',
      testProviderConnection: async ({ key }) => {
        expect(key).toBe('sk-new');
        // The edit arrives before the answer does. In the row with a changed address, the answer
        // belongs to the earlier one and must have no effect.
        edited = record(edits);
        return result;
      },
      upsertCustomProvider: async ({ modelObjects = [] }) => {
        // The save reports success but drops "lost", so the gap can be noticed only by reading the
        // provider back.
        stored = record({ modelObjects: modelObjects.filter(({ id }) => id !== 'lost') });
        return { success: true, requiresRestart: false };
      },
      getProviderDetails: async () => [stored],
      announceProviderModels,
      onDiscovered: () => {},
      onSaved: () => {},
    });
    await discovery.discover();
    // The phase must be null again on every path, including the dropped answer, or the button
    // would stay disabled.
    expect(discovery.state.get()).toEqual({ phase: null, errorText, noticeText: '' });
    expect(announceProviderModels).toHaveBeenCalledTimes(announced);
  });
});

it('adds a model to those that another window has added meanwhile', async () => {
  const theirs = { id: 'theirs', protocol: 'openai-compatible' };
  const stored = record({ models: ['theirs'], modelObjects: [theirs] });
  // The record passed in has no models, as in a window that loaded before the other one saved.
  // Adding to it directly would save a list without "theirs".
  const latest = await withStoredModels({ getProviderDetails: async () => [stored] }, record());
  const added = addManualModel(latest, { modelId: 'mine', category: 'text', protocol: 'openai-compatible' });
  expect(added.models).toEqual(['mine', 'theirs']);
});

describe('workflows behind models', () => {
  const mapping = { param: 'prompt', nodeId: '6', fieldName: 'text' };
  // The spaces are deliberate: the saved mapping is expected with "42" and "prompt", both trimmed.
  const config = { workflowId: ' 42 ', parameterMappings: [{ ...mapping, param: ' prompt ' }] };

  // Each row passes the checks that the rows before it fail. Entries are counted from 1 in the
  // messages, so the one at index 1 is called the second, and a blank `nodeId` counts as missing.
  it.each([
    [{ parameterMappings: [] }, 'workflowId 不能为空。'],
    [{ workflowId: '1' }, 'parameterMappings 必须是数组。'],
    [{ workflowId: '1', parameterMappings: [] }, '至少需要一条参数映射。'],
    [{ workflowId: '1', parameterMappings: [mapping, 3] }, '第 2 条映射格式无效。'],
    [
      { workflowId: '1', parameterMappings: [mapping, { ...mapping, nodeId: ' ' }] },
      '第 2 条映射缺少 param/nodeId/fieldName。',
    ],
  ])('refuse %j', (broken, message) => expect(() => validateWorkflowMapping(broken)).toThrow(message));

  it('need to know which protocol is meant', () => {
    const twice = [
      { id: 'm', protocol: 'a' },
      { id: 'm', protocol: 'b' },
    ];
    const merge = (modelObjects: ProviderModelObject[], protocols: string[], protocol?: string) =>
      mergeWorkflowMapping({ modelObjects, protocols }, [], { modelId: 'm', protocol, config }).modelObjects;
    // Two entries share the id and no protocol is named, so writing to either would be a guess.
    expect(() => merge(twice, [])).toThrow('该模型存在多个协议条目，无法确定写入目标。');
    // Without an entry the provider's protocols have to decide, and two of them can't.
    expect(() => merge([], ['a', 'b'])).toThrow('该模型缺少线缆协议，请先在模型配置中补齐协议。');
    // Once "b" is named, the workflow goes to the second entry, and the order of the two stays the
    // same.
    expect(merge(twice, [], 'b')).toMatchObject([{ protocol: 'a' }, { protocol: 'b', workflowId: '42' }]);
  });

  it('are saved with their model and read back', async () => {
    // Saved below as "gateway", so the provider has to be found regardless of case. Its single
    // protocol is what the new model gets.
    let provider = record({ name: 'Gateway', protocols: ['runninghub'] });
    const save = (spoil: string) =>
      saveProviderModelMapping(
        'gateway',
        { modelId: 'm', config },
        {
          loadProviders: async () => [provider],
          saveProvider: async ({ modelObjects = [], ...changes }) => {
            // Appends `spoil` to the stored id: with "?" the read gives "42?" where "42" was sent,
            // which must be noticed.
            const stored = modelObjects.map((entry) => ({
              ...entry,
              workflowId: `${entry.workflowId}${spoil}`,
            }));
            // Replaces what `loadProviders` returns, so the next read sees this save.
            provider = {
              ...provider,
              ...changes,
              modelObjects: stored,
              accounts: undefined,
              proxy: undefined,
            };
            return { success: true, requiresRestart: false };
          },
          presetModels: [{ id: 'm', displayName: 'Model', category: 'video' }],
        },
      );
    await expect(save('?')).rejects.toThrow('保存后读回不一致，请刷新后确认。');
    // The refused save has already changed `provider`, so the second attempt needs a new one to
    // begin with.
    provider = record({ name: 'Gateway', protocols: ['runninghub'] });
    const { providers } = await save('');
    // The provider had no such model before: name and category come from the preset, the workflow
    // from the trimmed config.
    expect(providers[0]).toMatchObject({
      models: ['m'],
      modelObjects: [
        {
          id: 'm',
          displayName: 'Model',
          category: 'video',
          protocol: 'runninghub',
          source: 'manual',
          workflowId: '42',
          parameterMappings: [mapping],
        },
      ],
    });
  });
});

describe('capabilities', () => {
  // A package inside the id is used for the reference, and the separate source only fills in when
  // there is none. References are in lower case with a dot and underscores, so "ReadFile" and
  // "read-file" both end as "read_file".
  it.each([
    ['@Acme.Tools:ReadFile', '', '@acme.tools:read_file', '@Acme/Tools'],
    ['@acme/tools/read-file', '', '@acme.tools:read_file', '@acme/tools'],
    ['WebSearch', '@acme/tools', '@acme.tools:web_search', ''],
    ['WebSearch', '', 'web_search', ''],
  ])('%s of "%s" is %s', (id, source, reference, extensionPackage) => {
    // The package is taken from the id alone and keeps its spelling, which is why the third row
    // has an empty one despite its source.
    expect([normalizeCapabilityRef(id, source), capabilityPackageOf({ id })]).toEqual([
      reference,
      extensionPackage,
    ]);
  });

  it('follow the snapshot, beside the providers that the page knows', () => {
    const item = (id: string, category: string, title = id): CapabilityItem => ({
      id,
      category,
      title,
      key: id,
      summary: 'before',
      content: '',
      statusText: '',
    });
    // The page knows a provider, a skill that the snapshot lacks, and "read", whose name a tool in
    // the snapshot shares. The first data source has no name, and the server reports a count of 0
    // beside two tools.
    const items = snapshotToCapabilityItems(
      [item('openai', 'providers'), item('old-skill', 'skills'), item('read', 'models', 'READ')],
      {
        connectedData: [{ id: 'sem-1' }, { id: 'notes', name: 'Notes', status: 'mounted' }],
        skills: [{ id: '@acme.tools:Plan', name: 'Plan', enabled: true }],
        mcpServers: [{ id: 'm', name: 'M', status: 'starting', toolCount: 0, tools: ['a', 'b'] }],
        tools: [{ name: 'read' }, { name: 'zap', sandboxed: true }],
      },
    );
    // The provider stays and "old-skill" goes. "read" keeps its id and summary and takes only its
    // status from the tool, so there is no second entry for it. "sem-1" is left out, and the
    // server is said to offer 2 tools, as its list has, not 0.
    expect(items.map(({ id, key, summary, statusText }) => [id, key, summary, statusText])).toEqual([
      ['openai', 'openai', 'before', ''],
      ['read', 'read', 'before', '原生运行'],
      ['notes', 'data.app.notes', '接入 Notes 数据源', '就绪 · 实时索引'],
      ['@acme.tools:Plan', '@acme.tools:plan', '已装配领域专业技能：Plan', '已就绪'],
      ['m', 'mcp.m', '挂载外部 MCP 服务，暴露 2 项受控工具。', 'starting'],
      ['tool-zap', 'tools.process.zap', expect.stringMatching(/^底层本地与沙箱执行工具: /), '沙箱受控'],
    ]);
  });
});
