import { withoutLogin } from '../../../shared/addresses';
import { isRecord, type JsonRecord, listOf, recordOf, textOf } from '../../../shared/api/json_record';
import { isNonBlankText, lowered, textOrUndefined } from '../../../shared/api/json_value';
import {
  API_KEY_MASK,
  type ProviderAccount,
  type ProviderModelObject,
  type ProviderRecord,
} from '../../../shared/api/provider_records';
import { areOfSeveralPackages, driversForProvider } from '../../../shared/package_ids';
import { normalizeModel } from './normalized_answers.dto';

const oneOf = <Choice extends string>(value: unknown, ...choices: Choice[]): Choice | undefined =>
  choices.find((choice) => choice === value);

/** The drivers that may serve a provider: those that go by one of its names. */
function matchDrivers(provider: JsonRecord, drivers: readonly unknown[]): JsonRecord[] {
  const { driverKey, providerType, type, officialProvider, name } = provider;
  const wanted = [driverKey, providerType, type, officialProvider, name].map(lowered).filter(Boolean);
  return driversForProvider(provider, drivers.map(recordOf)).filter(({ driverKey: ownKey, id, aliases }) =>
    [ownKey, id, ...listOf(aliases)].some((key) => wanted.includes(lowered(key))),
  );
}

/** The service's address without its login, for pages, which show it and pass it on. */
function addressOf({ baseUrl }: JsonRecord): string | undefined {
  const address = textOrUndefined(baseUrl);
  return address && withoutLogin(address);
}

/** The accounts as a page may see them: without their keys. */
function normalizeAccounts(listed: unknown): ProviderAccount[] {
  return listOf(listed).flatMap((entry) => {
    const account = recordOf(entry);
    const accountId = textOrUndefined(account.accountId) || textOrUndefined(account.id);
    if (!accountId) return [];
    const mask = isNonBlankText(account.maskedKey) ? account.maskedKey : undefined;
    const flags = ['enabled', 'preferred', 'isDefault'].filter((name) => typeof account[name] === 'boolean');
    const baseUrl = addressOf(account);
    const authType = oneOf(account.authType, 'oauth', 'api_key');
    const maskedKey = mask ?? (isNonBlankText(account.key) ? API_KEY_MASK : undefined);
    return {
      accountId,
      ...(typeof account.alias === 'string' && { alias: account.alias }),
      ...(maskedKey && { maskedKey }),
      ...(authType && { authType }),
      ...Object.fromEntries(flags.map((name) => [name, account[name]])),
      ...(baseUrl !== undefined && { baseUrl }),
      ...(typeof account.proxy === 'string' && { proxy: account.proxy }),
    };
  });
}

/** Whether a provider runs on this computer, as far as its driver or its address tells. */
export function providerIsLocal(driver: JsonRecord, baseUrl: unknown): boolean {
  if (driver.isLocal === true) return true;
  const address = lowered(baseUrl);
  // Without a scheme, "localhost:80" reads as an address whose scheme is "localhost".
  const host = URL.canParse(address) ? new URL(address).hostname : '';
  if (host === '') return /localhost|127\.0\.0\.1/.test(address);
  return ['localhost', '127.0.0.1', '[::1]'].includes(host);
}

const protocolOf = ({ protocol, wireProtocol }: JsonRecord): string =>
  textOrUndefined(protocol) || textOrUndefined(wireProtocol) || '';

/** A model may stand there once for each protocol by which it is asked. */
function mergeModels({ modelObjects, models }: JsonRecord): ProviderModelObject[] {
  const merged: ProviderModelObject[] = [];
  for (const entry of [...listOf(modelObjects), ...listOf(models)]) {
    const model = typeof entry === 'string' ? { id: entry } : recordOf(entry);
    const { id } = model;
    if (!isNonBlankText(id)) continue;
    const protocol = protocolOf(model);
    const isKnown = merged.some(
      (known) => known.id === id && (protocol === '' || protocol === protocolOf(known)),
    );
    if (!isKnown) merged.push(normalizeModel({ ...model, id }));
  }
  return merged;
}

/** How the provider is signed in to; what the daemon doesn't say follows from its accounts and its driver. */
function describeCredentials(
  listed: JsonRecord,
  driver: JsonRecord,
  accounts: readonly ProviderAccount[],
): Pick<ProviderRecord, 'credentialStatus' | 'loginStatus' | 'authType'> {
  const hasKey = isNonBlankText(listed.key);
  const isUsable = hasKey || accounts.some((account) => account.enabled !== false && account.maskedKey);
  const credentialStatus =
    oneOf(listed.credentialStatus, 'configured', 'expired', 'not_configured') ??
    (isUsable ? 'configured' : 'not_configured');
  const authType =
    oneOf(listed.authType, 'oauth', 'api_key') ??
    oneOf(driver.authType, 'oauth') ??
    (credentialStatus === 'configured' || hasKey ? 'api_key' : 'none');
  const stateOfLogin = {
    configured: 'logged_in',
    expired: 'login_expired',
    not_configured: 'not_logged_in',
  } as const;
  const loginStatus =
    oneOf(listed.loginStatus, 'logged_in', 'not_logged_in', 'login_expired') ??
    (authType === 'oauth' ? stateOfLogin[credentialStatus] : null);
  return { credentialStatus, loginStatus, authType };
}

function toProviderRecord(name: string, listed: JsonRecord, drivers: readonly unknown[]): ProviderRecord {
  const isOfficial = lowered(listed.type) === 'official' || (listed.officialProvider ?? null) !== null;
  const listedOfficial = textOrUndefined(listed.officialProvider) || undefined;
  const ownKey =
    lowered(textOrUndefined(listed.driverKey) || listed.providerType) || lowered(listed.type) || 'custom';
  const type = isOfficial ? 'official' : ownKey;
  const serving = matchDrivers(listed, drivers);
  const driver = recordOf(serving[0]);
  const modelObjects = mergeModels(listed);
  const accounts = normalizeAccounts(listed.accounts);
  // When several packages claim the provider, nobody knows which one it comes from.
  const knownPackage = areOfSeveralPackages(serving) ? '' : textOf(driver, 'extensionPackage');
  const extensionPackage = textOf(listed, 'extensionPackage') || knownPackage;
  const icon = textOrUndefined(listed.icon);
  const formerNames = listOf(listed.formerNames).filter(isNonBlankText);
  return {
    name,
    ...(formerNames.length > 0 && { formerNames }),
    displayName: textOrUndefined(listed.displayName) || null,
    type,
    providerType: type,
    driverKey: isOfficial ? listedOfficial : type,
    ...(extensionPackage && { extensionPackage }),
    officialProvider: listedOfficial ?? (isOfficial ? lowered(name) : undefined),
    protocols: listOf(listed.protocols).filter((protocol) => typeof protocol === 'string'),
    ...(icon && { icon }),
    baseUrl: addressOf(listed),
    proxy: textOrUndefined(listed.proxy),
    models: [...new Set(modelObjects.map(({ id }) => id))],
    modelObjects,
    ...describeCredentials(listed, driver, accounts),
    supportsDeviceFlow: driver.authType === 'oauth',
    isCustom: !isOfficial,
    enabled: listed.enabled !== false,
    routingStrategy: textOrUndefined(listed.routingStrategy) ?? null,
    supportsQuota:
      typeof listed.supportsQuota === 'boolean' ? listed.supportsQuota : isNonBlankText(driver.quotaTool),
    isLocal: typeof listed.isLocal === 'boolean' ? listed.isLocal : providerIsLocal(driver, listed.baseUrl),
    groupCategory: textOrUndefined(listed.groupCategory) ?? textOrUndefined(driver.groupCategory) ?? null,
    ...(accounts.length > 0 && { accounts }),
  };
}

/** Every configured provider, joined with what its driver says; the first of a name counts. */
export function mergeProviderDetails(
  listed: readonly unknown[],
  drivers: readonly unknown[],
): ProviderRecord[] {
  const merged = new Map<string, ProviderRecord>();
  for (const provider of listed.filter(isRecord)) {
    const { name } = provider;
    if (typeof name !== 'string' || name === '' || merged.has(lowered(name))) continue;
    merged.set(lowered(name), toProviderRecord(name, provider, drivers));
  }
  return [...merged.values()];
}
