/*
 * Feeds the catalog through a scripted bridge and checks that the lookup returns the sizes found
 * there, with no provider record set up.
 */
import { expect, it } from 'vitest';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { textCatalog } from '../stores/text_models';
import { findCapacity } from './model_capacities';

it('knows the room that a model was found to have, though its provider lists none', async () => {
  const size = { maxContextTokens: 4096, maxOutputTokens: 1024 };
  scriptBridge({
    getCategoryModelCatalog: async () => ({
      items: [{ providerInstanceId: 'Local', modelId: 'gemma', ...size }],
    }),
  });
  // The lookup fetches nothing itself, so the read must finish first.
  await textCatalog.read();
  expect(findCapacity('Local', 'gemma')).toEqual({ capacityTokens: 4096, reservedOutputTokens: 1024 });
});
