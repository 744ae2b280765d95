/*
 * Turns a provider, its driver and the current model selection into the descriptor that a driver's
 * own panel is opened with. The raw uiPanel declaration is checked field by field, and without an
 * entry there is no panel. Models and mappings are copied by named fields, so what a panel sees is
 * limited to what is listed here.
 */
import { type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import type { ProviderDriverSpec, ProviderRecord } from '../../../shared/api/provider_records';
import { protocolOfModelObject } from '../../providers/workflow_mapping';
import type { PanelModel, ProviderPanelDescriptor } from '../panels/provider_panel';

const WORKFLOW_KEYS = ['workflowId', 'parameterMappings'];

/** Each model of a provider with the part of its configuration that a panel may know. */
function listPanelModels({ modelObjects = [], models = [], protocols = [] }: ProviderRecord): PanelModel[] {
  // Keyed by id and protocol, so one id may be listed under two protocols, while a repeat of the
  // same pair is dropped and the first one wins.
  const listed = new Map<string, PanelModel>();
  for (const model of modelObjects) {
    const modelId = model.id.trim();
    const protocol = protocolOfModelObject(model);
    const key = `${modelId}\n${protocol}`;
    if (modelId === '' || listed.has(key)) continue;
    const workflowId = model.workflowId?.trim();
    // A mapping with even one blank field is dropped whole, and an empty list leaves
    // parameterMappings out of the config.
    const mappings = (model.parameterMappings ?? [])
      .map(({ param, nodeId, fieldName }) => ({ param, nodeId, fieldName }))
      .filter((mapping) => Object.values(mapping).every(isNonBlankText));
    const config: JsonRecord = {
      ...(workflowId && { workflowId }),
      ...(mappings.length > 0 && { parameterMappings: mappings }),
    };
    listed.set(key, {
      modelId,
      displayName: model.displayName || modelId,
      protocol,
      config,
    });
  }
  // Ids that have no model object are still listed, under the provider's first protocol and with
  // an empty config.
  const known = new Set([...listed.values()].map(({ modelId }) => modelId));
  const [protocol = ''] = protocols;
  const others = models
    .map((id) => id.trim())
    .filter((id) => id !== '' && !known.has(id))
    .map((modelId) => ({ modelId, displayName: modelId, protocol, config: {} }));
  return [...listed.values(), ...others];
}

/**
 * With models a and b, the selection [' a', 'a'] trims to one id and gives a, while ['a', 'b']
 * gives null. A sole model is the answer whatever is selected.
 */
function findSelected(models: readonly PanelModel[], selectedIds: readonly string[]): string | null {
  const [selected, ...others] = new Set(selectedIds.map((id) => id.trim()));
  if (selected && others.length === 0 && models.some(({ modelId }) => modelId === selected)) return selected;
  return models.length === 1 ? (models[0]?.modelId ?? null) : null;
}

/** The configuration page that a provider's driver brings, if any, and what it gets to see. */
export function describePanel(
  provider: ProviderRecord,
  driver: ProviderDriverSpec | undefined,
  selectedIds: readonly string[],
  spaceId: string,
): ProviderPanelDescriptor | null {
  const declared = recordOf(driver?.uiPanel);
  const entry = textOf(declared, 'entry').trim();
  // A blank entry counts as none, since it was trimmed above.
  if (!driver || entry === '') return null;
  const { name, displayName, baseUrl, protocols, authType, enabled, groupCategory } = provider;
  const models = listPanelModels(provider);
  return {
    driverId: driver.id || driver.driverKey || '',
    providerInstanceId: name,
    entry,
    apiVersion: typeof declared.apiVersion === 'number' ? declared.apiVersion : 1,
    actions: Array.isArray(declared.actions) ? declared.actions.filter(isNonBlankText) : [],
    spaceId,
    sanitizedProvider: {
      ...{
        name,
        displayName,
        driverKey: driver.driverKey,
        baseUrl: baseUrl ?? '',
        protocols,
        authType,
        enabled,
      },
      groupCategory: groupCategory ?? driver.groupCategory,
    },
    models,
    selectedModelId: findSelected(models, selectedIds),
    editableConfigKeys: driver.configMode === 'workflow_mappings' ? WORKFLOW_KEYS : [],
  };
}
