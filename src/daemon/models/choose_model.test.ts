/*
 * Checks which model chooseModel falls back to when a request names none: the default group, the
 * default model, the first group, the first model that can talk, and at last a script. Each row
 * saves its own provider and settings in a new folder and asks twice, the second time for a group
 * that doesn't exist.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ProviderStore } from '../providers/provider_store';
import { SpaceSettings } from '../settings/space_settings';
import { chooseModel } from './choose_model';

/**
 * The provider is saved below under this same name, by which the models of the groups are found.
 */
const model = (modelId: string) => ({
  providerInstanceId: 'Local',
  modelId,
  wireProtocol: 'openai-compatible',
});
const group = (id: string, modelId: string) => ({ id, name: id, ...model(modelId) });
const nothing = { defaultGroupId: null, defaultPrimary: null, primaries: [] };
const groups = [group('one', 'b'), group('two', 'c')];

// A fourth value replaces the models of the provider: with an embedding model alone nothing there
// can answer, and a script is left.
test.each([
  ['the default group', { ...nothing, defaultGroupId: 'two', primaries: groups }, 'c'],
  [
    'the default model, where its group is gone',
    { ...nothing, defaultGroupId: 'gone', defaultPrimary: model('a'), primaries: groups },
    'a',
  ],
  ['the first group, without a default', { ...nothing, primaries: groups }, 'b'],
  [
    'the first group, where the default one is gone',
    { ...nothing, defaultGroupId: 'gone', primaries: groups },
    'b',
  ],
  ['the first model that can, without any group', nothing, 'a'],
  ['scripts, without any model', nothing, 'script-swift', ['text-embedding-3']],
])(
  '%s answers whoever has chosen none',
  (_who, text, expected, models = ['text-embedding-3', 'a', 'b', 'c']) => {
    const folder = mkdtempSync(join(tmpdir(), 'tessarin-models-'));
    const providers = new ProviderStore(
      folder,
      () => {},
      () => {},
    );
    providers.save({ name: 'Local', baseUrl: 'http://127.0.0.1:1/v1', models });
    const settings = new SpaceSettings(folder);
    settings.updateCategory('text', text);
    const choose = (request: object) => chooseModel({ providers, settings }, { ...request }).model.modelId;
    // An agent may still name a group that has been deleted.
    expect([choose({}), choose({ groupId: 'deleted' })]).toEqual([expected, expected]);
    rmSync(folder, { recursive: true });
  },
);
