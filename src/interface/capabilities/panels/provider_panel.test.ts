/*
 * Checks the answers a provider panel gets to its requests, and how a provider record becomes the
 * descriptor those answers are made from. Each request goes through `ask`, which builds a fresh
 * request handler around the shared `panel` fixture with its own mocks, so calls of one case can't
 * show up in another. The cases cover what is held back, which code each refusal carries, and what
 * reaches the callbacks when a request is allowed.
 */
import { expect, it, vi } from 'vitest';
import type { JsonRecord } from '../../../shared/api/json_record';
import type { ProviderDriverSpec, ProviderRecord } from '../../../shared/api/provider_records';
import { describePanel } from '../provider_detail/panel_descriptor';
import { createPanelRequests, type ProviderPanelDescriptor } from './provider_panel';

/**
 * The blank display name is deliberate input: the context has to show the model id in its place.
 */
const model = (modelId: string, protocol: string, config: JsonRecord = {}) => ({
  ...{ modelId, protocol, config, displayName: ' ' },
});
/**
 * The id "two" exists under two protocols, so it is ambiguous until a protocol is given. The
 * provider's `key` and the config's `apiKey` and `Token` are there to be filtered out; `Token`
 * also checks that upper case makes no difference.
 */
const panel: ProviderPanelDescriptor = {
  ...{ driverId: 'd', providerInstanceId: 'p', entry: 'e', apiVersion: 1, spaceId: 's' },
  actions: ['@a.b:act'],
  sanitizedProvider: { name: 'p', key: 'secret' },
  models: [
    model('one', 'x', { workflowId: 'w', apiKey: 'k', Token: 't' }),
    model('two', 'x'),
    model('two', 'y'),
  ],
  selectedModelId: null,
  editableConfigKeys: ['workflowId'],
};

/**
 * The id is 0, which would be lost if the handler tested ids for truthiness. `reply` is a promise
 * that each test awaits itself.
 */
function ask(method: unknown, payload?: unknown, changes: Partial<ProviderPanelDescriptor> = {}) {
  const saveModelConfig = vi.fn(async () => undefined);
  const invokeAction = vi.fn(async () => undefined);
  const answer = createPanelRequests({
    getPanel: () => ({ ...panel, ...changes }),
    getLook: () => ({ locale: 'en-US', theme: 'dark' }),
    ...{ saveModelConfig, invokeAction },
  });
  return { reply: answer({ id: 0, method, payload }), saveModelConfig, invokeAction };
}

it('shows the panel its provider without secrets', async () => {
  expect(await ask('getContext', { modelId: 'one' }).reply).toEqual({
    id: 0,
    result: {
      ...{ spaceId: 's', driverId: 'd', providerInstanceId: 'p', locale: 'en-US', theme: 'dark' },
      sanitizedProvider: { name: 'p' },
      models: [
        { modelId: 'one', displayName: 'one', protocol: 'x' },
        { modelId: 'two', displayName: 'two', protocol: 'x' },
        { modelId: 'two', displayName: 'two', protocol: 'y' },
      ],
      ...{ selectedModelId: 'one', editableConfigKeys: ['workflowId'], config: { workflowId: 'w' } },
    },
  });
  // Without a model id, a selection or a single model to fall back on, no model is chosen, and the
  // property is absent instead of null.
  expect((await ask('getContext').reply)?.result).not.toHaveProperty('selectedModelId');
});

const config = { workflowId: 'w' };
/** As long as its JSON text may be. */
const longest = 'x'.repeat(64 * 1024 - '{"workflowId":""}'.length);
// The empty config text takes 17 characters, so `longest` has 65536 - 17 = 65519, and one more "x"
// makes 65537, just over the limit. "constructor" stands for names that every object inherits: it
// must be refused like an unknown method.
it.each([
  ['getContext', { modelId: 'none' }, 'MODEL_NOT_FOUND'],
  ['getContext', { modelId: 'two' }, 'MODEL_AMBIGUOUS'],
  ['saveModelConfig', { modelId: ' ', config }, 'INVALID_ARGUMENT'],
  ['saveModelConfig', { modelId: 'two', config }, 'MODEL_AMBIGUOUS'],
  ['saveModelConfig', { modelId: 'one', config: [] }, 'INVALID_ARGUMENT'],
  ['saveModelConfig', { modelId: 'one', config: {} }, 'INVALID_ARGUMENT'],
  ['saveModelConfig', { modelId: 'one', config: { apiKey: 'k' } }, 'CONFIG_KEY_NOT_ALLOWED'],
  ['saveModelConfig', { modelId: 'one', config: { workflowId: `${longest}x` } }, 'CONFIG_TOO_LARGE'],
  ['invokeAction', { action: '@a.b:other' }, 'ACTION_NOT_ALLOWED'],
  ['constructor', {}, 'METHOD_NOT_ALLOWED'],
  [undefined, undefined, 'METHOD_NOT_ALLOWED'],
])('refuses %s of %o with %s', async (method, payload, error) => {
  const { reply, saveModelConfig, invokeAction } = ask(method, payload);
  expect(await reply).toEqual({ id: 0, error });
  // A refusal must come before either callback is reached, so both mocks together have no calls.
  expect([saveModelConfig, invokeAction].flatMap(({ mock }) => mock.calls)).toEqual([]);
});

// Here the config text is exactly 65536 characters long, which is still allowed, and the protocol
// "y" settles which "two" is meant.
it('saves and runs what the driver allows', async () => {
  const write = { modelId: 'two', protocol: 'y', config: { workflowId: longest } };
  const saving = ask('saveModelConfig', write);
  // The mock resolves to undefined, so the reply repeats what was written. For an action the same
  // undefined becomes null.
  expect(await saving.reply).toEqual({ id: 0, result: write });
  expect(saving.saveModelConfig).toHaveBeenCalledWith(write);
  // The action arrives with blanks around it and has to be passed on trimmed.
  const running = ask('invokeAction', { action: ' @a.b:act ', payload: [1] });
  expect(await running.reply).toEqual({ id: 0, result: null });
  expect(running.invokeAction).toHaveBeenCalledWith({
    ...{ driverId: 'd', providerInstanceId: 'p', action: '@a.b:act', payload: [1] },
  });
  const answer = createPanelRequests({ ...saving, getPanel: () => panel, getLook: vi.fn() });
  // Text, a record without an id and an id that is an object are no requests: they get null, not
  // an error reply.
  expect([await answer('x'), await answer({ method: 'getContext' }), await answer({ id: {} })]).toEqual([
    ...[null, null, null],
  ]);
});

// The second "a" has the same protocol under another field name and must not appear again, since
// `toMatchObject` compares array lengths. The mapping with an empty `nodeId` is dropped, and "b",
// listed by name only, comes out with an empty config.
it('describes a provider to its panel', () => {
  const mapping = { param: 'prompt', nodeId: '1', fieldName: 'text' };
  const provider = {
    ...{ name: 'p', protocols: ['x'], models: ['a', 'b'], authType: 'api_key', enabled: true },
    modelObjects: [
      { id: 'a', protocol: 'x', workflowId: ' w ', parameterMappings: [mapping, { ...mapping, nodeId: '' }] },
      { id: 'a', wireProtocol: 'x' },
    ],
  } as Partial<ProviderRecord> as ProviderRecord;
  const driver: ProviderDriverSpec = { id: 'd', configMode: 'workflow_mappings', uiPanel: { entry: ' e ' } };
  expect(describePanel(provider, driver, ['b'], 's')).toMatchObject({
    ...{ driverId: 'd', entry: 'e', apiVersion: 1, actions: [], selectedModelId: 'b' },
    models: [
      { modelId: 'a', protocol: 'x', config: { workflowId: 'w', parameterMappings: [mapping] } },
      { modelId: 'b', displayName: 'b', protocol: 'x', config: {} },
    ],
    editableConfigKeys: ['workflowId', 'parameterMappings'],
  });
  // Without an entry there is no page to load, so there is no descriptor.
  expect(describePanel(provider, { ...driver, uiPanel: {} }, [], 's')).toBeNull();
});
