/*
 * Checks the two rules that decide whether and how a message is sent: the action and button for
 * the state of a turn, and the problem with the chosen model. Both are tables whose rows start
 * from a working base and change only what the row is about. The expected results stand at the end
 * of each row.
 */
import { expect, it } from 'vitest';
import type { ProviderRecord } from '../../../shared/api/provider_records';
import { findModelProblem, type ModelProblem, type ModelSituation } from './model_availability';
import { describeSendButton, findSendAction, type SendConditions } from './send_rule';

/**
 * A connected session with a sendable text and no running turn, but with neither steering nor a
 * queue. Rows switch these on one by one.
 */
const idle: SendConditions = {
  isStreaming: false,
  canSend: true,
  canQueue: true,
  isConnected: true,
  allowInFlightSubmit: false,
  hasSteer: false,
  hasQueue: false,
  hasStop: true,
  isModelMissing: false,
  inFlightMode: 'steer',
};
/**
 * Nothing can be sent into this turn until a row adds steering, a queue or `allowInFlightSubmit`.
 */
const running = { ...idle, isStreaming: true };
const queueing = { hasQueue: true, inFlightMode: 'queue' } as const;
/**
 * An empty draft can be neither sent nor queued, so both conditions fall together.
 */
const empty = { canSend: false, canQueue: false };

// Action and button are expected separately because they can differ. With an empty draft in a turn
// that can be steered, the button offers stop while the action is still steer. With a full queue,
// `canQueue` is false and the action falls back to steer, while the button looks at `canSend` and
// keeps saying queue.
it.each<[string, SendConditions, action: string | null, button: string]>([
  ['with a text', idle, 'submit', 'send'],
  ['with an empty draft', { ...idle, ...empty }, null, 'send, disabled'],
  ['without a connection', { ...idle, isConnected: false }, null, 'send, disabled'],
  ['without a model', { ...idle, isModelMissing: true }, null, 'send, disabled'],
  ['in queue mode', { ...idle, ...queueing }, 'queue', 'send'],
  ['into a turn that takes nothing', running, null, 'stop'],
  ['into a turn that can only be submitted to', { ...running, allowInFlightSubmit: true }, 'submit', 'steer'],
  ['into a turn that can be steered', { ...running, hasSteer: true }, 'steer', 'steer'],
  ['nothing into such a turn', { ...running, hasSteer: true, ...empty }, 'steer', 'stop'],
  ['behind a turn', { ...running, hasSteer: true, ...queueing }, 'queue', 'queue'],
  [
    'behind a turn whose queue is full',
    { ...running, hasSteer: true, ...queueing, canQueue: false },
    'steer',
    'queue',
  ],
  ['in queue mode without a queue', { ...running, hasSteer: true, inFlightMode: 'queue' }, 'steer', 'steer'],
])('sends %s', (_, conditions, action, button) => {
  const { kind, isEnabled } = describeSendButton(conditions);
  // Joins kind and state into one text, so that a row can say `send, disabled`.
  expect([findSendAction(conditions), isEnabled ? kind : `${kind}, disabled`]).toEqual([action, button]);
});

/**
 * The cast allows a record with just the fields that these cases need.
 */
const provider = (name: string, models: string[], enabled = true) =>
  ({ name, displayName: null, models, enabled }) as ProviderRecord;
const pair = (providerName: string, modelId: string) => ({ kind: 'pair' as const, providerName, modelId });
/**
 * The single group of the base situation. It also makes its own pair known: `openai` with `gpt-5`
 * is accepted though no provider is listed.
 */
const fast = { id: 'g1', name: 'Fast', providerInstanceId: 'openai', modelId: 'gpt-5' };
/**
 * All three parts are filled, which is what a default needs to count. One row blanks the protocol
 * and so gets `noModels`.
 */
const complete = { providerInstanceId: 'openai', modelId: 'gpt-5', wireProtocol: 'openai' };

// The group rows cover both ways to lose a model: the provider is switched off, or it is on but no
// longer lists the model. In the fallback row `openai` is off too, but `x` offers `gpt-5`, so
// there is no problem. `FAST` finds the group by its name in another case, `g1` by its id.
it.each<[string, Partial<ModelSituation>, ModelProblem | null]>([
  ['none while nothing is loaded', { modelChoice: pair('a', 'b'), primaries: null }, null],
  ['none without a connection', { primaries: [], isConnected: false }, null],
  ['no models', { primaries: [], defaultPrimary: { ...complete, wireProtocol: ' ' } }, 'noModels'],
  ['none for a complete default', { primaries: [], defaultPrimary: complete }, null],
  ['a model that is gone', { modelChoice: pair('openai', 'gpt-4') }, 'pairGone'],
  ['none for a model of the pool', { modelChoice: pair(' OpenAI', 'GPT-5 ') }, null],
  [
    'none for a model that a provider offers',
    { modelChoice: pair('x', 'm'), availableProviders: [provider('x', ['M'])] },
    null,
  ],
  [
    'a model whose provider is off',
    { modelChoice: pair('x', 'm'), availableProviders: [provider('x', ['m'], false)] },
    'pairGone',
  ],
  [
    'a group whose provider is off',
    { modelChoice: { kind: 'group', groupId: 'FAST' }, availableProviders: [provider('openai', [], false)] },
    'groupGone',
  ],
  [
    'a group whose model was taken out',
    { modelChoice: { kind: 'group', groupId: 'FAST' }, availableProviders: [provider('openai', ['gpt-4'])] },
    'groupGone',
  ],
  [
    'none for a group with a fallback',
    {
      modelChoice: { kind: 'group', groupId: 'g1' },
      primaries: [{ ...fast, fallbacks: [{ ...complete, providerInstanceId: 'x' }] }],
      availableProviders: [provider('openai', ['gpt-5'], false), provider('x', ['gpt-5'])],
    },
    null,
  ],
])('sees %s', (_, situation, problem) => {
  // The row is spread last, so its values replace those of the base.
  expect(
    findModelProblem({
      modelChoice: { kind: 'inherit' },
      primaries: [fast],
      defaultPrimary: null,
      availableProviders: [],
      isConnected: true,
      ...situation,
    }),
  ).toBe(problem);
});
