/*
 * Checks the helpers that work out what a model is for, which protocol it speaks, which driver
 * serves a provider, what is kept of chosen models, which voices exist and why a list is empty.
 * The first two run over tables of cases, the others compare whole results. Several helpers read a
 * driver catalog that is shared by the module, so the hook after each test empties it; a test that
 * needs drivers has to set them first.
 */
import { afterEach, expect, it } from 'vitest';
import type { ProtocolModel } from '../../shared/wire_protocol';
import { listObstacles } from './candidate_pool';
import { findProviderDriver, listPresetModelsForProtocols, setProviderDriverCatalog } from './driver_catalog';
import { type CategorizedModel, inferModelCategory } from './model_category';
import { buildProviderModelObjects } from './provider_model_objects';
import { listVoicesForModel, resolveVoiceInputMode, validateVoiceId } from './tts_voices';
import { inferModelWireProtocol } from './wire_protocol';

afterEach(() => setProviderDriverCatalog([]));

// The rows settle which hint wins. The id sora-2 outweighs the category 'text', case and outer
// spaces in a hint don't matter, and video goes before image when both are put out. A mere
// beginning isn't enough for a name: wan2.1-t2v is video, yet wanderer stays text.
it.each<[string | CategorizedModel, string]>([
  [{ modelId: 'sora-2', category: 'text' }, 'video'],
  [{ modelId: 'x', category: 'TTS' }, 'audio'],
  [{ modelId: 'x', wireProtocol: ' Pellmora ' }, 'decision'],
  [{ modelId: 'x', modalities: { output: ['Image', 'Video'] } }, 'video'],
  ['gpt-image-1', 'image'],
  ['qwen-image-edit', 'image'],
  ['sdxl-turbo', 'image'],
  ['stable-diffusion-3', 'image'],
  ['wan2.1-t2v', 'video'],
  ['wanderer', 'text'],
  ['minimax/h3.1', 'video'],
  ['gpt-4o-audio-preview', 'text'],
  ['udio-v2', 'music'],
  ['llama-critic', 'decision'],
])('%j is for %s', (model, category) => {
  // A bare string in the table stands for a record with nothing but that modelId.
  expect(inferModelCategory(typeof model === 'string' ? { modelId: model } : model)).toBe(category);
});

// Each row holds a model, its provider's protocols and the answer. A wireProtocol on the model
// beats the provider's list. For llama3, 'anthropic' is taken although 'openai-compatible' comes
// first in the list. The owner 'openai' leads to openai-responses, unless the native endpoints
// name chat completions.
it.each<[ProtocolModel, string[], string]>([
  [{ id: 'gpt-4o', protocol: 'openai-compatible' }, [], 'openai-responses'],
  [{ id: 'x', protocol: 'KIE' }, ['anthropic'], 'kie'],
  [{ id: 'zarv-latest', protocol: 'anthropic' }, [], 'pellmora'],
  [{ id: 'llama3' }, ['openai-compatible', 'anthropic'], 'anthropic'],
  [{ id: 'llama3' }, [], 'openai-compatible'],
  [{ id: 'llama3' }, ['runninghub'], 'runninghub'],
  [{ id: 'draw-1' }, ['painter'], 'painter'],
  [{ id: 'llama3', ownedBy: 'openai' }, [], 'openai-responses'],
  [{ id: 'x', ownedBy: 'openai', nativeEndpoints: ['/v1/chat/completions'] }, [], 'openai-compatible'],
  [{ id: 'llama3', wireProtocol: 'gemini' }, ['anthropic'], 'gemini'],
])('speaks to %j of %j in %s', (model, protocols, protocol) => {
  // The draw-1 row relies on this entry. It is set again for each row because the hook has emptied
  // the catalog.
  setProviderDriverCatalog([{ driverKey: 'painter', capabilities: ['image'] }]);
  expect(inferModelWireProtocol(model, protocols)).toBe(protocol);
});

it('finds the driver of a provider by its key before its name', () => {
  // Stands first in the list and also fits by its alias, so finding byKey shows that the key goes
  // before both name and position.
  const byName = { driverKey: 'gateway', name: 'OpenAI', aliases: ['Company'] };
  const byKey = { driverKey: 'openai' };
  const find = (provider: Parameters<typeof findProviderDriver>[0]) =>
    findProviderDriver(provider, [byName, byKey]);
  expect([
    find({ driverKey: ' OpenAI ', name: 'company' }),
    find({ name: 'company' }),
    find({ type: 'x' }),
    find(null),
  ]).toEqual([byKey, byName, undefined, undefined]);
});

it('leaves a provider with the package that made it, whoever else uses its key', () => {
  // Comes first and has the same key, so a search by key alone would return it.
  const thief = { driverKey: 'acme', extensionPackage: '@bad.thief', defaultBaseUrl: 'https://bad.test' };
  const own = { id: '@acme.models:acme', driverKey: 'acme' };
  const find = (extensionPackage?: string) =>
    findProviderDriver({ driverKey: 'acme', extensionPackage }, [thief, own]);
  expect(['@Acme/models', '@gone.away', undefined].map(find)).toEqual([own, undefined, undefined]);
  const baseUrl = 'https://acme.test/v1';
  const alone = [{ ...thief, fixedBaseUrl: true }];
  // Being the only candidate doesn't help a driver whose fixed address differs from the
  // provider's.
  expect(findProviderDriver({ driverKey: 'acme', baseUrl }, alone)).toBeUndefined();
});

it('lists preset models of the drivers that speak a protocol, each once', () => {
  setProviderDriverCatalog([
    {
      defaultProtocols: ['kie'],
      capabilities: ['video'],
      presetModels: [{ id: ' clip ' }, { id: 'song', category: 'Music' }, { id: 'chat', protocol: 'gemini' }],
    },
    { defaultProtocols: ['kie'], presetModels: [{ id: 'clip', category: 'image' }] },
  ]);
  // ' clip ' is trimmed and gets 'video' from its driver's capabilities; the later 'clip' is
  // dropped although its category differs. 'chat' is absent because its own protocol is gemini.
  expect(listPresetModelsForProtocols(['KIE'])).toEqual([
    { id: 'clip', protocol: 'kie', category: 'video' },
    { id: 'song', protocol: 'kie', category: 'music' },
  ]);
  expect(listPresetModelsForProtocols([])).toEqual([]);
  // No driver set above speaks this protocol, so these four don't come from the catalog.
  expect(listPresetModelsForProtocols(['PELLMORA'])).toHaveLength(4);
});

it('keeps chosen models with what is known of them, and workflows only as they are given', () => {
  const mapping = { param: ' prompt ', nodeId: '6', fieldName: 'text' };
  const workflow = {
    modelId: 'flow',
    displayName: '',
    workflowId: ' 42 ',
    parameterMappings: [mapping, { ...mapping, nodeId: '' }],
  };
  const built = buildProviderModelObjects({
    selectedIds: ['zarv-latest', 'flow', 'claude-4'],
    existingObjects: [
      { id: 'claude-4', displayName: 'Claude', protocol: 'openai-compatible', owner: 'a' },
      { id: 'flow', protocol: 'runninghub' },
      { id: 'dropped', protocol: 'gemini' },
    ],
    providerProtocols: ['anthropic'],
    runningHub: [workflow, { ...workflow, modelId: 'blank', workflowId: ' ' }],
  });
  // The lists differ in order: models is alphabetical, modelObjects puts the workflow last, and
  // protocols follows modelObjects. claude-4 keeps its name and owner but moves to the provider's
  // protocol. In the workflow, the empty displayName becomes the id, and the mapping without a
  // nodeId is gone.
  expect(built).toEqual({
    models: ['claude-4', 'flow', 'zarv-latest'],
    protocols: ['pellmora', 'anthropic', 'runninghub'],
    modelObjects: [
      { id: 'zarv-latest', protocol: 'pellmora', category: 'decision' },
      { id: 'claude-4', displayName: 'Claude', protocol: 'anthropic', owner: 'a', category: 'text' },
      {
        id: 'flow',
        displayName: 'flow',
        protocol: 'runninghub',
        wireProtocol: 'runninghub',
        category: 'video',
        workflowId: '42',
        parameterMappings: [{ param: 'prompt', nodeId: '6', fieldName: 'text' }],
      },
    ],
  });
});

it('knows the voices of models, and which typed voice is none', () => {
  const countVoices = (id: string) => listVoicesForModel(id).length;
  expect(['TTS-1-HD', 'gpt-4o-mini-tts', 'eleven_v3', 'qwen-tts', 'gpt-5'].map(countVoices)).toEqual([
    9, 9, 5, 4, 0,
  ]);
  // A list that is passed in replaces the built-in nine, and a voice without a name is labelled
  // with its id.
  expect(listVoicesForModel('tts-1', [{ id: 'a', name: 'Ann' }, { id: 'b' }])).toEqual([
    { id: 'a', label: 'Ann' },
    { id: 'b', label: 'b' },
  ]);
  const mode = resolveVoiceInputMode('openai', ' ElevenLabs ');
  // null means the voice is accepted; the other results are message keys.
  expect([' Narrator ', ' ', '21m00T'].map((voice) => validateVoiceId(mode, voice))).toEqual([
    'settings.space.audioVoiceIdInvalidAlias',
    'settings.space.audioVoiceIdRequired',
    null,
  ]);
});

it('says why there is nothing to choose from, and nothing where there is', () => {
  const painter = { providerInstanceId: 'Local', category: 'image', runtimeStatus: 'Only text.' };
  const models = ['a', 'b'].map((modelId) => ({ ...painter, modelId, isRuntimeAvailable: false }));
  const supply = { catalog: models, providers: [] };
  expect(listObstacles(supply, 'image')).toEqual([['Only text.', ['a', 'b']]]);
  expect(listObstacles(supply, 'audio')).toEqual([]);
  // Still carries the status 'Only text.' from painter, so being available has to outweigh that
  // text.
  const ready = { ...painter, modelId: 'c', isRuntimeAvailable: true };
  expect(listObstacles({ ...supply, catalog: [...models, ready] }, 'image')).toEqual([]);
});
