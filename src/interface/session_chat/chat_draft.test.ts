/*
 * Checks how the composer's draft goes along with the conversation that is shown, with what is
 * stored, with messages on their way and with other windows. Most tests put a draft store over
 * in-memory storage, pick a conversation with `show`, write with `setParts` and read
 * `submission().text`. `show` has to come before `setParts`, since it says whose draft is written.
 * Reloads are played by building new stores on the same storage, and other windows by further
 * stores with their own page and id.
 */
import { expect, it, vi } from 'vitest';
import { textParts } from '../composer/draft/draft_parts';
import { createWindowChannel } from '../data/window_channel';
import { createComposerDraftStore } from '../stores/composer_draft_store';
import type { ListedStorage } from '../stores/page_storage';
import { createSentMessageStore } from '../stores/sent_message_store';
import { createMemoryPageStorage, lockedStorage } from '../stores/testing/memory_storage';
import { createTestWindows } from '../stores/testing/test_windows';
import { createWindowNews } from '../stores/window_news';
import { createChatDraft as createDraft } from './chat_draft';
import { createUnkeptDrafts } from './unkept_drafts';

type DraftStore = Parameters<typeof createDraft>[0];
/**
 * The defaults are made anew for each call, so two drafts share sent messages only when a test
 * passes the same store to both.
 */
const createChatDraft = (
  store: DraftStore,
  keyOf: (sessionId: string | null) => string,
  isTaken: Parameters<typeof createDraft>[2] = async () => false,
  sent = createSentMessageStore(createMemoryPageStorage()),
) => createDraft(store, keyOf, isTaken, sent);

/** The only window. */
function createStore(storage: ListedStorage = createMemoryPageStorage()) {
  // Its `postMessage` does nothing, so no news leaves this window.
  const page = Object.assign(new EventTarget(), { postMessage() {} });
  const news = createWindowNews(createWindowChannel(page));
  return createComposerDraftStore(storage, page, news, createTestWindows().open('a'));
}

it('brings what comes late to the conversation that it is for', () => {
  const store = createStore(lockedStorage);
  const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new');
  draft.show('first');
  draft.setParts(textParts('Look at '));
  // Taken while `first` shows, so the words land there although `second` shows when they arrive.
  // The answer false goes with a change that the shown parts don't contain.
  const change = draft.changeLater();
  draft.show('second');
  expect(change((parts) => [...parts, ...textParts('this')])).toBe(false);
  expect(draft.parts.get()).toEqual([]);
  draft.show('first');
  expect(draft.submission().text).toBe('Look at this');
});

it('adds dictated words to the draft where they were said, also when that has got its session meanwhile', () => {
  const store = createStore();
  const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new');
  draft.show(null);
  draft.setParts(textParts('Look'));
  // Both are taken before there is a session, while the draft lies under `new`. `Look` then moves
  // to `first`, and the dictated words must follow it there.
  const [said, unsaid] = [draft.editor.changeTextLater(), draft.editor.changeTextLater()];
  draft.show('first');
  draft.show('second');
  said.change((text) => `${text} here`);
  // Null ends a dictation without words and leaves the draft as it is.
  unsaid.change(null);
  expect([draft.submission().text, store.get('first')?.text]).toEqual(['', 'Look here']);
});

// What `isTaken` answers decides: after false `Hello` returns in front of `And more`, after true
// it stays away.
it.each([
  ['gives back what nobody has', async () => false, 'Hello\nAnd more'],
  ['leaves what the daemon has', async () => true, 'And more'],
])('after a reload in the middle of a message %s', async (_case, isTaken, expected) => {
  vi.useFakeTimers();
  const storage = createMemoryPageStorage();
  const asked = vi.fn(isTaken);
  // Opens the page again on the same storage. The second that passes first runs what the page
  // before has scheduled for that time.
  const openPage = () => {
    vi.advanceTimersByTime(1000);
    const store = createStore(storage);
    const sent = createSentMessageStore(storage);
    const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new', asked, sent);
    draft.show('first');
    return { sent, draft };
  };
  const { draft } = openPage();
  draft.setParts(textParts('Hello'));
  // Neither `forget` nor `giveBack` follows, so the page goes away while the fate of the message
  // is open.
  draft.sent().leave('first');
  expect(draft.submission().text).toBe('');
  draft.setParts(textParts('And more'));
  // Leaving the conversation and coming back must not bring `Hello` back on the page that has sent
  // it.
  draft.show('second');
  draft.show('first');
  expect(draft.submission().text).toBe('And more');
  const next = openPage();
  expect(next.draft.submission().text).toBe('And more');
  // Right after the reload the message is still missing from the composer; the question about it
  // gets five seconds to be asked and answered.
  await vi.advanceTimersByTimeAsync(5000);
  expect(next.draft.submission().text).toBe(expected);
  expect(asked.mock.lastCall).toMatchObject([{ sessionId: 'first', text: 'Hello' }, 'first']);
  // Settled either way, the message must be gone from the list, or the next reload would ask
  // again.
  expect(next.sent.listUnheard('first')).toEqual([]);
  vi.useRealTimers();
});

it('asks ever more seldom for a message while nobody can tell what became of it', async () => {
  vi.useFakeTimers();
  const storage = createMemoryPageStorage();
  // Puts the message straight into storage, as a page that went away in the middle of sending
  // would leave it.
  createSentMessageStore(storage).keep('first', { text: 'Hello' }, 'first');
  vi.advanceTimersByTime(1000);
  // A rejection is no answer: the message may neither come back nor be dropped because of it.
  const isTaken = vi.fn<() => Promise<boolean>>(async () => Promise.reject(new Error('away')));
  const draft = createChatDraft(
    createStore(storage),
    (sessionId) => sessionId ?? 'new',
    isTaken,
    createSentMessageStore(storage),
  );
  draft.show('first');
  await vi.advanceTimersByTimeAsync(600_000);
  // Fewer than 30 calls in 600 seconds means more than 20 seconds between them on average.
  expect(isTaken.mock.calls.length).toBeLessThan(30);
  isTaken.mockResolvedValue(false);
  // The pauses may not grow without end: once there is an answer, it has to be heard within 30
  // seconds.
  await vi.advanceTimersByTimeAsync(30_000);
  expect(draft.submission().text).toBe('Hello');
  vi.useRealTimers();
});

it('brings a refused message back before what was written since, also into a conversation left since', () => {
  const draft = createChatDraft(createStore(), (sessionId) => sessionId ?? 'new');
  // The second round leaves the conversation before the message is settled, so the same steps have
  // to work on a draft that isn't shown.
  for (const isLeft of [false, true]) {
    draft.show('first');
    draft.setParts(textParts('Hello'));
    const sent = draft.sent();
    draft.setParts(textParts('Hello, and one more thing'));
    if (isLeft) draft.show('second');
    // Cuts the sent words off the front: `Hello, and one more thing` becomes `, and one more
    // thing`. `giveBack` later puts `Hello` and a line break before that.
    sent.leave('first');
    draft.show('first');
    expect(draft.submission().text).toBe(', and one more thing');
    if (isLeft) draft.show('second');
    sent.giveBack();
    draft.show('first');
    expect(draft.submission().text).toBe('Hello\n, and one more thing');
  }
});

it('puts what was written before the conversation was known behind its older draft', () => {
  const store = createStore();
  store.set('first', { text: 'Older' });
  const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new');
  draft.show(null);
  draft.setParts(textParts('New'));
  // Moves `New` from the key `new` to `first`, on a line behind `Older`, and leaves nothing under
  // the old key. Otherwise the words would turn up again in the next new conversation.
  draft.show('first');
  expect([draft.submission().text, store.get('first')?.text, store.get('new')]).toEqual([
    'Older\nNew',
    'Older\nNew',
    null,
  ]);
});

/** The event by which a page hears that another window has deleted a draft. */
const tellStored = (page: EventTarget, name: string) =>
  page.dispatchEvent(
    Object.assign(new Event('storage'), { key: `tessarin:composer_drafts:v1:${name}`, newValue: null }),
  );

it('empties the composer when the user deletes all drafts', () => {
  const store = createStore();
  // One key whatever the session is, so showing null is enough in the tests that use it.
  const draft = createChatDraft(store, () => 'chat');
  draft.show(null);
  // Lets the composer hear of changes in the store. The expectation comes right after `forgetAll`,
  // so it has to hear at once.
  const stopFollowing = draft.followStore();
  draft.setParts(textParts('Never mind'));
  store.forgetAll();
  expect([draft.submission().text, store.get('chat')]).toEqual(['', null]);
  stopFollowing();
});

it('lets go of a message that another window has sent, unless the user has written on here', () => {
  vi.useFakeTimers();
  const storage = createMemoryPageStorage();
  const windows = createTestWindows();
  // The two stores share the storage but no news channel, so what the first one clears reaches the
  // other page by the storage event alone.
  const first = createComposerDraftStore(storage, new EventTarget(), undefined, windows.open('a'));
  const changes = ['', ' and more'].map((change) => {
    first.set('chat', { text: 'Hello' });
    const page = new EventTarget();
    const draft = createChatDraft(
      createComposerDraftStore(storage, page, undefined, windows.open('b')),
      () => 'chat',
    );
    draft.show(null);
    const stopFollowing = draft.followStore();
    // Without a change the draft stays just as the other window left it, and so it empties with
    // that. Once written on, it belongs to this window and stays.
    if (change) draft.setParts(textParts(draft.submission().text + change));
    first.clear('chat');
    // Sent by hand, as the in-memory storage has no browser behind it. The key names the draft
    // and, after the @, the window that kept it.
    tellStored(page, 'chat@a');
    stopFollowing();
    return draft.submission().text;
  });
  expect(changes).toEqual(['', 'Hello and more']);
  vi.useRealTimers();
});

/** Two windows that hear of each other, and what they have to hear by now. */
function openTwoWindows(storage: ListedStorage) {
  const pages = [new EventTarget(), new EventTarget()];
  const open = createTestWindows();
  const windows = pages.map((page, index) => {
    // What one page posts arrives at the other as a message: index 0 sends to 1, and 1 to 0.
    const postMessage = (data: unknown) =>
      pages[1 - index]?.dispatchEvent(new MessageEvent('message', { data }));
    // `Object.assign` returns the page itself, so channel, store and the storage events of `heard`
    // all work on one object.
    const news = createWindowNews(createWindowChannel(Object.assign(page, { postMessage })));
    const draft = createChatDraft(
      createComposerDraftStore(storage, page, news, open.open(`${index}`)),
      () => 'chat',
    );
    draft.followStore();
    return draft;
  });
  // Lets a second pass for what is scheduled, then sends each page the storage event for the
  // other's draft, whether or not one was deleted.
  const heard = () => {
    vi.advanceTimersByTime(1000);
    pages.forEach((page, index) => void tellStored(page, `chat@${1 - index}`));
  };
  return { windows, heard };
}

// The first window empties when its text is what was sent or what the sent text grew from. `Hello
// or less` stays after `Hello and more` was sent, and `Hello` stays after `Other words`.
it.each([
  ['nothing else', '', '', ['', '']],
  ['what it has written on', ' and more', '', ['', '']],
  ['the same, where the first has written on', ' and more', ' or less', ['Hello or less', '']],
  ['other words', null, '', ['Hello', '']],
])('two windows show a text, and one sends it with %s', (_what, typedThere, typedHere, left) => {
  vi.useFakeTimers();
  const { windows, heard } = openTwoWindows(createMemoryPageStorage());
  const [here, there] = windows;
  here?.show(null);
  here?.setParts(textParts('Hello'));
  // The second window has to learn of `Hello` before it shows the chat, or it would start from an
  // empty draft.
  heard();
  there?.show(null);
  // Skipped for empty text, so that the first window then counts as not written on.
  if (typedHere) here?.setParts(textParts(`Hello${typedHere}`));
  there?.setParts(textParts(typedThere === null ? 'Other words' : `Hello${typedThere}`));
  heard();
  there?.sent().leave(null);
  heard();
  expect([here?.submission().text, there?.submission().text]).toEqual(left);
  vi.useRealTimers();
});

it('two windows that open at once show what the last ones have left, and one of them sends it', () => {
  vi.useFakeTimers();
  const storage = createMemoryPageStorage();
  // Comes from its own set of test windows, so the two that open later don't have it among theirs.
  const earlier = createComposerDraftStore(
    storage,
    new EventTarget(),
    undefined,
    createTestWindows().open('c'),
  );
  earlier.set('chat', { text: 'Hello' });
  const { windows, heard } = openTwoWindows(storage);
  for (const draft of windows) draft.show(null);
  // The second window sends a text that neither of the two has written, and it must vanish from
  // both.
  windows[1]?.sent().leave(null);
  heard();
  expect(windows.map((draft) => draft.submission().text)).toEqual(['', '']);
  vi.useRealTimers();
});

it('shows what a closed window has left once the user is here', () => {
  const storage = createMemoryPageStorage();
  const windows = createTestWindows();
  const [other, own] = ['a', 'b'].map((id) => {
    const store = createComposerDraftStore(storage, new EventTarget(), undefined, windows.open(id));
    const draft = createChatDraft(store, () => 'chat');
    draft.show(null);
    draft.followStore();
    return draft;
  });
  other?.setParts(textParts('Hello'));
  own?.setParts([]);
  // Closing alone doesn't change the empty composer of the other window; the text arrives when the
  // user visits that one.
  windows.close('a');
  expect(own?.submission().text).toBe('');
  windows.visit('b');
  expect(own?.submission().text).toBe('Hello');
});

it('names what a reload would take along: files and very long texts, also of conversations left since', () => {
  const store = createStore();
  const messages = createSentMessageStore(createMemoryPageStorage());
  const draft = createChatDraft(store, (sessionId) => sessionId ?? 'new', undefined, messages);
  // Reads both lists whenever it is asked, so a message counts as a draft before it is sent and as
  // a sent message afterwards.
  const unkept = createUnkeptDrafts(() => [...store.listOwn(), ...messages.listOwn()]);
  const file = { type: 'file', attachmentId: 'a', name: 'a.pdf', mimeType: 'application/pdf' } as const;
  draft.show('first');
  draft.setParts(textParts('short'));
  // A short text survives a reload in storage, so it is no reason for a warning.
  expect(unkept.hasChanges()).toBe(false);
  draft.setParts([file, ...textParts('short')]);
  draft.show('second');
  draft.setParts(textParts(`A story ${'x'.repeat(70_000)}`));
  // The story is cut after 40 characters: the 8 of `A story ` and 32 times `x`, then the ellipsis.
  const name = `a.pdf, A story ${'x'.repeat(32)}…`;
  expect(unkept.getName()).toBe(name);
  const sent = draft.sent();
  // The name stays the same, as the long text is still unsettled among the sent messages. `forget`
  // drops it there, and the file in `first` is what remains.
  sent.leave('second');
  expect(unkept.getName()).toBe(name);
  sent.forget();
  expect(unkept.getName()).toBe('a.pdf');
});
