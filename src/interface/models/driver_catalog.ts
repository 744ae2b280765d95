import { lowered, normalizedSet } from '../../shared/api/json_value';
import type {
  ProviderDriverSpec,
  ProviderModelObject,
  ProviderRecord,
} from '../../shared/api/provider_records';
import { areOfSeveralPackages, driversForProvider } from '../../shared/package_ids';
import { normalizeModelCategory, singleMediaCategory } from './model_category';

/** The drivers of the space, as the capabilities page has loaded them last; shared by the window. */
export const providerDriverCatalog: ProviderDriverSpec[] = [];

export function setProviderDriverCatalog(drivers: readonly ProviderDriverSpec[]): void {
  providerDriverCatalog.splice(0, Number.POSITIVE_INFINITY, ...drivers);
}

interface PresetModel {
  id: string;
  protocol: string;
  category?: string;
}

/** Models of the decision service, which no driver lists. */
const FIXED_DECISION_MODELS = ['zarv-latest', 'zarv-preview', 'zarv-1.14.0', 'zarv-1.13.0'];

type ServedProvider = Partial<
  Pick<
    ProviderRecord,
    'driverKey' | 'officialProvider' | 'type' | 'name' | 'displayName' | 'extensionPackage' | 'baseUrl'
  >
>;

/**
 * The driver that serves a provider: by its key, else by its name. There is none while extensions quarrel about it: a
 * driver also says where the provider's key goes.
 */
export function findProviderDriver(
  provider: ServedProvider | null | undefined,
  drivers: readonly ProviderDriverSpec[],
): ProviderDriverSpec | undefined {
  if (!provider) return undefined;
  const keys = normalizedSet([provider.driverKey, provider.officialProvider, provider.type]);
  const names = normalizedSet([provider.name, provider.displayName]);
  const own = driversForProvider(provider, drivers);
  const byKey = own.filter(({ driverKey, id }) =>
    [driverKey, id].some((key) => key && keys.has(lowered(key))),
  );
  const byName = own.filter(({ name, brandKey, aliases = [] }) =>
    [name, brandKey, ...aliases].some((text) => text && names.has(text.toLowerCase())),
  );
  const found = byKey.length > 0 ? byKey : byName;
  return areOfSeveralPackages(found) ? undefined : found[0];
}

function driverPresetModels(driver: ProviderDriverSpec, protocols: ReadonlySet<string>): PresetModel[] {
  const { defaultProtocols = [], presetModels = [], capabilities } = driver;
  const defaultProtocol = defaultProtocols.find((protocol) => protocols.has(lowered(protocol))) ?? '';
  return presetModels.flatMap((model) => {
    const protocol = (model.protocol || model.wireProtocol || defaultProtocol).trim();
    if (!model.id?.trim() || !protocols.has(lowered(protocol))) return [];
    const category = model.category?.trim()
      ? normalizeModelCategory(model.category)
      : singleMediaCategory(capabilities);
    return { id: model.id.trim(), protocol, ...(category && { category }) };
  });
}

export function listPresetModelsForProtocols(protocols: readonly string[] | null | undefined): PresetModel[] {
  const wanted = normalizedSet(protocols ?? []);
  const decisionModels = wanted.has('pellmora')
    ? FIXED_DECISION_MODELS.map((id) => ({ id, protocol: 'pellmora', category: 'decision' }))
    : [];
  const models = new Map<string, PresetModel>();
  const offered = providerDriverCatalog.flatMap((driver) => driverPresetModels(driver, wanted));
  for (const model of [...offered, ...decisionModels]) if (!models.has(model.id)) models.set(model.id, model);
  return [...models.values()];
}

/** The entry with which a preset model comes into a provider's catalog. */
export function findPresetModel(id: string, protocols: readonly string[]): ProviderModelObject | undefined {
  const wanted = normalizedSet(protocols);
  const speaking = providerDriverCatalog.filter(({ defaultProtocols = [] }) =>
    defaultProtocols.some((protocol) => wanted.has(lowered(protocol))),
  );
  const model = speaking
    .flatMap((driver) => driverPresetModels(driver, wanted))
    .find((entry) => entry.id === id);
  return model && { ...model, wireProtocol: model.protocol };
}

/** The usual address of a driver's service. One at example.com is only a pattern for that of one's own service. */
export const defaultAddressOf = ({
  defaultBaseUrl = '',
}: Pick<ProviderDriverSpec, 'defaultBaseUrl'>): string =>
  /^https?:\/\/api\.example\.com(?:[:/]|$)/i.test(defaultBaseUrl.trim()) ? '' : defaultBaseUrl.trim();
