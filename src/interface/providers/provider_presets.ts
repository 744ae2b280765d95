/*
 * Turns driver specifications into presets with every field filled in, and answers what the
 * provider screens ask about them: where a preset is listed, which models a new provider begins
 * with and which driver serves an existing provider. The functions keep no state; the catalogue is
 * converted anew on each call. Where several fields may hold a value, the first one that isn't
 * blank counts.
 */
import { isNonBlankText, lowered } from '../../shared/api/json_value';
import type {
  ProviderDriverSpec,
  ProviderModelObject,
  ProviderRecord,
} from '../../shared/api/provider_records';
import { CORE_EXTENSION_ID } from '../../shared/core_extension';
import { driversForProvider, isCorePackage, packageOfDriver } from '../../shared/package_ids';
import { defaultAddressOf, providerDriverCatalog } from '../models/driver_catalog';
import { singleMediaCategory } from '../models/model_category';
import { appLocale } from '../texts/active_locale';
import { sayManifestText } from '../texts/manifest_words';
import { formatMessage } from '../texts/message_formatter';
import { getProvidersTexts } from './providers_texts';

/** A driver as the provider screens offer it: what a new provider of its kind begins with. */
export interface ProviderPreset {
  id: string;
  name: string;
  description: string;
  brandKey: string;
  extensionPackage: string;
  defaultBaseUrl: string;
  /**
   * When set, the default address is saved whatever was typed into the form.
   */
  fixedBaseUrl: boolean;
  defaultAuthType: string;
  placeholderKey: string;
  defaultProtocols: readonly string[];
  capabilities: readonly string[];
  presetModels: readonly ProviderModelObject[];
  aliases: readonly string[];
  isLocal: boolean;
  configMode: string;
  groupCategory: string;
}

/**
 * Skips blank values and gives back the first other one untrimmed, so callers that need clean text
 * trim it themselves. With nothing usable the result is an empty string.
 */
const textOf = (...values: unknown[]): string => values.find(isNonBlankText) ?? '';

/**
 * Flags are compared with true, so a missing one counts as false, and missing lists become empty
 * ones. A driver without a `driverKey` goes by its `id`.
 */
export const toProviderDriverPresets = (drivers: readonly ProviderDriverSpec[]): ProviderPreset[] =>
  drivers.map((driver) => ({
    id: textOf(driver.driverKey, driver.id),
    name: textOf(driver.name, driver.driverKey, driver.id),
    description: textOf(driver.description),
    brandKey: textOf(driver.brandKey, driver.driverKey, driver.id),
    extensionPackage: packageOfDriver(driver),
    defaultBaseUrl: defaultAddressOf(driver),
    fixedBaseUrl: driver.fixedBaseUrl === true,
    defaultAuthType: textOf(driver.authType, 'api_key'),
    placeholderKey: textOf(driver.placeholderKey),
    defaultProtocols: driver.defaultProtocols ?? [],
    capabilities: driver.capabilities ?? [],
    presetModels: driver.presetModels?.filter(({ id }) => isNonBlankText(id)) ?? [],
    aliases: driver.aliases ?? [],
    isLocal: driver.isLocal === true,
    configMode: textOf(driver.configMode),
    groupCategory: textOf(driver.groupCategory),
  }));

/** Drivers name themselves in one language only; the well-known ones have a name in each. */
export const presetNameOf = ({ id, name }: Pick<ProviderPreset, 'id' | 'name'>): string =>
  formatMessage(
    `capabilities.createModal.providerPresets.${id}.name`,
    undefined,
    sayManifestText(name, appLocale.get()),
  );

/** The presets of the drivers that the window knows. */
export const getProviderPresetCatalog = (): ProviderPreset[] =>
  toProviderDriverPresets(providerDriverCatalog);

export const PROVIDER_GROUPS = ['plugin', 'vendor', 'local'] as const;
type ProviderGroup = (typeof PROVIDER_GROUPS)[number];

const LOCAL_PROVIDER_IDS = ['cliproxyapi', 'cpa', 'ollama', 'custom'];
const VENDOR_PROVIDER_IDS = [
  'openai',
  'anthropic',
  'google',
  'gemini',
  'deepseek',
  'openrouter',
  'siliconflow',
  'kie',
  'runninghub',
  'yir',
  'elevenlabs',
  'xai',
  'minimax',
  'codex',
];

type GroupedPreset = Partial<Pick<ProviderPreset, 'groupCategory' | 'extensionPackage' | 'id' | 'isLocal'>>;

/** The part of the creation form that lists a preset: the extensions, the vendors, or what runs at home. */
export function providerGroupCategory(preset: GroupedPreset): ProviderGroup {
  // A category outside the three groups, such as "official", is passed over and the rules below
  // decide.
  const declared = PROVIDER_GROUPS.find((group) => group === lowered(preset.groupCategory));
  if (declared) return declared;
  const source = lowered(preset.extensionPackage);
  const id = lowered(preset.id);
  const isKnown = LOCAL_PROVIDER_IDS.includes(id) || VENDOR_PROVIDER_IDS.includes(id);
  const isCore = isCorePackage(source);
  // The package goes before the id: "openai" from a separate extension is listed as a plugin
  // although it is a known vendor. From the core extension, only an id that neither list knows
  // ends up here.
  if ((source !== '' && !isCore) || (source === CORE_EXTENSION_ID && !isKnown)) return 'plugin';
  // Comes before the vendor list, so a vendor's id that is marked as local is still listed as
  // local.
  if (preset.isLocal || LOCAL_PROVIDER_IDS.includes(id)) return 'local';
  return VENDOR_PROVIDER_IDS.includes(id) ? 'vendor' : 'plugin';
}

interface DriverModelOption {
  id: string;
  protocol: string;
  displayName: string;
  category?: string;
}

/** The models that a new provider begins with. */
export function presetModelsOfDriver(preset: ProviderPreset): DriverModelOption[] {
  // The first protocol that isn't blank: [" ", "kie"] gives "kie".
  const primaryProtocol = textOf(...preset.defaultProtocols);
  // Keyed by the id in lower case, while the entry keeps its spelling: " H3 " and "h3" become one
  // model called "H3".
  const models = new Map<string, DriverModelOption>();
  for (const model of preset.presetModels) {
    const id = model.id.trim();
    const protocol = textOf(model.protocol, model.wireProtocol, primaryProtocol).trim();
    const key = id.toLowerCase();
    // Without a protocol a model is dropped before its id is recorded, so a later entry with the
    // same id and a protocol can still get in. Among complete ones the first wins.
    if (protocol === '' || models.has(key)) continue;
    const declared = lowered(model.category) || singleMediaCategory(preset.capabilities);
    // Both names stand for one category: "TTS" is lowered to "tts" and stored as "audio".
    const category = declared === 'speech' || declared === 'tts' ? 'audio' : declared;
    const displayName = textOf(model.displayName, model.name, id).trim();
    // Without a category the property is left out instead of being stored empty.
    models.set(key, { id, protocol, displayName, ...(category && { category }) });
  }
  return [...models.values()];
}

export interface DriverDescription {
  id: string;
  label: string;
  description: string;
  extensionPackage: string;
}

type ServedProvider = Partial<
  Pick<
    ProviderRecord,
    'driverKey' | 'officialProvider' | 'type' | 'name' | 'extensionPackage' | 'baseUrl'
  > & {
    providerName: string;
  }
>;

/** The driver that serves a provider, for the eye. */
export function describeProviderDriver(
  provider: ServedProvider | string | null | undefined,
  presets: readonly ProviderPreset[] = getProviderPresetCatalog(),
): DriverDescription {
  const texts = getProvidersTexts();
  // A bare string is taken as a driver key, and null as a provider about which nothing is known.
  const subject = typeof provider === 'string' ? { driverKey: provider } : (provider ?? {});
  const key = lowered(textOf(subject.driverKey, subject.officialProvider, subject.type));
  const names = [subject.providerName, subject.name].filter(isNonBlankText).map(lowered);
  const own = driversForProvider(subject, presets);
  // The key is tried on all candidates before any name is, so a provider that happens to be called
  // like another driver stays with the one its key points to. Names also match aliases: "acme"
  // finds a driver with the alias "Acme".
  const preset =
    own.find(({ id }) => id.toLowerCase() === key) ??
    own.find(({ name, brandKey, aliases }) =>
      [name, brandKey, ...aliases].some((text) => names.includes(text.toLowerCase())),
    );
  // No match is an ordinary result, not an error: the provider is shown as custom and without a
  // package.
  if (!preset) {
    return {
      id: 'custom',
      label: texts.customDriver,
      description: texts.customDriverHint,
      extensionPackage: '',
    };
  }
  const { id, description, extensionPackage } = preset;
  return {
    id,
    label: presetNameOf(preset),
    description: description || texts.pluginDriverHint,
    extensionPackage,
  };
}
