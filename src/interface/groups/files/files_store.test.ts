/*
 * Drives the whole files store against a fake daemon that keeps its folder in a plain array, and
 * reads the results from the store's state and its preview. Before each test the folder is reset,
 * a new store is opened and its first listing is awaited. Variables such as the folder's condition
 * and the left-out folders steer what the fake answers. The page storage and the known file
 * versions are shared by all tests, as they would outlive a single screen, so a test that leaves a
 * scope behind has to clear it.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { daemonFailures, Failure } from '../../../shared/api/failure';
import type { TeamWorkspaceEntry } from '../../../shared/api/team_file_records';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { createFilesStore, type FilesStore, type FilesSurroundings } from './files_store';

/**
 * A dot in the path makes a file and its absence a folder, so `Makefile` needs its kind passed in.
 */
const makeEntry = (path: string, fields: Partial<TeamWorkspaceEntry> = {}): TeamWorkspaceEntry => ({
  path,
  name: path.replace(/.*\//, ''),
  parentPath: path.includes('/') ? path.replace(/\/[^/]*$/, '') : '',
  kind: /\./.test(path) ? 'file' : 'dir',
  sizeBytes: 10,
  modifiedAtUnixMs: 1,
  ...fields,
});

let entries: TeamWorkspaceEntry[];
let store: FilesStore;
/** Whether the shared folder can be read, and else whether it is there. */
let folder: 'listed' | 'locked' | 'gone' | 'silent';
/** Folders that a list of more than themselves has no room for. */
let leftOut: string[];
let uploads: { dirPath: string; names: string[] }[];
/**
 * Gives the content for a path, and counts how often the store really reads.
 */
const reads = vi.fn<(path: string) => string>();
const storage = createMemoryPageStorage();

const client = {
  async listTeamWorkspaceFiles({ subpath = '', query = '' }) {
    if (folder === 'silent') throw new Failure(folder, { code: daemonFailures.folderSilent });
    if (folder !== 'listed') throw new Error(folder);
    // An empty subpath leaves the prefix empty, which every path starts with, so the root listing
    // takes in all entries.
    const isBelow = ({ path }: TeamWorkspaceEntry) => path.startsWith(subpath && `${subpath}/`);
    const listed = entries.filter((entry) => isBelow(entry) && entry.path.includes(query));
    // The folder that is asked for itself is never cut: with `docs` left out, the root listing
    // lacks `docs/a.md`, but a listing of `docs` has it.
    const isLeftOut = ({ parentPath = '' }: TeamWorkspaceEntry) =>
      parentPath !== subpath && leftOut.includes(parentPath);
    // Searches are never cut, so they can find what the listing had no room for.
    const truncated = query === '' && listed.some(isLeftOut);
    return {
      teamId: 't1',
      rootPath: '/shared',
      truncated,
      entries: truncated ? listed.filter((entry) => !isLeftOut(entry)) : listed,
    };
  },
  async createTeamWorkspaceFolder({ path }) {
    entries.push(makeEntry(path));
    return {};
  },
  async uploadTeamWorkspaceFiles({ dirPath, files }) {
    uploads.push({ dirPath, names: files.map(({ name }) => name) });
    const added = files.map(({ name }) => makeEntry(dirPath ? `${dirPath}/${name}` : name));
    entries.push(...added);
    return { ok: true, entries: added };
  },
  async renameTeamWorkspaceEntry({ fromPath, newName }) {
    // Every entry is made anew from its path, so sizes, times and kinds fall back to the defaults.
    entries = entries.map(({ path }) => makeEntry(path.replace(fromPath, newName)));
    return { entry: makeEntry(newName) };
  },
  async deleteTeamWorkspaceEntry({ path }) {
    entries = entries.filter((entry) => entry.path !== path);
    return {};
  },
  // With a silent folder this never answers, so a store that asked all the same would hang its
  // test.
  isDirectory: async (path) =>
    folder === 'silent'
      ? new Promise<never>(() => {})
      : folder !== 'gone' && !path.startsWith('/dropped/file'),
  // A dropped name without a dot stands for a folder, and `isDirectory` tells the two apart by
  // this path.
  getPathForDroppedFile: ({ name }) => `/dropped/${name.includes('.') ? 'file' : 'folder'}`,
  revealInFinder: async () => false,
  openPluginRendererWindow: async () => false,
} satisfies FilesSurroundings['client'];

const released = vi.fn();
const openTree = vi.fn();

beforeEach(async () => {
  entries = ['docs', 'docs/a.md', 'docs/b.txt', 'c.png'].map((path) => makeEntry(path));
  uploads = [];
  folder = 'listed';
  leftOut = [];
  reads.mockReset().mockImplementation((path) => `text of ${path}`);
  released.mockReset();
  openTree.mockReset();
  store = openStore();
  await settle();
});

/**
 * Not cleared between tests: a new store compares its first listing with what an earlier one has
 * recorded.
 */
const knownVersions = new Map<string, string>();
const invalidated = vi.fn();

function openStore(): FilesStore {
  const opened = createFilesStore({
    team: { id: 't1' },
    spaceId: null,
    client,
    storage,
    resources: {
      // Being async, it turns an error thrown by `reads` into a rejection, as a failed request
      // would be. The blob's type follows from the content and not from the name, which the PDF
      // test relies on.
      async acquireProjectResource(projectId, path) {
        const text = reads(path);
        const blob = new Blob([text], { type: text.startsWith('%PDF') ? 'application/pdf' : 'text/html' });
        return { blobUrl: `blob:${path}`, blob, mime: '', etag: '', byteLength: blob.size, path, projectId };
      },
      // The preview also releases null when it holds nothing; such calls are not recorded.
      releaseResource: (resource) => resource && released(resource.path),
      invalidateProjectResources: (_projectId, path) => invalidated(path),
      renewProjectResource: (_projectId, path) => invalidated(path),
    },
    openInPreviewHost: () => false,
    resourceToDraftParts: async ({ path = '' }) => [{ type: 'text', text: `@${path} ` }],
    findLeadTarget: async () => null,
    knownVersions,
    onQuote: () => {},
    openTree,
  });
  // Before `open` the store hands no entry to the preview, so a selection would show nothing.
  opened.open();
  return opened;
}

/**
 * Selecting sets the preview's loading flag at once, so waiting right after a selection can't pass
 * too early.
 */
const settle = () =>
  vi.waitFor(() => expect(store.state.get().isLoading || store.preview.get().isLoading).toBe(false));
const select = (path: string) => store.showInTree(path, {});

it('tells a folder that has gone from one that cannot be read, and from an empty one', async () => {
  const shown = async () => {
    await store.refresh();
    const { entries: listed, isFolderGone, error } = store.state.get();
    return [listed.length, isFolderGone, error];
  };
  // Where the folder is still there, the four entries of the last good listing stay beside the
  // error.
  folder = 'locked';
  expect(await shown()).toEqual([4, false, '文件列表读取失败：locked']);
  folder = 'silent';
  expect(await shown()).toEqual([4, false, '文件列表读取失败：silent']);
  // Only a folder known to be gone empties the list, and that is no error.
  folder = 'gone';
  expect(await shown()).toEqual([0, true, '']);
  folder = 'listed';
  expect(await shown()).toEqual([4, false, '']);
});

it('says nothing of a listing that fails after a later one has come', async () => {
  let refuse = () => {};
  // Only the first listing gets the promise that hangs; the second goes to the fake daemon and
  // finishes first.
  vi.spyOn(client, 'listTeamWorkspaceFiles').mockReturnValueOnce(
    new Promise((_, reject) => {
      refuse = () => reject(new Error('late'));
    }),
  );
  const first = store.refresh();
  await store.refresh();
  refuse();
  await first;
  expect(store.state.get()).toMatchObject({ error: '', isListed: true, isLoading: false });
});

it('walks the tree by keyboard', () => {
  const keys = [
    'ArrowDown',
    'ArrowRight',
    'ArrowRight',
    'ArrowDown',
    'ArrowLeft',
    'ArrowLeft',
    'ArrowDown',
    'ArrowDown',
  ];
  // Down enters at `docs`; Right opens it, and Right again goes to its first child. After
  // `docs/b.txt`, Left goes up to `docs` and Left again closes it, so that Down reaches `c.png`.
  // The last Down finds no further row and stays.
  const path = keys.map((key) => store.pressKey(key) && store.state.get().selectedPath);
  expect(path).toEqual(['docs', 'docs', 'docs/a.md', 'docs/b.txt', 'docs', 'docs', 'c.png', 'c.png']);
  // Walking selects without opening tabs; Enter opens one.
  expect(store.state.get().openTabs).toEqual([]);
  store.pressKey('Enter');
  expect(store.state.get().openTabs).toEqual(['c.png']);
});

it('keeps tabs and open folders through a rename, and forgets what is deleted', async () => {
  select('docs/b.txt');
  select('docs/a.md');
  store.setScope('docs');
  store.search('a.md');
  store.startRename(makeEntry('docs'));
  // The tree was narrowed to the very folder that is to be renamed, where it has no row, so the
  // scope must widen.
  expect(store.state.get()).toMatchObject({ scope: '', searchText: '', revealed: { path: 'docs' } });
  expect(openTree).toHaveBeenCalledOnce();
  store.typeRename('..');
  await store.submitRename();
  expect(store.state.get()).toMatchObject({ error: '文件名不合法。', renaming: { name: '..' } });
  // Giving back the old name ends the renaming without a request, and takes the refusal of `..`
  // with it.
  store.typeRename('docs');
  await store.submitRename();
  expect(store.state.get()).toMatchObject({ error: '', notice: '', renaming: null });
  store.startRename(makeEntry('docs'));
  store.typeRename('papers');
  await store.submitRename();
  const { openTabs, expanded, selectedPath, notice } = store.state.get();
  // Tabs, open folders and selection all carry the new path, though the daemon knows nothing of
  // them.
  expect([openTabs, expanded.get('papers'), selectedPath, notice]).toEqual([
    ['papers/b.txt', 'papers/a.md'],
    true,
    'papers',
    '已重命名为 papers',
  ]);

  store.activateTab('papers/a.md');
  store.askDelete(makeEntry('papers/a.md'));
  await store.confirmDelete();
  // Deleting the selected file selects nothing, even though another tab is still open.
  expect(store.state.get()).toMatchObject({ openTabs: ['papers/b.txt'], selectedPath: null, deleting: null });
});

it('uploads into the current folder, or nothing when one file is too large or a folder', async () => {
  // The size is overwritten on an empty file, so no 60 MiB have to be allocated.
  const large = Object.defineProperty(new File([], '大.mp4'), 'size', { value: 60 * 1024 * 1024 });
  await store.upload([new File(['1'], '1.txt'), large]);
  // `1.txt` would be fine by itself, but it isn't sent without the other.
  expect([uploads, store.state.get().error]).toEqual([[], '大.mp4 超过 50 MiB 上限，未上传。']);
  await store.upload([new File(['1'], '1.txt'), new File([], '图')]);
  expect([uploads, store.state.get().error]).toEqual([[], '图 是文件夹，只能上传文件，未上传。']);

  // The selected file's folder, `docs`, becomes the target.
  select('docs/a.md');
  await store.upload([new File(['1'], '1.txt'), new File(['2'], '2.txt')]);
  expect(uploads).toEqual([{ dirPath: 'docs', names: ['1.txt', '2.txt'] }]);
  expect(store.state.get()).toMatchObject({ selectedPath: 'docs/1.txt', notice: '已上传 2 个文件到 docs' });

  store.startFolder();
  store.typeFolder('a/b');
  await store.submitFolder();
  expect(store.state.get().error).toBe('文件夹名称不能包含路径分隔符。');
  // The blanks around the name are cut off. The fake answers without an entry, so the store has to
  // select the path that it put together itself.
  store.typeFolder(' 新 ');
  await store.submitFolder();
  expect(store.state.get()).toMatchObject({ selectedPath: 'docs/新', creating: null });
});

it('reads a file again only when it has changed, and lets go of the one before', async () => {
  select('docs/a.md');
  await settle();
  expect(store.preview.get().text).toBe('text of docs/a.md');
  // The listing gives equal records, which keep their identity, so nothing is read a second time.
  await store.refresh();
  expect(reads).toHaveBeenCalledTimes(1);
  entries = entries.map((entry) => (entry.path === 'docs/a.md' ? { ...entry, modifiedAtUnixMs: 2 } : entry));
  reads.mockImplementationOnce(() => 'new text');
  const shown: string[] = [];
  // `listen` reports later changes only. An empty text in between would show up in `shown` and
  // fail the test.
  const stop = store.preview.listen(({ text }) => shown.push(text));
  store.follow();
  // The one before stays until it is there.
  await vi.waitFor(() => expect(shown).toEqual(['new text']));
  stop();
  expect(reads).toHaveBeenCalledTimes(2);

  // `c.png` is selected while `docs/b.txt` is still being read, so that content arrives for
  // nobody.
  select('docs/b.txt');
  select('c.png');
  await settle();
  expect(store.preview.get()).toMatchObject({ blobUrl: 'blob:c.png', text: '' });
  // The first release comes when the new version replaces the old, the second when the selection
  // leaves the file, and the third when the late `docs/b.txt` is given back without being shown.
  expect(released.mock.calls.flat()).toEqual(['docs/a.md', 'docs/a.md', 'docs/b.txt']);

  reads.mockImplementationOnce(() => {
    const explanation = '文件不存在';
    throw new Failure(`HTTP 404 NOT_FOUND [r1] ${explanation}`, { status: 404, explanation });
  });
  store.retryPreview();
  await settle();
  expect(store.preview.get().error).toBe('文件不存在');
});

it('shows what holds a text, whatever its name', async () => {
  entries.push(makeEntry('main.go'), makeEntry('Makefile', { kind: 'file' }), makeEntry('a.zip'));
  await store.refresh();
  // The NUL character is what marks the archive as holding no text.
  reads.mockImplementation((path) => (path === 'a.zip' ? 'PK\0' : `text of ${path}`));
  const texts = [];
  for (const path of ['main.go', 'Makefile', 'a.zip']) {
    select(path);
    await settle();
    texts.push(store.preview.get().text);
  }
  expect(texts).toEqual(['text of main.go', 'text of Makefile', '']);
});

it('has no error to try again after where a file is too large to be read', async () => {
  reads.mockImplementationOnce(() => {
    throw new Failure('Resource exceeds 52428800 byte limit', { code: 'PAYLOAD_TOO_LARGE' });
  });
  select('c.png');
  await settle();
  expect(store.preview.get()).toMatchObject({ isRefused: true, error: '' });
});

it('shows no page that calls itself a PDF', async () => {
  entries.push(makeEntry('real.pdf'), makeEntry('page.pdf'));
  await store.refresh();
  reads.mockImplementation((path) => (path === 'real.pdf' ? '%PDF-1.7' : '<script>'));
  const addresses = [];
  for (const path of ['real.pdf', 'page.pdf']) {
    select(path);
    await settle();
    addresses.push(store.preview.get().blobUrl);
  }
  expect(addresses).toEqual(['blob:real.pdf', '']);
});

it('reads anew what changed while another screen was open', async () => {
  invalidated.mockReset();
  entries = entries.map((entry) => (entry.path === 'c.png' ? { ...entry, modifiedAtUnixMs: 2 } : entry));
  // The store opened before this test has recorded `10:1` for each file. The second finds `10:2`
  // for `c.png` alone, so one path is renewed.
  store = openStore();
  await settle();
  expect(invalidated.mock.calls).toEqual([['c.png']]);
});

it('reads what a list was too long for when the user opens, searches or narrows the tree to it', async () => {
  // Two levels are cut, so reading `docs` uncovers `docs/in`, which is itself still unread.
  leftOut = ['docs', 'docs/in'];
  entries.push(makeEntry('docs/in'), makeEntry('docs/in/c.md'));
  const listed = () => store.state.get().entries.map(({ path }) => path);
  store = openStore();
  await settle();
  expect([listed(), [...store.state.get().unread]]).toEqual([['docs', 'c.png'], ['docs']]);

  store.toggleFolder('docs');
  await vi.waitFor(() => expect(store.state.get().unread).toEqual(new Set(['docs/in'])));
  // A refresh begins again from the cut listing and has to read the open `docs` anew, or its files
  // would disappear.
  await store.refresh();
  expect(listed()).toEqual(['docs', 'c.png', 'docs/a.md', 'docs/b.txt', 'docs/in']);

  store.search('c.md');
  await vi.waitFor(() => expect(store.state.get().found).toHaveLength(1));
  // The found file isn't among the entries, so selecting it loads `docs` and then `docs/in` before
  // its tab can open.
  for (const entry of store.state.get().found) store.selectEntry(entry);
  await vi.waitFor(() => expect(store.state.get().openTabs).toEqual(['docs/in/c.md']));

  store.setScope('docs/in');
  // The scope comes from storage, and both folders on the way to it must be read at the start.
  store = openStore();
  await settle();
  expect(store.state.get()).toMatchObject({ scope: 'docs/in', unread: new Set() });
  // The storage is shared with other tests, so the scope must not stay in it.
  store.setScope('');
});
