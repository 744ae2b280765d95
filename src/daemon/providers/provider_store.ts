import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isProxyAddress, isServiceAddress, withoutLogin } from '../../shared/addresses';
import { isRecord, type JsonRecord, listOf, parseRecord } from '../../shared/api/json_record';
import { isText, textOrUndefined } from '../../shared/api/json_value';
import type { ProviderAccountInput, ProviderSaveInput } from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import { inSystemLanguage } from '../common/language';
import { hasErrorCode } from '../common/process_state';
import { notFound, Refusal } from '../common/refusal';
import { followUp } from '../state/follow_up';
import { replaceFile } from '../state/replace_file';
import { ModelWindows } from './model_windows';

export interface StoredProvider extends Omit<ProviderSaveInput, 'proxy'> {
  proxy?: string;
  /** The provider never had a model; where others have none left, the user wants none. */
  awaitsModels?: boolean;
}

const isProvider = (value: unknown): value is StoredProvider =>
  isRecord(value) && typeof value.name === 'string';

const readList =
  <Entry>(isEntry: (entry: unknown) => entry is Entry) =>
  (value: unknown): Entry[] | undefined =>
    Array.isArray(value) ? value.filter(isEntry) : undefined;
const readTexts = readList(isText);
const readRecords = readList(isRecord);

/** A key that was copied from a page may have signs that nobody sees, and no request can carry them. */
export const readKey = (key: unknown): string | undefined =>
  textOrUndefined(key)
    ?.replace(/[\p{Cf}\p{Cc}]/gu, '')
    .trim();

const readAccounts = (accounts: unknown) =>
  readRecords(accounts)?.map((account) => ({ ...account, key: readKey(account.key) }));

/** The members by which a provider is asked. */
const readers: Readonly<Record<string, (value: unknown) => unknown>> = {
  accounts: readAccounts,
  baseUrl: textOrUndefined,
  formerNames: readTexts,
  key: readKey,
  modelObjects: readRecords,
  models: readTexts,
  protocols: readTexts,
  proxy: textOrUndefined,
};

/** People write into the file, too, and null stands in many places where there is nothing: neither says anything. */
const readProvider = ({ name, ...members }: ProviderSaveInput): StoredProvider => ({
  ...Object.fromEntries(
    Object.entries(members).map(([member, value]) => [
      member,
      readers[member] ? readers[member](value) : (value ?? undefined),
    ]),
  ),
  name,
});

const hasModels = ({ models = [], modelObjects = [] }: StoredProvider): boolean =>
  models.length + modelObjects.length > 0;

/** Whether a provider's service is still to tell its first models. */
export const awaitsModels = (provider: StoredProvider): boolean =>
  !hasModels(provider) && (provider.awaitsModels ?? !(provider.models || provider.modelObjects));

/** People write into the file, and earlier versions took a login for a part of the address, where everybody saw it. */
const hideLogin = <Entry extends { baseUrl?: string }>(entry: Entry): Entry =>
  entry.baseUrl ? { ...entry, baseUrl: withoutLogin(entry.baseUrl) } : entry;

/** A key goes with its last account: who has removed that wants nobody to use it any longer. */
function withoutForsakenKey(provider: StoredProvider): StoredProvider {
  const { key, accounts = [] } = provider;
  const isNeeded = accounts.length === 0 || accounts.some((account) => !account.key || account.key === key);
  return isNeeded || !key ? provider : { ...provider, key: undefined };
}

/** The configured providers, in the file where the client keeps them too while no daemon runs. */
export class ProviderStore {
  private readonly path: string;

  constructor(
    dataDir: string,
    /** Runs after every change, with the providers as they were. */
    private readonly onChange: (before: readonly StoredProvider[]) => void,
    /** Runs when a provider has got another name. */
    private readonly onRename: (from: string, to: string) => void,
    readonly windows = new ModelWindows(),
  ) {
    this.path = join(dataDir, 'plugin', 'datas', CORE_EXTENSION_ID, 'config.json');
  }

  list(): StoredProvider[] {
    return this.readStored().map(withoutForsakenKey).map(hideLogin);
  }

  find(name: string): StoredProvider | undefined {
    return this.list().find((provider) => provider.name === name);
  }

  /** The provider that a name stands for: waiting messages, running turns and open pages may know an earlier one. */
  findNamed(name: string): StoredProvider | undefined {
    return this.find(name) ?? this.list().find(({ formerNames }) => formerNames?.includes(name));
  }

  replace(providers: readonly unknown[]): void {
    const before = this.list();
    const kept = providers.map((provider) =>
      isProvider(provider) ? withStoredKeys(provider, this.find(provider.name)) : provider,
    );
    replaceFile(this.path, `${JSON.stringify({ ...this.readConfig(), providers: kept }, null, 2)}\n`);
    followUp(() => this.onChange(before));
  }

  /** Members that are left out keep their value, and so do the keys of accounts that come without one. */
  save(input: ProviderSaveInput): StoredProvider {
    const { originalName, ...changes } = readProvider(input);
    const providers = this.list();
    const index = providers.findIndex(({ name }) => name === (originalName ?? changes.name));
    if (originalName !== undefined && originalName !== changes.name && this.find(changes.name)) {
      throw new Refusal('already_exists', {
        zh: `已经有名为 ${changes.name} 的供应商。`,
        en: `There is already a provider ${changes.name}.`,
      });
    }
    const stored = providers[index];
    requireAddresses(changes);
    const names = [...(stored?.formerNames ?? []), ...(stored ? [stored.name] : [])];
    const changed = {
      ...stored,
      ...changes,
      // Clients read them off the models, and without any the service still speaks as it did.
      ...(changes.protocols?.length === 0 && { protocols: stored?.protocols }),
      formerNames: [...new Set(names)],
    };
    const isAwaiting = !hasModels(changed) && (!stored || awaitsModels(stored));
    const saved = withoutFormerName(
      withStoredKeys({ ...changed, awaitsModels: isAwaiting }, stored),
      changes.name,
    );
    // From now on the name means this provider alone.
    const others = providers.map((provider) => withoutFormerName(provider, saved.name));
    this.replace(stored ? others.with(index, saved) : [...others, saved]);
    if (stored && stored.name !== saved.name) followUp(() => this.onRename(stored.name, saved.name));
    return saved;
  }

  /** Has all providers without a model wait for their first one, of which an earlier version hasn't noted whether they do. */
  awaitFirstModels(): void {
    const known = this.list();
    const isUnsure = (provider: StoredProvider) =>
      provider.awaitsModels === undefined && !hasModels(provider);
    if (!known.some(isUnsure)) return;
    this.replace(
      known.map((provider) => (isUnsure(provider) ? { ...provider, awaitsModels: true } : provider)),
    );
  }

  remove(name: string): void {
    if (!this.find(name)) throw notFound({ zh: '供应商', en: 'Provider' }, name);
    this.replace(this.list().filter((provider) => provider.name !== name));
  }

  /** Earlier versions have left them in the file. */
  dropForsakenKeys(): void {
    if (this.readStored().some((provider) => withoutForsakenKey(provider) !== provider))
      this.replace(this.list());
  }

  private readStored(): StoredProvider[] {
    return listOf(this.readConfig().providers).filter(isProvider).map(readProvider);
  }

  private readConfig(): JsonRecord {
    let text: string;
    try {
      text = readFileSync(this.path, 'utf8');
    } catch (error) {
      if (hasErrorCode(error, 'ENOENT')) return {};
      throw error;
    }
    const config = parseRecord(text);
    // The file may hold keys that nobody has elsewhere, so it is neither replaced nor passed over.
    if (!config) {
      throw new Refusal(
        'failed_precondition',
        inSystemLanguage({
          zh: `供应商配置文件已损坏，无法读取：${this.path}。请修复它，或将它移走后重新添加供应商。`,
          en: `The file with the providers is damaged: ${this.path}. Mend it, or move it away and add the providers again.`,
        }),
      );
    }
    return config;
  }
}

function withoutFormerName(provider: StoredProvider, name: string): StoredProvider {
  const formerNames = provider.formerNames?.filter((former) => former !== name);
  return { ...provider, formerNames: formerNames?.length ? formerNames : undefined };
}

/** Why no request could use an address or a proxy; null when one could. */
export function findAddressFault({ baseUrl, proxy }: { baseUrl?: string; proxy?: string }): string | null {
  if (!isServiceAddress(baseUrl)) {
    return inSystemLanguage({
      zh: '服务端点须以 http:// 或 https:// 开头。',
      en: 'The address must begin with http:// or https://.',
    });
  }
  if (baseUrl && withoutLogin(baseUrl) !== baseUrl) {
    return inSystemLanguage({
      zh: '服务端点中不能包含用户名或密码，否则会被他人看到。请使用密钥。',
      en: 'The address can’t hold a name or password, where others would see them. Use a key.',
    });
  }
  if (!isProxyAddress(proxy)) {
    return inSystemLanguage({
      zh: '网络代理须以 http://、https:// 或 socks5:// 开头。',
      en: 'The proxy must begin with http://, https:// or socks5://.',
    });
  }
  return null;
}

function requireAddresses({ baseUrl, proxy, accounts = [] }: Partial<StoredProvider>): void {
  for (const entry of [{ baseUrl, proxy }, ...accounts]) {
    const fault = findAddressFault(entry);
    if (fault !== null) throw new Refusal('invalid_argument', fault);
  }
}

/** The key with which a provider's service is asked for its models. */
export function anyKeyOf({ key, accounts = [] }: StoredProvider): string | undefined {
  if (accounts.length === 0) return key;
  const keys = accounts.filter(({ enabled }) => enabled !== false).map((account) => account.key || key);
  return keys.find((own) => own === key) ?? keys.find(Boolean);
}

/** Clients see masks in place of keys and may send them back. */
const isKey = (key: string | undefined): key is string =>
  Boolean(key?.trim()) && !/[•●]|\*{3}/.test(key ?? '');

function withStoredKeys(provider: StoredProvider, stored: StoredProvider | undefined): StoredProvider {
  const isNew = isKey(provider.key) && provider.key !== stored?.key;
  // The only account of a provider gets its new key by the provider's own.
  const renewed =
    isNew && [stored, provider].some((known) => known?.accounts?.length === 1) ? provider.key : undefined;
  const keepKey = (account: ProviderAccountInput): ProviderAccountInput => {
    const earlier = stored?.accounts?.find(({ accountId }) => accountId === account.accountId);
    const hasNewKey = isKey(account.key) && account.key !== earlier?.key;
    return { ...account, key: hasNewKey ? account.key : ((earlier && renewed) ?? earlier?.key) };
  };
  const hasLostAccounts = provider.accounts?.length === 0 && Boolean(stored?.accounts?.length);
  return withoutForsakenKey({
    ...provider,
    key: isNew ? provider.key : hasLostAccounts ? undefined : stored?.key,
    ...(provider.accounts && { accounts: provider.accounts.map(keepKey) }),
  });
}
