import { expect, it, vi } from 'vitest';
import type {
  ProviderAccount,
  ProviderDriverSpec,
  ProviderRecord,
  ProviderSaveInput,
  ProviderTestInput,
  ProviderTestResult,
} from '../../../shared/api/provider_records';
import { createProviderDetail } from './provider_detail';
import type { ProviderEdits } from './provider_edits';

/**
 * The model objects hold one text model and one workflow, because the two take different ways into
 * a save.
 */
const own: ProviderRecord = {
  ...{ name: 'Mine', displayName: null, type: 'custom', providerType: 'custom', driverKey: 'custom' },
  ...{ protocols: ['openai-compatible'], baseUrl: 'https://a/v1', proxy: 'http://q' },
  models: ['flow', 'one'],
  modelObjects: [
    { id: 'one', protocol: 'openai-compatible', category: 'text', note: 'kept' },
    { id: 'flow', protocol: 'runninghub', workflowId: 'w', parameterMappings: [] },
  ],
  ...{ credentialStatus: 'configured', loginStatus: null, authType: 'api_key', supportsDeviceFlow: false },
  ...{ isCustom: true, enabled: true, routingStrategy: null, supportsQuota: false, isLocal: false },
  groupCategory: null,
};
const official: ProviderRecord = {
  ...own,
  name: 'openai',
  type: 'official',
  isCustom: false,
  officialProvider: 'openai',
};

/**
 * Opens a detail on the provider and applies the edits, so that the caller can go straight to save
 * or test.
 */
function edit(
  provider: ProviderRecord,
  edits: Partial<ProviderEdits>,
  driver?: ProviderDriverSpec,
  tested: ProviderTestResult = { success: true, latencyMs: -1 },
) {
  let stored = provider;
  const saveProvider = vi.fn(async (input: ProviderSaveInput) => {
    // Merging the input stands for a daemon that stores what it is sent; save compares the
    // reloaded record with its input and fails without this.
    stored = { ...stored, ...input } as ProviderRecord;
  });
  const testConnection = vi.fn(async (_input: ProviderTestInput) => tested);
  const detail = createProviderDetail({
    // Stays the original record even after a save; the stored one is seen through reloadProviders.
    getProvider: () => provider,
    getDriver: () => driver,
    saveProvider,
    reloadProviders: async () => [stored],
    testConnection,
  });
  detail.edit(edits);
  return { detail, saveProvider, testConnection };
}

// Each row pairs edits with the exact input expected, null meaning that nothing is sent. Spaces
// around the name, a blank or masked key and another order of the same models are no change, while
// a blank proxy clears the stored one with null.
it.each<[Partial<ProviderEdits>, ProviderSaveInput | null]>([
  [{}, null],
  [{ name: ' Mine ', apiKey: ' ', models: ['one', 'flow'] }, null],
  [{ name: 'mine' }, { name: 'mine', originalName: 'Mine', displayName: 'mine' }],
  [
    { endpoint: ' https://b/v1 ', proxy: 'http://p' },
    { name: 'Mine', baseUrl: 'https://b/v1', proxy: 'http://p' },
  ],
  [{ proxy: ' ' }, { name: 'Mine', proxy: null }],
  [{ apiKey: ' k ' }, { name: 'Mine', key: 'k' }],
  [{ apiKey: 'sk-••••' }, null],
  [
    { models: ['flow'] },
    { name: 'Mine', models: ['flow'], protocols: ['runninghub'], modelObjects: own.modelObjects.slice(1) },
  ],
])('saves of %j only what changed', async (edits, sent) => {
  const { detail, saveProvider } = edit(own, edits);
  expect(detail.hasChanges()).toBe(sent !== null);
  expect(await detail.save()).toEqual(sent);
  // Also proves that saveProvider is not called at all when there is no change.
  expect(saveProvider.mock.calls).toEqual(sent ? [[sent]] : []);
});

it('keeps the accounts and models that another window has added', async () => {
  const account = (accountId: string, alias: string, isPreferred = false): ProviderAccount => ({
    ...{
      accountId,
      alias,
      authType: 'api_key',
      enabled: true,
      preferred: isPreferred,
      isDefault: isPreferred,
    },
  });
  const main = account('default', 'Main', true);
  let provider: ProviderRecord = { ...own, accounts: [main] };
  const sent: ProviderSaveInput[] = [];
  const detail = createProviderDetail({
    getProvider: () => provider,
    getDriver: () => undefined,
    saveProvider: async (input) => void sent.push(input),
    reloadProviders: async () => [provider],
    testConnection: async () => ({ success: true, latencyMs: 1 }),
  });
  const { accounts } = detail.state.get().edits;
  const mine = { ...account('account-2', 'Mine'), key: 'k' };
  // The accounts list must be a new array, as a change of accounts is recognised by identity.
  detail.edit({ accounts: [...accounts, mine], models: ['flow'] });
  // Both windows have given their new account the same id, so the user's own has to move to
  // account-3.
  const theirs = account('account-2', 'Theirs');
  const two = { id: 'two', protocol: 'openai-compatible' };
  // The other window's state appears after the edit, so save has to merge it: flow is kept, one
  // was open here and removed by the user, two was unknown at opening and stays, which gives flow
  // and two.
  provider = {
    ...provider,
    accounts: [{ ...main, enabled: false }, theirs],
    models: ['flow', 'one', 'two'],
    modelObjects: [...own.modelObjects, two],
  };
  await detail.save();
  // A partial match: the other fields of the input, such as the model objects, are not checked
  // here.
  expect(sent).toMatchObject([
    {
      models: ['flow', 'two'],
      accounts: [{ ...main, enabled: false }, { ...mine, accountId: 'account-3' }, theirs],
    },
  ]);
});

it('keeps the name of an official provider and the address that its driver fixes', async () => {
  // The fixed address equals the stored one, so the typed endpoint is overruled and no baseUrl is
  // sent.
  const driver = { driverKey: 'openai', fixedBaseUrl: true, defaultBaseUrl: 'https://a/v1' };
  const { detail } = edit(official, { name: 'Other', displayName: 'Work', endpoint: 'https://evil' }, driver);
  expect(await detail.save()).toEqual({ name: 'openai', displayName: 'Work' });
});

it('tells when the name is missing and when the daemon does not hold what was saved', async () => {
  // A blank name stops the save before anything is sent.
  const nameless = edit(own, { name: ' ' });
  expect(await nameless.detail.save()).toBeNull();
  expect(nameless.detail.state.get().saveError).toBe('供应商名称不能为空');

  const lost = edit(own, { endpoint: 'https://b/v1' });
  lost.saveProvider.mockResolvedValue(undefined);
  expect(await lost.detail.save()).toBeNull();
  expect(lost.detail.state.get()).toMatchObject({
    isSaving: false,
    saveError: expect.stringContaining('未能读回'),
  });
});

it('takes over the address where a test has found the service, and forgets the test when something changes', async () => {
  const found = { success: true, latencyMs: 7, baseUrl: 'https://b/v1' };
  // The found address replaces the typed one, which has not changed during the test. The status
  // must still end as success, although setting an endpoint resets it to idle.
  const { detail } = edit(own, { endpoint: 'https://b' }, undefined, found);
  await detail.test();
  expect(detail.state.get()).toMatchObject({ edits: { endpoint: 'https://b/v1' }, pingStatus: 'success' });
  detail.edit({ apiKey: 'k' });
  expect(detail.state.get().pingStatus).toBe('idle');
});

it('tests with the key that is asked first, also before it is saved', async () => {
  // The first account is switched off, so its key is passed over for the next one.
  const accounts = [
    { accountId: 'old', key: 'sk-off', enabled: false },
    { accountId: 'new', key: 'sk-new' },
  ];
  const { detail, testConnection } = edit(own, { accounts });
  await detail.test();
  expect(testConnection).toHaveBeenCalledWith(expect.objectContaining({ key: 'sk-new' }));
});

it('saves to a provider that has got another name elsewhere meanwhile', async () => {
  let provider = own;
  // Writes the proxy back, since the read-back after the save would otherwise fail.
  const saveProvider = vi.fn(async ({ proxy }: ProviderSaveInput) => {
    provider = { ...provider, proxy: proxy ?? undefined };
  });
  const detail = createProviderDetail({
    getProvider: () => provider,
    getDriver: () => undefined,
    saveProvider,
    reloadProviders: async () => [provider],
    testConnection: async () => ({ success: true, latencyMs: 1 }),
  });
  detail.edit({ proxy: 'http://p' });
  // The rename comes after opening. The user has not touched the name, so the save must go to Ours
  // and must not rename it back to Mine.
  provider = { ...own, name: 'Ours', formerNames: ['Mine'] };
  await detail.save();
  expect(saveProvider).toHaveBeenCalledWith({ name: 'Ours', proxy: 'http://p' });
});
