import { expect, it } from 'vitest';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import { createAssistantModels } from './assistant_models';

const model = (modelId: string) => ({ providerInstanceId: 'p', modelId, wireProtocol: 'openai-compatible' });

it('tells the model that answers from the one that would without a choice', async () => {
  const primaries = [
    { id: 'g1', name: 'Swift', ...model('swift') },
    { id: 'g2', name: 'Thorough', ...model('thorough') },
  ];
  const models = createAssistantModels({
    providerNames: { mergeProviderDisplayNames: (names) => names ?? {}, subscribe: () => () => {} },
    choices: { resolveModelChoice: () => ({ kind: 'inherit' }), saveModelChoice: () => {} },
    storage: { read: () => null, write: () => {}, remove: () => {} },
    getCategorySettings: async () => ({ categories: { text: { primaries, defaultGroupId: 'g1' } } }),
    getCategoryModelCatalog: async () => ({ items: [] }),
    loadProviders: async () => [],
  });
  await models.load();
  const answeringWith = (choice: ModelChoiceCommand) => {
    models.select(choice);
    return [models.answering.get()?.modelId, models.defaultModel.get()?.modelId];
  };

  expect(answeringWith({ kind: 'reset' })).toEqual(['swift', 'swift']);
  expect(answeringWith({ kind: 'pair', providerName: 'p', modelId: 'other' })).toEqual(['other', 'swift']);
  expect(answeringWith({ kind: 'group', groupId: 'g2' })).toEqual(['thorough', 'swift']);
});
