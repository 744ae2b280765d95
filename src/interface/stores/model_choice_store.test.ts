/*
 * Checks how a stored choice of model is read back, and which of several stored choices wins.
 */
import { expect, it } from 'vitest';
import { createModelChoiceStore, parseModelChoice } from './model_choice_store';
import { createMemoryPageStorage } from './testing/memory_storage';

// `reset` is a command and no choice, so it reads as null. A blank id or name spoils the choice,
// but ` g` keeps its space. A group name that is no text is left out, as are unknown fields.
it.each([
  ['', null],
  ['[]', null],
  ['{"kind":"reset"}', null],
  ['{"kind":"inherit","groupId":"g"}', { kind: 'inherit' }],
  ['{"kind":"group","groupId":" "}', null],
  ['{"kind":"group","groupId":" g","groupName":7}', { kind: 'group', groupId: ' g' }],
  ['{"kind":"pair","providerName":" ","modelId":"m"}', null],
  [
    '{"kind":"pair","providerName":"p","modelId":"m","x":1}',
    { kind: 'pair', providerName: 'p', modelId: 'm' },
  ],
])('reads the stored choice %s', (text, choice) => {
  expect(parseModelChoice(text)).toEqual(choice);
});

it("prefers the session's choice, then the project's, then the last one", () => {
  const storage = createMemoryPageStorage();
  const store = createModelChoiceStore(storage);
  const scope = { sessionId: 's', projectId: 'p' };
  const last = { kind: 'group', groupId: 'last' } as const;
  const ofProject = { kind: 'group', groupId: 'project' } as const;
  const ofSession = { kind: 'pair', providerName: 'a', modelId: 'b' } as const;
  // Resolves before and after each save, so that each step shows the new choice overtaking the one
  // before.
  const resolved = [store.resolveModelChoice(scope)];
  store.saveModelChoice({ choice: last });
  resolved.push(store.resolveModelChoice(scope));
  store.setProjectModelChoice('p', ofProject);
  resolved.push(store.resolveModelChoice(scope));
  store.setSessionModelChoice('s', ofSession);
  resolved.push(store.resolveModelChoice(scope));
  expect(resolved).toEqual([{ kind: 'inherit' }, last, ofProject, ofSession]);

  // With both ids given, the reset removes all three stored keys, the last used choice among them.
  store.saveModelChoice({ ...scope, choice: { kind: 'reset' } });
  expect(storage.all()).toEqual({});
});
