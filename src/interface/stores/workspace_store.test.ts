/*
 * Runs the workspace store against storage in memory, an event target of its own and a host that
 * answers with the name it is given. Each test opens a fresh store on a chosen stored state, and
 * the checks cover the returned state, the stored text and the announced events.
 */
import { expect, it } from 'vitest';
import { createMemoryPageStorage } from './testing/memory_storage';
import { createWorkspaceStore } from './workspace_store';

const KEY = 'tessarin.workspace.state.v1';
const spaceRecords = [
  { id: 'space_default', name: 'Home' },
  { id: 's2', name: 'Lab' },
  { id: 's3', name: 'Lab' },
];
const stored = { currentSpace: 'Lab', spaces: ['Home', 'Lab'], activeSpaceId: 's2', spaceRecords };

/**
 * Without a state the storage starts empty; with one, it is in place before the store is created,
 * because creation already reads it.
 */
function openWorkspace(state?: unknown, addressSpaceId?: string) {
  const storage = createMemoryPageStorage(state === undefined ? {} : { [KEY]: JSON.stringify(state) });
  const events = new EventTarget();
  const announced: unknown[] = [];
  events.addEventListener('tessarin:workspace-changed', (event) => {
    announced.push(event instanceof CustomEvent && event.detail);
  });
  const store = createWorkspaceStore({
    storage,
    events,
    addressSpaceId,
    ensureSpace: async ({ spaceId, name }) => ({ id: spaceId, name }),
  });
  return { store, announced, readStored: () => JSON.parse(storage.read(KEY) ?? '') };
}

it('reads whatever an earlier version has stored', () => {
  // The empty name is dropped and '.git' becomes the default name, which then serves as current
  // space too; the record goes because its id is a number.
  const { store } = openWorkspace({ spaces: ['', '.git'], spaceRecords: [{ id: 1 }], projectSpaceMap: [] });
  expect(store.getState()).toEqual({
    currentSpace: '默认空间',
    spaces: ['默认空间'],
    activeSpaceId: null,
    spaceRecords: [],
    projectSpaceMap: {},
    lastActiveProjectBySpace: {},
  });
});

it("keeps the address's space to this window", () => {
  const { store, announced, readStored } = openWorkspace(stored, 'space_default');
  expect(store.getState()).toMatchObject({ activeSpaceId: 'space_default', currentSpace: 'Home' });
  store.bindProjectToSpace('p1');
  // The window shows Home, so p1 is bound to Home, while the stored choice stays Lab with s2.
  expect(readStored()).toMatchObject({ ...stored, projectSpaceMap: { p1: 'Home' } });
  expect(announced).toEqual([store.getState()]);
  expect(store.state.get()).toEqual(store.getState());
});

it('names, chooses and reduces the spaces', async () => {
  const { store } = openWorkspace(stored);
  // Two records are called Lab, so the name is ambiguous and the active space stays s2.
  expect(store.setCurrentSpace('Lab').activeSpaceId).toBe('s2');
  expect(store.setCurrentSpace(' Home ')).toMatchObject({
    activeSpaceId: 'space_default',
    currentSpace: 'Home',
  });
  expect(() => store.setActiveSpace('s9')).toThrow('本机空间不存在。');
  await expect(store.renameLocalSpace('s2', 'Office')).rejects.toThrow('本机空间不存在。');
  await expect(store.renameLocalSpace('space_default', ' ')).rejects.toThrow('空间名称不能为空。');
  // Home was made active above, so the current name follows the renaming.
  const renamed = await store.renameLocalSpace('space_default', ' Office ');
  expect([renamed.currentSpace, renamed.spaces]).toEqual(['Office', ['Office', 'Lab', 'Lab']]);
  expect(store.syncSpaceRegistry()).toMatchObject({
    spaces: ['Office'],
    spaceRecords: [{ id: 'space_default', name: 'Office' }],
  });
});

it("knows each project's space", () => {
  const { store } = openWorkspace(stored);
  store.bindProjectToSpace('p1', ' Lab ');
  const projects = [
    { id: 'p1', name: 'One' },
    { id: 'p2', name: 'Morvel' },
    { id: 'p3', name: 'Three' },
  ];
  // p1 has a binding with the spaces cut off, p2 is recognised by its name in any case, and p3
  // falls back to the default.
  expect(projects.map((project) => store.getProjectSpace(project))).toEqual([
    'Lab',
    '研发创新空间',
    '默认空间',
  ]);
  expect(store.filterProjectsForSpace(projects, 'Lab')).toEqual([projects[0]]);
});
