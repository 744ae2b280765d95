import {
  API_KEY_MASK,
  type CodexImportResult,
  type ProviderAccount,
  type ProviderAccountInput,
  type ProviderRecord,
  TOKEN_MASK,
} from '../../shared/api/provider_records';
import { withOwnChanges } from '../data/own_changes';
import { getProvidersTexts } from './providers_texts';
import { hasCredential } from './quota_texts';

/** How a provider spreads its requests over its accounts. */
export const ACCOUNT_ROUTING_STRATEGIES = [
  'smart',
  'order',
  'preferred_first',
  'round_robin',
  'least_used',
] as const;
export const DEFAULT_ROUTING_STRATEGY = 'preferred_first';

/** The key that someone has typed. What the daemon shows in place of a key is none. */
export const typedKeyOf = (text = ''): string => (/[•●]|\*{3}/.test(text) ? '' : text.trim());

/** The accounts of a provider as its detail begins to edit them. */
export function editableProviderAccounts(provider: ProviderRecord): ProviderAccountInput[] {
  const { accounts, displayName, authType } = provider;
  if (accounts?.length) return accounts.map((account) => ({ ...account }));
  if (!hasCredential(provider)) return [];
  const isOauth = authType === 'oauth';
  return [
    {
      accountId: 'default',
      alias: displayName || getProvidersTexts().mainAccount,
      ...(!isOauth && { maskedKey: API_KEY_MASK }),
      authType: isOauth ? 'oauth' : 'api_key',
      // Also where the provider is off: that is its own switch.
      enabled: true,
      preferred: true,
      isDefault: true,
    },
  ];
}

/** The accounts as they are sent: with new keys only. */
export const providerAccountsForSave = (accounts: readonly ProviderAccountInput[]): ProviderAccountInput[] =>
  accounts.map(({ maskedKey: _mask, key, ...account }) => ({
    ...account,
    ...(typedKeyOf(key) && { key: typedKeyOf(key) }),
  }));

export const isPreferredAccount = ({ preferred, isDefault }: ProviderAccount): boolean =>
  preferred === true || isDefault === true;

/** The key that has been typed and isn't saved yet, if it is that of the account which is asked first. */
export function unsavedKeyOf(apiKey: string, accounts: readonly ProviderAccountInput[]): string {
  const enabled = accounts.filter((account) => account.enabled !== false);
  return typedKeyOf(apiKey) || typedKeyOf((enabled.find(isPreferredAccount) ?? enabled[0])?.key);
}

export function preferAccount(
  accounts: readonly ProviderAccountInput[],
  accountId: string,
): ProviderAccountInput[] {
  return accounts.map((account) => {
    const isPreferred = account.accountId === accountId;
    return { ...account, preferred: isPreferred, isDefault: isPreferred };
  });
}

/** Some account is always the preferred one. */
export function removeAccount(
  accounts: readonly ProviderAccountInput[],
  accountId: string,
): ProviderAccountInput[] {
  const remaining = accounts.filter((account) => account.accountId !== accountId);
  const [first] = remaining;
  return first && !remaining.some(isPreferredAccount) ? preferAccount(remaining, first.accountId) : remaining;
}

function nextAccountId(accounts: readonly ProviderAccount[], prefix: string): string {
  const isTaken = (id: string) => accounts.some(({ accountId }) => accountId === id);
  let number = accounts.length + 1;
  while (isTaken(`${prefix}-${number}`)) number += 1;
  return `${prefix}-${number}`;
}

function addAccount(
  accounts: readonly ProviderAccountInput[],
  account: ProviderAccountInput,
): ProviderAccountInput[] {
  const isFirst = accounts.length === 0;
  return [...accounts, { ...account, enabled: true, preferred: isFirst, isDefault: isFirst }];
}

export const addKeyAccount = (
  accounts: readonly ProviderAccountInput[],
  alias: string,
  key: string,
): ProviderAccountInput[] =>
  addAccount(accounts, {
    accountId: nextAccountId(accounts, 'account'),
    alias,
    key,
    maskedKey: API_KEY_MASK,
    authType: 'api_key',
  });

/** A sign-in that is imported again takes the place of the earlier one. */
export function addImportedAccount(
  accounts: readonly ProviderAccountInput[],
  imported: CodexImportResult,
): ProviderAccountInput[] {
  const authType = imported.authType === 'oauth' ? 'oauth' : 'api_key';
  const account: ProviderAccountInput = {
    accountId: imported.accountId?.trim() || nextAccountId(accounts, 'codex'),
    alias: imported.alias || getProvidersTexts().localCodex,
    key: imported.key,
    maskedKey: imported.maskedKey || (authType === 'oauth' ? TOKEN_MASK : API_KEY_MASK),
    authType,
  };
  const isKnown = accounts.some(({ accountId }) => accountId === account.accountId);
  if (!isKnown) return addAccount(accounts, account);
  return accounts.map((other) => (other.accountId === account.accountId ? { ...other, ...account } : other));
}

/** An id that counts the accounts, which another window may have given to one of its own. */
const COUNTED_ID = /^(account|codex)-\d+$/;

/** The accounts as the daemon has them now, with what was edited since they were opened. */
export function joinAccounts(
  edited: readonly ProviderAccountInput[],
  opened: readonly ProviderAccountInput[],
  stored: readonly ProviderAccountInput[],
): readonly ProviderAccountInput[] {
  const find = (accounts: readonly ProviderAccountInput[], id: string) =>
    accounts.find(({ accountId }) => accountId === id);
  const taken = [...stored, ...edited.filter(({ accountId }) => !find(stored, accountId))];
  const joined: ProviderAccountInput[] = [];
  for (const account of edited) {
    const { accountId, alias, key } = account;
    const [before, latest] = [find(opened, accountId), find(stored, accountId)];
    const [, prefix] = COUNTED_ID.exec(accountId) ?? [];
    if (before && latest) joined.push(withOwnChanges(latest, before, account));
    else if (latest && prefix && latest.alias !== alias) {
      const renamed = { ...account, accountId: nextAccountId(taken, prefix) };
      taken.push(renamed);
      joined.push(renamed);
    }
    // Without a key it only stood for a sign-in, or has been removed elsewhere.
    else if (key || latest) joined.push(account);
  }
  const added = stored.filter(({ accountId }) => !find(opened, accountId) && !find(joined, accountId));
  const all = [...joined, ...added];
  const preferredId = edited.find(isPreferredAccount)?.accountId;
  const isOther = preferredId !== opened.find(isPreferredAccount)?.accountId;
  return preferredId && isOther && find(all, preferredId) ? preferAccount(all, preferredId) : all;
}

/** An account's credential, told without showing it. */
export function describeAccountCredential({ maskedKey, key, authType }: ProviderAccountInput): string {
  if (maskedKey?.trim()) return maskedKey;
  if (key) return API_KEY_MASK;
  return authType === 'oauth' ? 'OAuth' : getProvidersTexts().keyMissing;
}
