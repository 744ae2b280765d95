/*
 * Checks which model answers for the assistant when nothing, a pair or a group is chosen, and that
 * a provider's former name gives way to its present one. Settings, catalog and providers are plain
 * atoms. Each choice goes in through select and is read back at once from the computed stores.
 */
import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import type { ProviderRecord } from '../../shared/api/provider_records';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import { createAssistantModels } from './assistant_models';

const model = (modelId: string) => ({ providerInstanceId: 'p', modelId, wireProtocol: 'openai-compatible' });

/**
 * Has 'Old' only among its former names, so a choice made under that name can be matched in no
 * other way.
 */
const renamed: ProviderRecord = {
  name: 'New',
  formerNames: ['Old'],
  displayName: null,
  type: 'custom',
  providerType: 'custom',
  protocols: [],
  models: ['other'],
  modelObjects: [{ id: 'other' }],
  credentialStatus: 'configured',
  loginStatus: null,
  authType: 'api_key',
  supportsDeviceFlow: false,
  isCustom: true,
  enabled: true,
  routingStrategy: null,
  supportsQuota: false,
  isLocal: false,
  groupCategory: null,
};

/**
 * The state of a reading that has succeeded: a value and no error.
 */
const known = <Value>(value: Value) => atom({ value, error: null, cause: null, isAwaited: false });

it('names the first model of a group that can answer, and tells it from the one that would without a choice', () => {
  // Neither provider lists 'taken out', so g1 has to pass over its own model and answer with its
  // first fallback, 'swift'.
  const primaries = [
    { id: 'g1', name: 'Swift', ...model('taken out'), fallbacks: [model('swift'), model('thorough')] },
    { id: 'g2', name: 'Thorough', ...model('thorough') },
  ];
  const models = createAssistantModels({
    providerNames: { mergeProviderDisplayNames: (names) => names ?? {}, subscribe: () => () => {} },
    choices: { resolveModelChoice: () => ({ kind: 'inherit' }), saveModelChoice: () => {} },
    storage: { read: () => null, write: () => {}, remove: () => {} },
    settings: known({ primaries, defaultGroupId: 'g1' }),
    catalog: known([]),
    providers: known([renamed, { ...renamed, name: 'p', formerNames: [], models: ['swift', 'thorough'] }]),
  });
  // Gives the answering model beside the default one, to show that a choice moves the first and
  // leaves the second.
  const answeringWith = (choice: ModelChoiceCommand) => {
    models.select(choice);
    return [models.answering.get()?.modelId, models.defaultModel.get()?.modelId];
  };

  expect(answeringWith({ kind: 'reset' })).toEqual(['swift', 'swift']);
  // A pair is taken at its word, without a look at what the provider offers.
  expect(answeringWith({ kind: 'pair', providerName: 'p', modelId: 'other' })).toEqual(['other', 'swift']);
  expect(answeringWith({ kind: 'group', groupId: 'g2' })).toEqual(['thorough', 'swift']);

  // Only the provider's name may change here; kind and model id have to come back as chosen.
  models.select({ kind: 'pair', providerName: 'Old', modelId: 'other' });
  expect(models.choice.get()).toEqual({ kind: 'pair', providerName: 'New', modelId: 'other' });
});
