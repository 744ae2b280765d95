/*
 * Keeps the state of the overview board in one nanostores map and offers the actions that change
 * it. Search, filter, tab, open forms and the current drag live only in that map, while the
 * arrangement of sections and cards is also written to page storage. Each change of the
 * arrangement passes through `arrange`, which first takes in what another window has stored. Call
 * `adoptTeams` before `follow`, because `follow` listens under the key of the space known at that
 * moment.
 */
import { map, readonlyType } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import { changerOf } from '../../stores/change_state';
import { onStoredElsewhere, pageEvents } from '../../stores/page_events';
import { type PageStorage, pageStorage } from '../../stores/page_storage';
import {
  addBoardGroup,
  type BoardGroup,
  type BoardLayout,
  boardLayoutKey,
  loadBoardLayout,
  moveTeamToGroup,
  removeBoardGroup,
  renameBoardGroup,
  saveBoardLayout,
  toggleBoardGroup,
} from './board_layout';
import type { BoardFilter } from './team_status';

/** The tab that shows every section. */
export const ALL_GROUPS = 'all';

/**
 * A card as the target stands for a position within its section; a section or a tab stands for the
 * section's end.
 */
export type DropTarget =
  { kind: 'card'; groupId: string; teamId: string } | { kind: 'section' | 'tab'; groupId: string };

export interface BoardState {
  searchText: string;
  filter: BoardFilter;
  /** `ALL_GROUPS` or a section's id. */
  groupTab: string;
  layout: BoardLayout;
  /** The text of the form for a new section while it is open. */
  newGroupName: string | null;
  /**
   * This is a draft beside the layout, so cancelling a rename leaves the section untouched.
   */
  renamedGroup: { id: string; name: string } | null;
  isEditing: boolean;
  /**
   * Null means that nothing is being dragged; `dragOver` then refuses every target and `drop`
   * moves nothing.
   */
  draggedTeamId: string | null;
  dropTarget: DropTarget | null;
}

/** The overview board's search, filters and sections, and the actions that change them. */
export function createBoardController(storage: PageStorage = pageStorage, events: EventTarget = pageEvents) {
  const state = map<BoardState>({
    searchText: '',
    filter: 'all',
    groupTab: ALL_GROUPS,
    layout: { groups: [], teamGroupMap: {}, teamOrderByGroup: {} },
    newGroupName: null,
    renamedGroup: null,
    isEditing: false,
    draggedTeamId: null,
    dropTarget: null,
  });
  const change = changerOf(state);
  let spaceId = 'local';
  let shownTeams: readonly Team[] = [];
  // Null until the first `adoptTeams`, so even an empty list of teams causes a first load.
  let loadedKey: string | null = null;
  /** The stored arrangement as this board has last read or written it. */
  let storedText: string | null = null;

  const readStoredText = () => storage.read(boardLayoutKey(spaceId));

  // Loading tidies the arrangement but doesn't write it back. That is why the raw text is
  // remembered for comparison and not the layout made from it.
  function loadLayout(): void {
    storedText = readStoredText();
    change({ layout: loadBoardLayout(spaceId, shownTeams, storage) });
  }

  /** Boards of other windows write there, too. */
  function followStorage(): void {
    // The text is still the same after this board's own writes, so only a foreign change causes a
    // reload.
    if (readStoredText() !== storedText) loadLayout();
  }

  // The order matters. Taking in foreign changes first lets `update` build on them; without that,
  // saving would overwrite what another window has just arranged. Reading the text back at the end
  // marks this write as the board's own.
  function arrange(update: (layout: BoardLayout) => BoardLayout): void {
    followStorage();
    const layout = update(state.get().layout);
    change({ layout });
    saveBoardLayout(spaceId, layout, storage);
    storedText = readStoredText();
  }

  const endDrag = () => change({ draggedTeamId: null, dropTarget: null });

  return {
    state: readonlyType(state),

    /** Reads the arrangement when it is for other project groups than before. */
    adoptTeams(teams: readonly Team[]): void {
      // The first team's space stands for the whole list, and an empty list falls back to `local`.
      spaceId = teams[0]?.spaceId || 'local';
      // The ids are sorted so that the same teams in another order give the same key and don't
      // cause a reload. `map` has already made a new array, so the caller's list keeps its order.
      const key = JSON.stringify([spaceId, ...teams.map(({ id }) => id).sort()]);
      if (key === loadedKey) return;
      loadedKey = key;
      shownTeams = teams;
      loadLayout();
    },

    /** Shows what other windows arrange, until the answer is called. */
    follow: (): (() => void) => onStoredElsewhere(events, boardLayoutKey(spaceId), followStorage),

    search: (searchText: string) => change({ searchText }),
    selectFilter: (filter: BoardFilter) => change({ filter }),
    selectTab: (groupTab: string) => change({ groupTab }),

    startNewGroup: () => change({ newGroupName: '' }),
    typeNewGroup: (newGroupName: string) => change({ newGroupName }),
    cancelNewGroup: () => change({ newGroupName: null }),
    confirmNewGroup(): void {
      // A blank name is allowed here, as `addBoardGroup` replaces it with a default text.
      arrange((layout) => addBoardGroup(layout, state.get().newGroupName ?? '').layout);
      change({ newGroupName: null });
    },

    startEditing: () => change({ isEditing: true }),
    // Leaving the edit mode also drops a rename that wasn't confirmed and a drag that is under
    // way.
    finishEditing: () =>
      change({ isEditing: false, renamedGroup: null, draggedTeamId: null, dropTarget: null }),

    startRename: ({ id, name }: BoardGroup) => change({ renamedGroup: { id, name } }),
    typeRename(name: string): void {
      // Typing counts only while a rename is open, so a late input event can't bring a closed form
      // back.
      const { renamedGroup } = state.get();
      if (renamedGroup) change({ renamedGroup: { ...renamedGroup, name } });
    },
    cancelRename: () => change({ renamedGroup: null }),
    confirmRename(): void {
      const { renamedGroup } = state.get();
      if (renamedGroup) arrange((layout) => renameBoardGroup(layout, renamedGroup.id, renamedGroup.name));
      change({ renamedGroup: null });
    },

    toggleGroup: (groupId: string) => arrange((layout) => toggleBoardGroup(layout, groupId)),
    removeGroup(groupId: string): void {
      arrange((layout) => removeBoardGroup(layout, groupId));
      // The selected tab must not keep pointing to a section that is gone.
      if (state.get().groupTab === groupId) change({ groupTab: ALL_GROUPS });
    },
    moveTeam: (teamId: string, groupId: string) =>
      arrange((layout) => moveTeamToGroup(layout, teamId, groupId)),

    startDrag: (draggedTeamId: string) => change({ draggedTeamId }),
    endDrag,

    /** Answers whether the card can be dropped there. */
    dragOver(target: DropTarget): boolean {
      const { draggedTeamId, layout, dropTarget } = state.get();
      if (draggedTeamId === null) return false;
      // With card A of section `own` in hand, A itself and the section `own` are refused. The tab
      // of `own` is accepted, and a drop there sends A to the section's end.
      const isOwnPlace =
        target.kind === 'card'
          ? target.teamId === draggedTeamId
          : target.kind === 'section' && target.groupId === layout.teamGroupMap[draggedTeamId];
      const next = isOwnPlace ? null : target;
      // Drag events repeat quickly and bring a new object each time. Comparing the contents avoids
      // a state change, and with it a new render, while the pointer stays over the same target.
      if (JSON.stringify(next) !== JSON.stringify(dropTarget)) change({ dropTarget: next });
      return !isOwnPlace;
    },

    drop(): void {
      const { draggedTeamId, dropTarget } = state.get();
      if (draggedTeamId !== null && dropTarget) {
        const { groupId } = dropTarget;
        arrange((layout) => {
          // A search may hide cards before this one: its place in the whole section counts.
          const order = layout.teamOrderByGroup[groupId] ?? [];
          // The index is -1 for a section, a tab or a card that isn't found, and is turned into
          // undefined below to mean the end. Passed on as it is, -1 would put the card first.
          // Dropping D on B in `[A, B, C]` gives index 1 and so `[A, D, B, C]`.
          const index = dropTarget.kind === 'card' ? order.indexOf(dropTarget.teamId) : -1;
          return moveTeamToGroup(layout, draggedTeamId, groupId, index < 0 ? undefined : index);
        });
      }
      // Runs even when nothing was moved, so that no drag is left hanging.
      endDrag();
    },
  };
}

export type BoardController = ReturnType<typeof createBoardController>;
