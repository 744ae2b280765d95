import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { assistantDraftKey, createComposerDraftStore, teamDraftKey } from './composer_draft_store';
import { createMemoryPageStorage } from './testing/memory_storage';

const KEY = 'tessarin:composer_drafts:v1';

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
});

it('brings the texts back after a reload, and all of a draft before it', () => {
  const storage = createMemoryPageStorage();
  const store = createComposerDraftStore(storage);
  const draft = { text: 'a', draftParts: [{ type: 'text' }], draftAttachments: [{ id: 1 }] };
  store.set('one', draft);
  store.set('two', { text: ' ' });
  expect(store.get('one')).toEqual({ ...draft, updatedAt: 1000 });
  store.save();
  const reloaded = createComposerDraftStore(storage);
  expect(reloaded.get('one')).toEqual({ text: 'a', draftParts: [], draftAttachments: [], updatedAt: 1000 });
  expect(reloaded.get('two')?.updatedAt).toBe(1001);
  reloaded.set('one', { text: '' });
  expect(reloaded.get('one')).toBeNull();
  // Written together, once the user pauses.
  expect(storage.read(KEY)).toContain('"a"');
  vi.advanceTimersByTime(1000);
  expect(storage.read(KEY)).toBe('{"two":{"text":" ","updatedAt":1001}}');
});

it('keeps the text of a window while another one sends its own', () => {
  const storage = createMemoryPageStorage();
  const windows = [new EventTarget(), new EventTarget()] as const;
  const [one, other] = windows.map((events) => createComposerDraftStore(storage, events));
  const write = (store: typeof one, text: string, heardBy: EventTarget) => {
    store?.set('chat', { text });
    vi.advanceTimersByTime(500);
    heardBy.dispatchEvent(Object.assign(new Event('storage'), { key: KEY }));
    vi.advanceTimersByTime(500);
  };
  const read = () => createComposerDraftStore(storage).get('chat')?.text;
  write(one, 'mine', windows[1]);
  write(other, 'sent', windows[0]);
  write(other, '', windows[0]);
  expect(read()).toBe('mine');
  // Written after the other window's, it also stays.
  write(other, 'sent', windows[0]);
  write(one, 'mine, too', windows[1]);
  write(other, '', windows[0]);
  expect(read()).toBe('mine, too');
  // A page that is loaded anew finds its own text, and once both are gone, neither is lost.
  write(other, 'theirs', windows[0]);
  one?.leave();
  const reloaded = createComposerDraftStore(storage);
  expect(reloaded.get('chat')?.text).toBe('mine, too');
  for (const store of [other, reloaded]) store?.leave();
  expect(read()).toBe('theirs\nmine, too');
});

it('brings a text back once that several windows have left, also where one has written on', () => {
  const storage = createMemoryPageStorage();
  const windows = ['mine', 'mine', 'theirs', 'mine, and more'].map((text) => {
    const store = createComposerDraftStore(storage);
    store.set('chat', { text });
    vi.advanceTimersByTime(1);
    return store;
  });
  for (const store of windows) store.leave();
  expect(createComposerDraftStore(storage).get('chat')?.text).toBe('theirs\nmine, and more');
});

it('takes over what pages of an earlier version have left, once', () => {
  const id = crypto.randomUUID();
  const stored = {
    [`chat:1:sent:${id}`]: { text: 'sent', updatedAt: 2 },
    [`chat:1:left:${id}`]: { text: 'left', updatedAt: 3 },
    [id]: { text: 'since then', updatedAt: 4, conversation: 'chat:1', state: 'left' },
    [`chat:2:left:${id}`]: { text: 'elsewhere', updatedAt: 5 },
  };
  const storage = createMemoryPageStorage({ [KEY]: JSON.stringify(stored) });
  const store = createComposerDraftStore(storage);
  expect(store.get('chat:1')?.text).toBe('left\nsince then');
  expect(store.listUnheard('chat:1')).toMatchObject([{ text: 'sent', sentAtUnixMs: 2 }]);
  store.clearByPrefix('chat:');
  store.save();
  expect(storage.read(KEY)).toBe('{}');
});

it('leaves the text of a closed window for when the conversation is next opened', () => {
  const storage = createMemoryPageStorage();
  const [open, closed] = [createComposerDraftStore(storage), createComposerDraftStore(storage)];
  open.set('chat', { text: 'mine' });
  closed.set('chat', { text: 'theirs' });
  closed.leave();
  open.set('chat', { text: 'mine, sent' });
  open.save();
  open.clear('chat');
  open.save();
  expect(open.get('chat')?.text).toBe('theirs');
  open.clear('chat');
  open.save();
  expect(createComposerDraftStore(storage).get('chat')).toBeNull();
});

it('stores the latest 50 texts and none that is too long', () => {
  const storage = createMemoryPageStorage({ [KEY]: '{"broken":7}' });
  const store = createComposerDraftStore(storage);
  for (let index = 0; index <= 50; index += 1) store.set(`draft-${index}`, { text: 'a' });
  const storedKeys = () => {
    store.save();
    return Object.keys(JSON.parse(storage.read(KEY) ?? ''));
  };
  expect(storedKeys()).toHaveLength(50);
  expect(storedKeys()).not.toContain('draft-0');
  const long = 'a'.repeat(65_537);
  store.set('draft-50', { text: long });
  expect(storedKeys()).not.toContain('draft-50');
  expect(store.get('draft-50')?.text).toBe(long);
});

it('moves a draft only to a free key', () => {
  const store = createComposerDraftStore(createMemoryPageStorage());
  store.set('new', { text: 'a', draftParts: [1] });
  store.set('taken', { text: 'b' });
  store.promote('new', 'taken');
  store.promote('new', 'new');
  expect([store.get('new')?.text, store.get('taken')?.text]).toEqual(['a', 'b']);
  store.promote('new', 'real');
  expect([store.get('new'), store.get('real')?.draftParts]).toEqual([null, [1]]);
  store.clearByPrefix('re');
  expect([store.get('real'), store.get('taken')?.text]).toEqual([null, 'b']);
});

it('names the drafts of assistant and groups', () => {
  expect([
    assistantDraftKey(' s ', ''),
    assistantDraftKey(null, 'c'),
    teamDraftKey('', ' t ', ' '),
    teamDraftKey('s', 't', 'm'),
    teamDraftKey('s', ' '),
  ]).toEqual([
    'assistant:s:__default__',
    'assistant:space_default:c',
    'team:space_default:t:principal',
    'team:s:t:m',
    null,
  ]);
});
