import { expect, it } from 'vitest';
import { textParts } from '../composer/draft/draft_parts';
import { createComposerDraftStore } from '../stores/composer_draft_store';
import { createChatDraft } from './chat_draft';

it('brings what comes late to the conversation that it is for', () => {
  const store = createComposerDraftStore({ read: () => null, write: () => {}, remove: () => {} });
  const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new');
  draft.show('first');
  draft.setParts(textParts('Look at '));
  const change = draft.changeLater();
  draft.show('second');
  expect(change((parts) => [...parts, ...textParts('this')])).toBe(false);
  expect(draft.parts.get()).toEqual([]);
  draft.show('first');
  expect(draft.submission().text).toBe('Look at this');
});

it('keeps a refused message for whoever opens the conversation next, until another try has gone through', () => {
  const store = createComposerDraftStore({ read: () => null, write: () => {}, remove: () => {} });
  const open = () => {
    const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new');
    draft.show('first');
    return draft;
  };
  const draft = open();
  draft.setParts(textParts('Hello'));
  const sent = draft.sent(draft.submission());
  sent.clear('first');
  sent.keepForLater('first');
  expect([draft.submission().text, open().submission().text]).toEqual(['', 'Hello']);
  sent.forget('first');
  expect(open().submission().text).toBe('');
});

it('takes a sent message out of what the user goes on writing, also in a conversation left since', () => {
  const store = createComposerDraftStore({ read: () => null, write: () => {}, remove: () => {} });
  const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new');
  for (const isLeft of [false, true]) {
    draft.show('first');
    draft.setParts(textParts('Hello'));
    const sent = draft.sent(draft.submission());
    draft.setParts(textParts('Hello, and one more thing'));
    if (isLeft) draft.show('second');
    sent.clear('first');
    draft.show('first');
    expect(draft.submission().text).toBe(', and one more thing');
  }
});
