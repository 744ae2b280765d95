import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { foldText } from '../../shared/folded_text';
import type { CapabilityItem } from '../providers/capability_item';
import { snapshotToCapabilityItems } from '../providers/capability_items';
import { type CapabilityCategoryId, classifyCapabilityItem } from './capability_categories';
import { getCapabilityTexts } from './capability_texts';
import type { PluginSettingsFormSpec } from './settings_forms/settings_form_spec';
import { getSettingsFormTexts } from './settings_forms/settings_form_texts';

export const formItemId = ({ saveTool }: PluginSettingsFormSpec): string => `plugin-settings:${saveTool}`;

/** A form's title and purpose, in the language of the moment. */
export function headForm({ kind, title, description }: PluginSettingsFormSpec) {
  const texts = getCapabilityTexts();
  const { heading } = getSettingsFormTexts().kinds[kind];
  return {
    title: heading.title || title || texts.pluginSettings,
    description: heading.description || description || texts.pluginSettingsHint,
  };
}

function describeForm(form: PluginSettingsFormSpec): CapabilityItem {
  const { title, description } = headForm(form);
  return {
    id: formItemId(form),
    category: 'connections',
    key: `plugin.settings.${form.saveTool}`,
    title,
    summary: description,
    content: description,
    statusText: getCapabilityTexts().pluginSettings,
    extensionPackage: form.saveTool.split(':')[0],
  };
}

/** The entries of the lists, in the language of the moment: what extensions let the user set, then the rest. */
export const mergeCapabilityItems = (
  snapshot: CapabilitySnapshot | null,
  forms: readonly PluginSettingsFormSpec[],
): CapabilityItem[] => [
  ...forms.map(describeForm),
  ...(snapshot ? snapshotToCapabilityItems([], snapshot) : []),
];

export const filterItems = (
  items: readonly CapabilityItem[],
  category: CapabilityCategoryId,
  search: string,
): CapabilityItem[] =>
  items.filter(
    (item) =>
      classifyCapabilityItem(item) === category &&
      [item.id, item.title, item.summary, item.content].some((text) => foldText(text).includes(search)),
  );

/** Someone has signed in to it, or nobody needs to. */
export const isUsable = ({ credentialStatus, loginStatus, isLocal }: ProviderRecord): boolean =>
  credentialStatus === 'configured' || loginStatus === 'logged_in' || isLocal;

/** How many models the providers of the space offer. */
export const countModels = (providers: readonly ProviderRecord[]): number =>
  providers
    .filter(isUsable)
    .reduce((count, { models }) => count + new Set(models?.map((id) => id.toLowerCase())).size, 0);
