/*
 * Runs several composer draft stores against one memory storage, each as a window with its own
 * page, and checks which texts survive a reload, a closed window or a sent message. Opening an id
 * again stands for a reload: the new store has an empty memory and finds only what was stored.
 * News passes between the pages at once, while time moves only where a test advances it, so stamps
 * and results are exact. Most cases turn on who may take over a text and when two texts count as
 * one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createWindowChannel } from '../data/window_channel';
import { assistantDraftKey, createComposerDraftStore, teamDraftKey } from './composer_draft_store';
import { createMemoryPageStorage } from './testing/memory_storage';
import { createTestWindows } from './testing/test_windows';
import { createWindowNews } from './window_news';

/**
 * Stored keys continue this with a colon, the draft key, an @ and the window's id.
 */
const KEY = 'tessarin:composer_drafts:v1';

beforeEach(() => {
  // With the clock standing still, a store's first draft gets the stamp 1000 and its next one
  // 1001, since each stamp must exceed the last.
  vi.useFakeTimers({ now: 1000 });
});
afterEach(() => {
  vi.useRealTimers();
});

/** Windows that share a storage. One that is opened again under its name is loaded anew. */
function createWindows(stored = {}) {
  const storage = createMemoryPageStorage(stored);
  const windows = createTestWindows();
  const pages = new Map<string, EventTarget>();
  function open(id: string) {
    const page = new EventTarget();
    pages.set(id, page);
    const postMessage = (data: unknown) => {
      // The sender must not hear its own news: it would then treat its own message as sent by
      // another window.
      for (const other of pages.values())
        if (other !== page) other.dispatchEvent(new MessageEvent('message', { data }));
    };
    // The page serves as its own channel: it receives the messages of the others and posts to
    // them.
    const news = createWindowNews(createWindowChannel(Object.assign(page, { postMessage })));
    return createComposerDraftStore(storage, page, news, windows.open(id));
  }
  function close(id: string): void {
    // A closed page hears no more news, but its stored texts stay for other windows to take.
    pages.delete(id);
    windows.close(id);
  }
  return { storage, open, close };
}

it('brings the texts back after a reload, and all of a draft before it', () => {
  const { storage, open } = createWindows();
  const store = open('a');
  const draft = { text: 'a', draftParts: [{ type: 'text' }], draftAttachments: [{ id: 1 }] };
  store.set('one', draft);
  store.set('two', { text: ' ' });
  expect(store.get('one')).toEqual({ ...draft, updatedAt: 1000 });
  const reloaded = open('a');
  expect(reloaded.get('one')).toEqual({ text: 'a', draftParts: [], draftAttachments: [], updatedAt: 1000 });
  expect(reloaded.get('two')?.updatedAt).toBe(1001);
  // Empty text without parts or attachments counts as no draft, so the stored entry goes as well.
  reloaded.set('one', { text: '' });
  expect(reloaded.get('one')).toBeNull();
  expect(storage.all()).toEqual({ [`${KEY}:two@a`]: '{"text":" ","updatedAt":1001}' });
});

it('gives each window its own words again, and what a closed one has left to whoever shows its beginning', () => {
  const { open, close } = createWindows();
  const write = (id: string, text: string) => {
    open(id).set('chat', { text });
    vi.advanceTimersByTime(1);
  };
  // The order matters: b looks first and could take what a closed window has left before a sees
  // it.
  const texts = () => ['b', 'a'].map((id) => open(id).get('chat')?.text);
  write('a', 'ask Tom');
  write('b', 'Please ask Tomoko');
  write('c', 'ask Tom, and soon');
  // The text of c begins with that of a, but c is still open, so a must not take it.
  expect(texts()).toEqual(['Please ask Tomoko', 'ask Tom']);
  close('c');
  expect(texts()).toEqual(['Please ask Tomoko', 'ask Tom, and soon']);
  write('c', 'ask Tom');
  for (const id of ['a', 'b', 'c']) close(id);
  // The new window shows nothing yet, and every text begins with nothing, so it takes all three.
  // The last "ask Tom" is a mere beginning of "ask Tom, and soon" and is dropped; the others are
  // joined by their stamps, 1001 before 1002.
  expect(open('d').get('chat')?.text).toBe('Please ask Tomoko\nask Tom, and soon');
});

it('holds a text once that another window went on with, and both where one was written apart', () => {
  /** What windows write one after another, each behind its name, and what the next start finds. */
  const cases: [written: string[], found: string][] = [
    [['a: on Monday.', 'b: Ann, on Monday.'], 'Ann, on Monday.'],
    [
      ['a: on Monday.', 'b: So on Monday.', 'c: Ann! So on Monday.', 'c: Ann! So on Monday. Tom'],
      'Ann! So on Monday. Tom',
    ],
    [['a: ask Tom', 'b: Please ask Tomoko'], 'ask Tom\nPlease ask Tomoko'],
    [['a: on Monday.', 'b: on', 'b: Ann, on Monday.'], 'on Monday.\nAnn, on Monday.'],
    [['a: on Monday.', 'b: Ann, on Monday.', 'a: on Monday. Tom'], 'Ann, on Monday.\non Monday. Tom'],
    [['b: ', 'a: ask Tom', 'b: Please ask Tomoko'], 'ask Tom\nPlease ask Tomoko'],
  ];
  // In the first case b is shown "on Monday." and puts "Ann, " before it, so that text stays its
  // origin and a's copy is dropped. In the fourth, b first cuts it down to "on", which ends the
  // origin, and both texts are kept.
  const found = cases.map(([written]) => {
    const { open, close } = createWindows();
    const stores = new Map<string, ReturnType<typeof open>>();
    for (const line of written) {
      // A line such as "b: " has no text: that window only looks, here before a has written
      // anything.
      const [id = '', text = ''] = line.split(': ');
      const store = stores.get(id) ?? open(id);
      // It shows what is there.
      if (!stores.has(id)) store.get('chat');
      stores.set(id, store);
      if (text) store.set('chat', { text });
      // Each store counts its own stamps, so only the clock puts the drafts of different windows
      // in order.
      vi.advanceTimersByTime(1);
    }
    for (const id of stores.keys()) close(id);
    return open('next').get('chat')?.text;
  });
  expect(found).toEqual(cases.map(([, text]) => text));
});

it('leaves the text of a closed window for when the conversation is next opened', () => {
  const { open, close } = createWindows();
  const [here, closed] = [open('a'), open('b')];
  here.set('chat', { text: 'mine' });
  closed.set('chat', { text: 'theirs' });
  close('b');
  // "theirs" doesn't begin with "mine", so it stays stored until the composer is empty.
  expect(here.get('chat')?.text).toBe('mine');
  here.clear('chat');
  expect(here.get('chat')?.text).toBe('theirs');
  here.clear('chat');
  expect(open('a').get('chat')).toBeNull();
});

it('takes what was sent from a window, too, whose page is away just then', () => {
  const { storage, open } = createWindows({ [`${KEY}:chat@loading`]: '{"text":"ask Tom","updatedAt":1}' });
  const store = open('a');
  open('loading');
  store.set('chat', { text: 'ask Tom, please' });
  store.clear('chat');
  // The sent text begins with the stored "ask Tom", so that entry is removed from the storage
  // directly, without help from its window.
  store.tellSent('chat', 'ask Tom, please');
  expect(storage.all()).toEqual({});
});

it('loses no word, whatever two or three windows do', () => {
  for (let seed = 1; seed <= 60; seed += 1) {
    // Choices follow from the seed alone, so a failing run can be repeated. The products stay far
    // below 2 ** 53 and are therefore exact.
    let state = seed;
    const choose = (count: number) => {
      state = (state * 48_271) % 2_147_483_647;
      return state % count;
    };
    const { open, close } = createWindows();
    const pages = new Map<string, ReturnType<typeof open>>();
    const end = (id: string) => pages.delete(id) && close(id);
    const written: string[] = [];
    let said = '';
    for (let step = 0; step < 30; step += 1) {
      if (pages.size === 0 || (pages.size < 3 && choose(3) === 0)) pages.set(`${step}`, open(`${step}`));
      const id = [...pages.keys()][choose(pages.size)] ?? '';
      const text = pages.get(id)?.get('chat')?.text ?? '';
      const action = choose(5);
      // One step in five sends the shown text, in the order of a composer: it is emptied first,
      // then the others are told. Sent words count as kept.
      if (action === 0) {
        said += text;
        pages.get(id)?.clear('chat');
        pages.get(id)?.tellSent('chat', text);
      } else {
        // The brackets keep the words apart: a bare 1 would also be found in 11.
        written.push(`<${step}>`);
        pages.get(id)?.set('chat', { text: choose(2) === 0 ? `${text}<${step}>` : `<${step}>${text}` });
      }
      // Actions 1 to 3 follow the writing: a reload under the same id, the end of this window, or,
      // one time in three, the end of all.
      if (action === 1) pages.set(id, open(id));
      if (action === 2) end(id);
      if (action === 3 && choose(3) === 0) for (const each of [...pages.keys()]) end(each);
    }
    for (const each of [...pages.keys()]) end(each);
    const found = said + open('last').get('chat')?.text;
    // The seed stands in both arrays, so a failure names it beside the lost words.
    expect([seed, ...written.filter((word) => !found.includes(word))]).toEqual([seed]);
  }
});

it('forgets all drafts in every window, also those that are nowhere stored', () => {
  const { storage, open } = createWindows({ [`${KEY}:chat@closed`]: '{"text":"left","updatedAt":1}' });
  const stores = ['a', 'b'].map(open);
  // Above 65,536 characters a text is kept in memory only, so the first window can forget it only
  // through the news from the second.
  const long = { text: 'a'.repeat(70_000), draftParts: [{ type: 'file' }] };
  for (const store of stores) store.set('chat', long);
  stores[0]?.set('other', { text: 'short' });
  stores[1]?.forgetAll();
  expect([stores.flatMap((store) => store.listOwn()), storage.all()]).toEqual([[], {}]);
});

it('stores the latest 50 texts and none that is too long', () => {
  const { storage, open } = createWindows();
  const store = open('a');
  // These are 51 drafts with rising stamps; the last one pushes out draft-0, the oldest.
  for (let index = 0; index <= 50; index += 1) store.set(`draft-${index}`, { text: 'a' });
  const storedTexts = () => Object.entries(storage.all()).filter(([, text]) => text.includes('"a'));
  expect(storedTexts()).toHaveLength(50);
  expect(storage.read(`${KEY}:draft-0@a`)).toBeNull();
  const long = 'a'.repeat(65_537);
  // The short text stored before must go too, or a reload would bring back an outdated draft.
  store.set('draft-50', { text: long });
  expect(storedTexts()).toHaveLength(49);
  expect(store.get('draft-50')?.text).toBe(long);
});

it('moves a draft only to a free key', () => {
  const store = createWindows().open('a');
  store.set('new', { text: 'a', draftParts: [1] });
  store.set('taken', { text: 'b' });
  store.promote('new', 'taken');
  // Moving a draft onto its own key must do nothing, as setting and then clearing it would lose
  // it.
  store.promote('new', 'new');
  expect([store.get('new')?.text, store.get('taken')?.text]).toEqual(['a', 'b']);
  store.promote('new', 'real');
  expect([store.get('new'), store.get('real')?.draftParts]).toEqual([null, [1]]);
  store.clearByPrefix('re');
  expect([store.get('real'), store.get('taken')?.text]).toEqual([null, 'b']);
});

it('names the drafts of assistant and groups', () => {
  // Keys are trimmed, and blank ones get a default, except the team: without it there is no key.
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
