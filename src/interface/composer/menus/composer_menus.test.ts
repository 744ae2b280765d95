/*
 * Tests the composer's menus against a text field that is only the variable text, with file search
 * and command running replaced by mocks. type stands for the user's typing, while setText stands
 * for changes made by the menus themselves, and both report back through followText. Timers are
 * fake, so the pause before a search, the late answers and the repeats happen only when a test
 * advances the clock. beforeEach builds fresh menus over an empty draft, and a test that needs
 * other surroundings calls openMenus again.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { ProjectFileList } from '../../data/resource_operations';
import { createComposerMenus, type MenuSurroundings } from './composer_menus';
import { filterCommands, listCommands, type SlashCommand } from './slash_commands';
import { findTrigger, type TriggerCharacter, textBeforeCommand } from './triggers';

const commands: SlashCommand[] = (['steer', 'queue', 'file'] as const).map((id) => ({
  id,
  label: `Label ${id}`,
  reference: `/${id}`,
  description: '',
}));
const searchFiles = vi.fn<(query: string) => Promise<ProjectFileList>>();
const ran = vi.fn();
let text: string;
let menus: ReturnType<typeof createComposerMenus>;

function openMenus(surroundings: Partial<MenuSurroundings> = {}): void {
  menus = createComposerMenus({
    getText: () => text,
    // A completed word comes back as text that wasn't typed. It ends in a blank, so the last word
    // is empty and the menu closes by itself.
    setText(next) {
      text = next;
      menus.followText(text, false);
    },
    getCommands: () => commands,
    runCommand: ({ id }) => ran(id),
    getProjectFiles: () => [],
    searchFiles,
    addFileReference: () => false,
    getKnownSkills: () => undefined,
    // One scoped id, one entry without a name and one without an id, which toSkillEntries leaves
    // out.
    loadSkills: async () => [{ id: '@pkg:review', name: 'Review' }, { id: 'plan' }, { name: 'nameless' }],
    pressEnter: () => ran('Enter'),
    ...surroundings,
  });
  type('');
}

function type(next: string): void {
  text = next;
  menus.followText(text, true);
}

const shownItems = () => menus.open.get()?.items;

beforeEach(() => {
  vi.useFakeTimers();
  searchFiles
    .mockReset()
    .mockImplementation(async (query) => ({ files: [`docs/${query}.md`], indexing: false }));
  ran.mockReset();
  openMenus();
});
afterEach(() => menus.stop());

it.each<[string, TriggerCharacter, string | null]>([
  ['see /co', '/', 'co'],
  ['a/b', '/', null],
  ['line\n@', '@', ''],
  ['a@b', '@', null],
  ['see @x y', '@', null],
  ['see @types/@scope/x', '@', 'types/@scope/x'],
  ['a #b', '#', 'b'],
  ['a ##', '#', null],
  ['看@文档/a', '@', '文档/a'],
  ['看@a.md和@b', '@', 'b'],
  ['发给a@b', '@', null],
  ['好的，/co', '/', 'co'],
  ['去/项目/c', '/', null],
  ['开/关', '/', null],
  ['𠮷#', '#', ''],
])('finds in %j behind %s: %j', (draft, character, query) => {
  // A bare character gives an empty query, and ?? keeps that apart from null, where no trigger was
  // found. In "去/项目/c" the first slash stands between Chinese characters and the second is never
  // tried, since the search only goes back.
  expect(findTrigger(draft, character)?.query ?? null).toBe(query);
});

it('offers the commands that the screen can run', () => {
  // Each text is its own key, so a query can aim at a single description, such as
  // "clearDescription".
  const texts = new Proxy({}, { get: (_, key) => `${String(key)}` }) as Parameters<typeof listCommands>[1];
  const offered = (conditions: Partial<Parameters<typeof listCommands>[0]>, query = '') =>
    filterCommands(
      listCommands(
        { hasSession: false, canSetYolo: false, isYoloOn: false, canQueue: false, ...conditions },
        texts,
      ),
      query,
    ).map(({ id }) => id);
  expect(offered({})).toEqual(['clear', 'steer', 'file', 'skill']);
  expect(offered({ hasSession: true, canSetYolo: true, canQueue: true })).toHaveLength(7);
  expect(offered({ hasSession: true }, ' COMP ')).toEqual(['compact']);
  // "clearDescription" has an "s" too, but texts count only when no id begins with the query.
  expect(offered({}, 's')).toEqual(['steer', 'skill']);
  expect(offered({}, 'clearDesc')).toEqual(['clear']);
});

it('filters by what is typed, moves round the ends, and picks', () => {
  // No id begins with "e", so the labels are searched, and all three contain it.
  type('hello /e');
  expect(shownItems()).toHaveLength(3);
  const highlights = ['ArrowUp', 'ArrowDown', 'ArrowDown'].map((key) => {
    menus.pressKey(key);
    return menus.open.get()?.highlight;
  });
  // From 0, up gives (0 - 1 + 3) % 3 = 2, then down gives 0 and 1, which is "queue".
  expect(highlights).toEqual([2, 0, 1]);
  expect([menus.pressKey('Enter'), ran.mock.calls, menus.open.get()]).toEqual([true, [['queue']], null]);
  // The blank behind the name ends the word, so there is no trigger left.
  type('/steer ');
  expect(menus.open.get()).toBeNull();
});

it.each(['go to /usr/bin', 'ask @nobody', 'see #zzz'])('leaves all keys but Escape in %j', async (draft) => {
  // A bare "@" finds a file, so the list has been filled before the longer query empties it.
  searchFiles.mockImplementation(async (query) => ({ files: query ? [] : ['README'], indexing: false }));
  type(draft.slice(0, draft.search(/[/@#]/) + 1));
  await vi.advanceTimersByTimeAsync(0);
  type(draft);
  // Longer than the 150 ms pause: while the search still runs, Enter would be kept instead of let
  // through.
  await vi.advanceTimersByTimeAsync(200);
  // Escape must come last, because it closes the menu that the other keys are tried on.
  expect([shownItems(), ...['Enter', 'Tab', 'ArrowUp', 'Escape'].map(menus.pressKey)]).toEqual([
    [],
    false,
    false,
    false,
    true,
  ]);
});

it('closes the commands when their text has gone, whoever took it', () => {
  type('what does /clear');
  menus.followText('', false);
  expect(menus.open.get()).toBeNull();
});

it('leaves the draft whole when the commands were opened without typing', () => {
  expect(['look /fi', 'see docs/a.md now'].map(textBeforeCommand)).toEqual(['look ', 'see docs/a.md now']);
});

it('searches files after a pause, drops late answers and completes the mention', async () => {
  const answers: ((list: ProjectFileList) => void)[] = [];
  searchFiles.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  type('see @');
  await vi.advanceTimersByTimeAsync(0);
  type('see @p');
  await vi.advanceTimersByTimeAsync(100);
  type('see @pl');
  await vi.advanceTimersByTimeAsync(150);
  // "p" is never asked for: "pl" came after 100 ms and cleared its timer.
  expect(searchFiles.mock.calls).toEqual([[''], ['pl']]);
  answers[1]?.({ files: ['docs/plan.md'], indexing: false });
  // The older answer arrives last and must not replace the newer files.
  answers[0]?.({ files: ['old.md'], indexing: false });
  await vi.advanceTimersByTimeAsync(0);
  expect(menus.open.get()).toMatchObject({ kind: 'file', items: ['docs/plan.md'], query: 'pl' });
  expect([menus.pressKey('Enter'), text, menus.open.get()]).toEqual([true, 'see @docs/plan.md ', null]);
});

it.each([
  ['see @pla', [], 'see @docs/pla.md '],
  ['see @gone', [['Enter']], 'see @gone'],
])('keeps Enter in %j until the search has answered', async (draft, pressed, after) => {
  searchFiles.mockImplementation(async (query) => ({
    files: query === 'pla' ? ['docs/pla.md'] : [],
    indexing: false,
  }));
  type(draft);
  // The clock hasn't moved, so the list is empty but still searching. Enter is taken and
  // remembered without touching the draft; the answer then either picks the first file or passes
  // the key on.
  expect([menus.open.get()?.items, menus.pressKey('Enter'), text, ran.mock.calls]).toEqual([
    [],
    true,
    draft,
    [],
  ]);
  await vi.advanceTimersByTimeAsync(200);
  expect([text, ran.mock.calls]).toEqual([after, pressed]);
});

it('says that files could not be read, and finds them once they can', async () => {
  const stop = menus.open.listen(() => {});
  // Only the first search fails; the repeat gets the answer set in beforeEach.
  searchFiles.mockRejectedValueOnce(new Error('away'));
  type('@plan');
  await vi.advanceTimersByTimeAsync(1000);
  // A failure also ends the search, so isUnread is what tells it from a search without results.
  expect(menus.open.get()).toMatchObject({ items: [], isSearching: false, isUnread: true });
  await vi.advanceTimersByTimeAsync(2000);
  expect(menus.open.get()).toMatchObject({ items: ['docs/plan.md'], isUnread: false });
  stop();
});

it('hands references to a screen that keeps them', () => {
  const kept = vi.fn();
  openMenus({
    getProjectFiles: () => ['src/Main.ts', 'README'],
    addFileReference(path) {
      kept(path);
      return true;
    },
  });
  type('see @main');
  menus.pressKey('Enter');
  // The screen keeps the reference, so the draft is cut at the "@" and no path is inserted. Files
  // given by the screen also mean that the project isn't searched.
  expect([text, kept.mock.calls, searchFiles.mock.calls]).toEqual(['see ', [['src/Main.ts']], []]);
});

it('stays closed after Escape until the text changes', () => {
  type('see @p');
  // The second Escape finds no menu and is left to others.
  expect([menus.pressKey('Escape'), menus.open.get(), menus.pressKey('Escape')]).toEqual([true, null, false]);
  expect(menus.describeMention()).toBe('{"at":false,"files":0,"dismissed":true}');
  type('see @pl');
  expect(menus.open.get()?.kind).toBe('file');
});

it('lists skills by their short ids', async () => {
  type('use #');
  await vi.advanceTimersByTimeAsync(0);
  expect(shownItems()).toEqual([
    { id: 'review', name: 'Review', description: '' },
    { id: 'plan', name: '', description: '' },
  ]);
  // Tab picks a skill, though a list of files lets it through.
  menus.pressKey('Tab');
  expect(text).toBe('use #review ');
});
