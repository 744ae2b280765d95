/*
 * Converts between a stored provider and the fields a user edits. Opening fills every field with a
 * plain value, and that result serves as the baseline for later comparison. A save compares the
 * current edits with the baseline and builds an input from the differing fields alone, so
 * untouched fields cannot overwrite what was stored elsewhere meanwhile.
 */
import { completeAddress, completeProxyAddress } from '../../../shared/addresses';
import type {
  ProviderAccountInput,
  ProviderDriverSpec,
  ProviderRecord,
  ProviderSaveInput,
} from '../../../shared/api/provider_records';
import { providerBrandOf } from '../../model_choice/provider_brands';
import { defaultAddressOf } from '../../models/driver_catalog';
import { buildProviderModelObjects, isWorkflow } from '../../models/provider_model_objects';
import {
  DEFAULT_ROUTING_STRATEGY,
  editableProviderAccounts,
  providerAccountsForSave,
  typedKeyOf,
} from '../../providers/provider_accounts';
import { protocolOfModelObject } from '../../providers/workflow_mapping';

/** The fields of a provider that the user can change in its detail. */
export interface ProviderEdits {
  /** Of a provider of one's own; the others have a display name only. */
  name: string;
  displayName: string;
  /**
   * The brand that providerBrandOf resolves, which need not be the stored icon; an unchanged one
   * is not sent.
   */
  icon: string;
  endpoint: string;
  proxy: string;
  /** A new one: the stored key never comes here. */
  apiKey: string;
  /**
   * Compared by identity: replace the array to change it, since a change made in place would not
   * be saved.
   */
  accounts: readonly ProviderAccountInput[];
  routingStrategy: string;
  models: readonly string[];
}

/**
 * One of the three signs is enough, so a provider without an officialProvider counts as one's own
 * whatever its type.
 */
export const isOwnProvider = ({ type, isCustom, officialProvider }: ProviderRecord): boolean =>
  type === 'custom' || isCustom || !officialProvider;

/**
 * Missing values become defaults, and the address falls back to the driver's. As these are part of
 * the baseline too, a default is not taken for a change by the user.
 */
export function openProviderEdits(provider: ProviderRecord, driver?: ProviderDriverSpec): ProviderEdits {
  const { name, displayName, icon, driverKey, officialProvider, type, baseUrl, proxy, models } = provider;
  const brand = icon && icon !== 'fallback' ? icon : driverKey || officialProvider || type;
  return {
    name,
    displayName: displayName ?? '',
    icon: providerBrandOf({ brand, provider: name }),
    endpoint: baseUrl || (driver ? defaultAddressOf(driver) : ''),
    proxy: proxy ?? '',
    apiKey: '',
    accounts: editableProviderAccounts(provider),
    routingStrategy: provider.routingStrategy ?? DEFAULT_ROUTING_STRATEGY,
    models: models ?? [],
  };
}

function describeModels(
  { modelObjects = [], protocols = [] }: ProviderRecord,
  selectedIds: readonly string[],
): Pick<ProviderSaveInput, 'models' | 'protocols' | 'modelObjects'> {
  // Chosen models are built anew from the existing objects, with no workflows passed in; those are
  // added below.
  const chosen = buildProviderModelObjects({
    selectedIds,
    existingObjects: modelObjects,
    providerProtocols: protocols,
    runningHub: [],
  });
  // Their mapping is edited elsewhere and stays as it is.
  const workflows = modelObjects.filter((model) => isWorkflow(model) && selectedIds.includes(model.id));
  // Ids and protocols are derived from these objects so that the three lists agree. An id that
  // occurs under two protocols is listed once.
  const all = [...chosen.modelObjects, ...workflows];
  return {
    models: [...new Set(all.map(({ id }) => id))].sort(),
    protocols: [...new Set(all.map(protocolOfModelObject).filter(Boolean))],
    modelObjects: all,
  };
}

/**
 * Order and repeats do not count: ['one', 'flow'] equals ['flow', 'one'], and so no models are
 * sent.
 */
const haveSameMembers = (left: readonly string[], right: readonly string[]): boolean => {
  const members = new Set(left);
  return members.size === new Set(right).size && right.every((member) => members.has(member));
};

/** Only what differs from the stored provider; nothing when all is as it was. */
export function describeProviderChange(
  provider: ProviderRecord,
  driver: ProviderDriverSpec | undefined,
  opened: ProviderEdits,
  edits: ProviderEdits,
): ProviderSaveInput | null {
  // For one's own provider the display name follows a rename; for the others the name is fixed and
  // the display name is edited separately.
  const isOwn = isOwnProvider(provider);
  // The provider may have got another name elsewhere meanwhile.
  const name = isOwn && edits.name !== opened.name ? edits.name.trim() : provider.name;
  const displayName = edits.displayName.trim();
  // An address fixed by the driver wins over the typed one; if the driver names no default, the
  // typed one is used.
  const endpoint = (driver?.fixedBaseUrl && driver.defaultBaseUrl) || completeAddress(edits.endpoint);
  const proxy = completeProxyAddress(edits.proxy);
  const apiKey = typedKeyOf(edits.apiKey);
  const change: Omit<ProviderSaveInput, 'name'> = {
    ...(name !== provider.name && {
      originalName: provider.name,
      displayName: name,
    }),
    ...(edits.icon !== opened.icon && { icon: edits.icon }),
    ...(endpoint !== opened.endpoint && { baseUrl: endpoint }),
    ...(!isOwn && displayName !== opened.displayName && { displayName: displayName || null }),
    ...(proxy !== opened.proxy && { proxy: proxy || null }),
    ...(apiKey !== '' && { key: apiKey }),
    ...(!haveSameMembers(edits.models, opened.models) && describeModels(provider, edits.models)),
    ...(edits.accounts !== opened.accounts && { accounts: providerAccountsForSave(edits.accounts) }),
    ...(edits.routingStrategy !== opened.routingStrategy && { routingStrategy: edits.routingStrategy }),
  };
  // The name alone is no change; it tells which provider to save to.
  return Object.keys(change).length > 0 ? { name, ...change } : null;
}
