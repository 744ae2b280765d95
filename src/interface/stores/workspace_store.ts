/*
 * Keeps the spaces, the choice of the active one and the space of each project in one stored JSON
 * record. Each call of getState reads storage afresh, so what other windows have saved is seen,
 * and the atom steps in when nothing readable is stored. Changes go through save, which merges
 * them into the current state, writes it, updates the atom and then fires the page event. A space
 * from the page's address is laid over what is read and kept out of what is written.
 */
import { atom, readonlyType } from 'nanostores';
import { isRecord, recordOf } from '../../shared/api/json_record';
import { isNonBlankText, isText, textOrNull } from '../../shared/api/json_value';
import type { SpaceRecord } from '../../shared/api/team_records';
import { ensureSpace, LOCAL_SPACE, unknownSpace } from '../data/space_operations';
import { inLocale } from '../texts/bilingual_text';
import { firePageEvent, pageEvents } from './page_events';
import { type PageStorage, pageStorage } from './page_storage';

const STORAGE_KEY = 'tessarin.workspace.state.v1';
/** Fired with the new state at each save. */
const WORKSPACE_EVENT = 'tessarin:workspace-changed';

export const LOCAL_SPACE_ID = LOCAL_SPACE.id;
/** The name of a space that nobody has named; each screen shows it in its own language. */
export const DEFAULT_SPACE = LOCAL_SPACE.name;
/** Its Chinese name is how stored projects find it. */
const RESEARCH_SPACE = '研发创新空间';
/** The one project that belongs to the research space without having been put there. */
const RESEARCH_PROJECT = { id: 'proj_7c3a91e05fd2b648', name: 'morvel' };

interface WorkspaceState {
  /** A space's name, as are the members of `spaces`. */
  currentSpace: string;
  /**
   * Names can repeat here, since two records may share one.
   */
  spaces: string[];
  activeSpaceId: string | null;
  spaceRecords: SpaceRecord[];
  /** Project id to the name of its space. */
  projectSpaceMap: Record<string, string>;
  /**
   * Space name to project id.
   */
  lastActiveProjectBySpace: Record<string, string>;
}

interface ProjectReference {
  id: string;
  name?: string;
}

/**
 * Handed out as it is by normalizeState, so changes must go into copies, as save makes them.
 */
const DEFAULT_STATE: WorkspaceState = {
  currentSpace: DEFAULT_SPACE,
  spaces: [DEFAULT_SPACE, RESEARCH_SPACE],
  activeSpaceId: null,
  spaceRecords: [],
  projectSpaceMap: {},
  lastActiveProjectBySpace: {},
};

/**
 * Blank names and those with a leading dot become the default: ' Lab ' gives 'Lab', '.git' gives
 * DEFAULT_SPACE.
 */
function normalizeSpaceName(name: string): string {
  const trimmed = name.trim();
  return trimmed === '' || trimmed.startsWith('.') ? DEFAULT_SPACE : trimmed;
}

/**
 * Drops single entries whose value isn't text and keeps the rest: { p1: 'Lab', p2: 3 } gives { p1:
 * 'Lab' }.
 */
const textMapOf = (value: unknown): Record<string, string> =>
  Object.fromEntries(
    Object.entries(recordOf(value)).filter((entry): entry is [string, string] => isText(entry[1])),
  );

/**
 * Repairs field by field, so one bad value doesn't cost the user the others.
 */
function normalizeState(stored: unknown): WorkspaceState {
  if (!isRecord(stored)) return DEFAULT_STATE;
  const names = (Array.isArray(stored.spaces) ? stored.spaces : [])
    .filter((name): name is string => isText(name) && name !== '')
    .map(normalizeSpaceName);
  const spaces = names.length > 0 ? names : DEFAULT_STATE.spaces;
  return {
    currentSpace: isNonBlankText(stored.currentSpace)
      ? normalizeSpaceName(stored.currentSpace)
      : (spaces[0] ?? DEFAULT_SPACE),
    spaces,
    activeSpaceId: textOrNull(stored.activeSpaceId),
    spaceRecords: (Array.isArray(stored.spaceRecords) ? stored.spaceRecords : []).flatMap((value) => {
      const { id, name } = recordOf(value);
      return isText(id) && isText(name) ? { id, name: normalizeSpaceName(name) } : [];
    }),
    projectSpaceMap: textMapOf(stored.projectSpaceMap),
    lastActiveProjectBySpace: textMapOf(stored.lastActiveProjectBySpace),
  };
}

interface WorkspaceSurroundings {
  storage: PageStorage;
  events: EventTarget;
  /** The space that the page's address asks for: it holds for this window only and is never stored. */
  addressSpaceId?: string;
  /**
   * The record it answers with, not the requested name, goes into the registry.
   */
  ensureSpace(space: { spaceId: string; name: string }): Promise<SpaceRecord>;
}

/** The local registry of spaces and of the projects in them. */
export function createWorkspaceStore({
  storage,
  events,
  addressSpaceId,
  ensureSpace,
}: WorkspaceSurroundings) {
  // Has to exist before the first getState, which falls back on it; the stored state replaces the
  // default right after.
  const last = atom(DEFAULT_STATE);

  // Null when nothing is stored or the text can't be read or parsed; valid JSON that is no record
  // gives the default state instead.
  function readStored(): WorkspaceState | null {
    try {
      const text = storage.read(STORAGE_KEY);
      return text === null ? null : normalizeState(JSON.parse(text));
    } catch {
      return null;
    }
  }

  function forThisWindow(state: WorkspaceState): WorkspaceState {
    if (!addressSpaceId) return state;
    const record = state.spaceRecords.find(({ id }) => id === addressSpaceId);
    // An id without a record still becomes the active one, under the stored name.
    return { ...state, activeSpaceId: addressSpaceId, currentSpace: record?.name ?? state.currentSpace };
  }

  const getState = () => forThisWindow(readStored() ?? last.get());
  last.set(getState());

  // Starts from what is stored now rather than from the atom, so that fields another window has
  // saved survive when they aren't among the changes.
  function save(changes: Partial<WorkspaceState>): WorkspaceState {
    const next = { ...getState(), ...changes };
    // With a space from the address, the stored choice is written back unchanged: if s2 is stored
    // and this window shows space_default, binding a project leaves s2 in storage.
    const { activeSpaceId, currentSpace } = addressSpaceId ? (readStored() ?? DEFAULT_STATE) : next;
    storage.write(STORAGE_KEY, JSON.stringify({ ...next, activeSpaceId, currentSpace }));
    const state = forThisWindow(next);
    // Set before the event is fired, so that its listeners find the same state in the atom.
    last.set(state);
    firePageEvent(events, WORKSPACE_EVENT, state);
    return state;
  }

  // Throws for an unknown id before anything is saved. The list of names is rebuilt from the
  // records.
  function setActiveSpace(spaceId: string): WorkspaceState {
    const { spaceRecords } = getState();
    const record = spaceRecords.find(({ id }) => id === spaceId);
    if (!record) throw unknownSpace();
    return save({
      currentSpace: record.name,
      activeSpaceId: spaceId,
      spaces: spaceRecords.map(({ name }) => name),
    });
  }

  // The state can be passed in, which spares a read of storage per project when many are looked
  // up.
  function getProjectSpace({ id, name }: ProjectReference, { projectSpaceMap } = getState()): string {
    const isResearch = id === RESEARCH_PROJECT.id || name?.toLowerCase() === RESEARCH_PROJECT.name;
    // A binding wins, even for the research project; an unbound project named 'Morvel' gets the
    // research space, other unbound ones the default.
    return projectSpaceMap[id] ?? (isResearch ? RESEARCH_SPACE : DEFAULT_SPACE);
  }

  return {
    /** For components: the state as this window last saved it. */
    state: readonlyType(last),
    getState,
    setActiveSpace,
    getProjectSpace,

    /** Leaves only the local space in the registry. */
    syncSpaceRegistry(): WorkspaceState {
      // A registry without the local space gets it under the default name.
      const record = getState().spaceRecords.find(({ id }) => id === LOCAL_SPACE_ID) ?? {
        id: LOCAL_SPACE_ID,
        name: DEFAULT_SPACE,
      };
      return save({
        currentSpace: record.name,
        spaces: [record.name],
        activeSpaceId: record.id,
        spaceRecords: [record],
      });
    },

    async renameLocalSpace(spaceId: string, name: string): Promise<WorkspaceState> {
      const newName = name.trim();
      if (newName === '')
        throw new Error(inLocale({ zh: '空间名称不能为空。', en: 'The space needs a name.' }));
      if (spaceId !== LOCAL_SPACE_ID) throw unknownSpace();
      const renamed = await ensureSpace({ spaceId, name: newName });
      // Read after the host has answered, so that what was saved during the wait isn't overwritten
      // with older values.
      const state = getState();
      const spaceRecords = state.spaceRecords.map((record) => (record.id === renamed.id ? renamed : record));
      // When no space was active, the renamed one becomes so; the current name changes only if the
      // renamed space is the active one.
      const activeSpaceId = state.activeSpaceId ?? renamed.id;
      return save({
        spaceRecords,
        spaces: spaceRecords.map((record) => record.name),
        activeSpaceId,
        currentSpace: activeSpaceId === renamed.id ? renamed.name : state.currentSpace,
      });
    },

    /** Does nothing when the name doesn't tell which space is meant. */
    setCurrentSpace(name: string): WorkspaceState {
      const state = getState();
      const [record, ...others] = state.spaceRecords.filter((space) => space.name === name.trim());
      // With no match or several, the state is returned without a write or an event.
      return record && others.length === 0 ? setActiveSpace(record.id) : state;
    },

    bindProjectToSpace(projectId: string, spaceName = ''): void {
      if (!projectId) return;
      const { projectSpaceMap, currentSpace } = getState();
      // A blank name stands for the current space of this window, which may come from the address.
      save({ projectSpaceMap: { ...projectSpaceMap, [projectId]: spaceName.trim() || currentSpace } });
    },

    // Takes the space's name as given, without trimming, as the key.
    setLastActiveProject(space: string, projectId: string): void {
      if (!space || !projectId) return;
      const { lastActiveProjectBySpace } = getState();
      save({ lastActiveProjectBySpace: { ...lastActiveProjectBySpace, [space]: projectId } });
    },

    getActiveSpaceId: (): string | null => getState().activeSpaceId,

    filterProjectsForSpace<Project extends ProjectReference>(
      projects: readonly Project[],
      spaceName: string,
    ): Project[] {
      // Read once, so that all projects are judged by the same state.
      const state = getState();
      return projects.filter((project) => getProjectSpace(project, state) === spaceName);
    },
  };
}

/**
 * A missing or blank spaceId in the address means that the window follows the stored choice.
 */
export const workspaceStore = createWorkspaceStore({
  storage: pageStorage,
  events: pageEvents,
  addressSpaceId:
    typeof window === 'undefined'
      ? undefined
      : new URLSearchParams(window.location.search).get('spaceId')?.trim(),
  ensureSpace,
});
