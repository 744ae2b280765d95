/*
 * Holds the arrangement of the board as plain data: which sections there are, which card lies in
 * which, and in what order. Loading reads the stored text, discards what has the wrong shape and
 * fits the rest to the teams that exist now. The functions that add, rename, fold, remove and move
 * are pure: they take a layout and return a changed one, or the same object when there is nothing
 * to do. Saving is a separate step, left to the caller.
 */
import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import type { Team } from '../../../shared/api/team_records';
import { type PageStorage, pageStorage } from '../../stores/page_storage';
import { getBoardTexts } from './board_texts';

/** A section of the board, into which the user sorts project groups. */
export interface BoardGroup {
  id: string;
  name: string;
  collapsed?: boolean;
}

/**
 * The two maps describe the same placement from two sides. Whoever moves a card has to change
 * both, or the next load must choose between them.
 */
export interface BoardLayout {
  groups: readonly BoardGroup[];
  /** The section of each project group. */
  teamGroupMap: Readonly<Record<string, string>>;
  /** The cards of each section, in order. */
  teamOrderByGroup: Readonly<Record<string, readonly string[]>>;
}

type Teams = readonly Pick<Team, 'id' | 'title'>[];

/** Stored under these Chinese names; the board shows them in its own language. */
const GENERAL: BoardGroup = { id: 'grp_general', name: '日常与综合' };
/** Chinese like the one above. */
const DEFAULT_BOARD_GROUPS: readonly BoardGroup[] = [
  { id: 'grp_dev', name: '研发与工程' },
  { id: 'grp_ops', name: '内容与运营' },
  GENERAL,
];
/**
 * Matched as parts of the title, with regard to upper and lower case.
 */
const DEV_GROUP_WORDS: readonly string[] = ['开发', 'NV', '工程', '代码', '研发'];
const OPS_GROUP_WORDS: readonly string[] = ['剧组', '运营', '客服', 'Reddit', '蕨谷', '营销'];

/**
 * Stands for an arrangement that can't be used. Having no sections, it makes
 * `normalizeBoardLayout` start from the default ones.
 */
const EMPTY_LAYOUT: BoardLayout = { groups: [], teamGroupMap: {}, teamOrderByGroup: {} };

export const boardLayoutKey = (spaceId?: string | null) =>
  `tessarin.work.team_board_layout.v1:${spaceId || 'local'}` as const;

/**
 * The development words are tried first, so a title with words from both lists, such as `研发运营`,
 * goes to `grp_dev`. A title without any of them goes to the general section.
 */
function defaultGroupForTitle(title = ''): string {
  const holds = (keyword: string) => title.includes(keyword);
  if (DEV_GROUP_WORDS.some(holds)) return 'grp_dev';
  return OPS_GROUP_WORDS.some(holds) ? 'grp_ops' : GENERAL.id;
}

/**
 * Goes by the id alone, so a default section that was renamed still counts as one and is dropped
 * on loading when it is empty.
 */
export const isDefaultGroup = (groupId: string): boolean =>
  DEFAULT_BOARD_GROUPS.some(({ id }) => id === groupId);

/** The section's name as the user reads it: a default one that was never renamed speaks their language. */
export function boardGroupName({ id, name }: BoardGroup): string {
  // Both id and name must match. Once the user has renamed a default section, their own name is
  // shown in every language.
  const isUntouched = DEFAULT_BOARD_GROUPS.some((group) => group.id === id && group.name === name);
  const names: Readonly<Record<string, string>> = getBoardTexts().groupNames;
  return (isUntouched && names[id]) || name;
}

/**
 * An empty name passes, a blank id doesn't, since cards are assigned by id.
 */
const isBoardGroup = (value: unknown): value is BoardGroup =>
  isRecord(value) && isNonBlankText(value.id) && typeof value.name === 'string';

/**
 * Strict about the frame and lenient about its contents: one malformed section or a map of the
 * wrong type discards the whole arrangement, while single entries that aren't text are just left
 * out.
 */
function readLayout(stored: JsonRecord | undefined): BoardLayout {
  const { groups, teamGroupMap, teamOrderByGroup } = stored ?? {};
  if (!Array.isArray(groups) || !groups.every(isBoardGroup)) return EMPTY_LAYOUT;
  if (!isRecord(teamGroupMap) || !isRecord(teamOrderByGroup)) return EMPTY_LAYOUT;
  const texts = (value: unknown): string[] =>
    Array.isArray(value) ? value.filter((entry) => typeof entry === 'string') : [];
  return {
    groups,
    teamGroupMap: Object.fromEntries(
      Object.entries(teamGroupMap).flatMap(([id, groupId]) =>
        typeof groupId === 'string' ? [[id, groupId]] : [],
      ),
    ),
    teamOrderByGroup: Object.fromEntries(
      Object.entries(teamOrderByGroup).map(([groupId, order]) => [groupId, texts(order)]),
    ),
  };
}

/** Gives every project group that there is now exactly one place, and forgets those that are gone. */
function normalizeBoardLayout(layout: Partial<BoardLayout>, teams: Teams): BoardLayout {
  const stored = layout.groups?.length ? layout.groups : DEFAULT_BOARD_GROUPS;
  // Default sections that aren't stored are added at the end for now, so that each default title
  // has a section to go to. Those that stay empty are dropped again below.
  const missing = DEFAULT_BOARD_GROUPS.filter(({ id }) => !stored.some((group) => group.id === id));
  // Copies only the known fields, and `collapsed` only when it is set, so stray stored properties
  // don't survive.
  const groups = [...stored, ...missing].map(
    ({ id, name, collapsed }): BoardGroup => ({ id, name, ...(collapsed && { collapsed }) }),
  );

  // Each section gets a list before any card is placed, so `orders.has` also tells whether a
  // section exists.
  const orders = new Map<string, string[]>(groups.map(({ id }) => [id, []]));
  const places = new Map<string, string>();
  const mapped = new Map(Object.entries(layout.teamGroupMap ?? {}));
  const teamIds = new Set(teams.map(({ id }) => id));
  const place = (teamId: string, groupId: string) => {
    orders.get(groupId)?.push(teamId);
    places.set(teamId, groupId);
  };

  // The first pass keeps the stored order. A card is skipped if its team is gone, if it already
  // has a place, or if `teamGroupMap` assigns it to another existing section. With A listed in
  // both `own` and `b` and mapped to `b`, `own` passes it over and `b` takes it.
  for (const { id } of groups) {
    for (const teamId of layout.teamOrderByGroup?.[id] ?? []) {
      const wanted = mapped.get(teamId);
      // A map entry that points to a section that no longer exists doesn't count, so the order
      // list decides instead.
      const belongsElsewhere = wanted !== undefined && wanted !== id && orders.has(wanted);
      if (teamIds.has(teamId) && !places.has(teamId) && !belongsElsewhere) place(teamId, id);
    }
  }
  // The second pass places the teams that no order list has placed, at the end of their section:
  // by the map if its section exists, otherwise by title.
  for (const { id, title } of teams) {
    if (places.has(id)) continue;
    const wanted = mapped.get(id);
    place(id, wanted !== undefined && orders.has(wanted) ? wanted : defaultGroupForTitle(title));
  }

  // The user's own sections stay even when empty; a default one needs at least one card.
  const kept = groups.filter(({ id }) => !isDefaultGroup(id) || orders.get(id)?.length);
  // With no teams and no sections of the user's own nothing would be left, so the general section
  // stands in and the board has at least one.
  const shown = kept.length > 0 ? kept : [GENERAL];
  return {
    groups: shown,
    teamGroupMap: Object.fromEntries(places),
    teamOrderByGroup: Object.fromEntries(shown.map(({ id }) => [id, orders.get(id) ?? []])),
  };
}

/**
 * Missing or unreadable text leads to the default sections. Loading doesn't write, so the stored
 * text stays as it was until the next save.
 */
export const loadBoardLayout = (
  spaceId: string | null | undefined,
  teams: Teams,
  storage: PageStorage = pageStorage,
): BoardLayout =>
  normalizeBoardLayout(readLayout(parseRecord(storage.read(boardLayoutKey(spaceId)) ?? '')), teams);

export function saveBoardLayout(
  spaceId: string | null | undefined,
  layout: BoardLayout,
  storage: PageStorage = pageStorage,
): void {
  storage.write(boardLayoutKey(spaceId), JSON.stringify(layout));
}

export function addBoardGroup(
  layout: BoardLayout,
  nameText: string,
  nowMs = Date.now(),
): { id: string; layout: BoardLayout } {
  // The time is written in base 36: 1000 ms gives `grp_rs`. A second section in the same
  // millisecond becomes `grp_rs_2`, the next `grp_rs_3`.
  const base = `grp_${nowMs.toString(36)}`;
  let id = base;
  for (let count = 2; layout.groups.some((group) => group.id === id); count += 1) id = `${base}_${count}`;
  const group = { id, name: nameText.trim() || getBoardTexts().unnamedGroup };
  return {
    id,
    layout: {
      ...layout,
      groups: [...layout.groups, group],
      teamOrderByGroup: { ...layout.teamOrderByGroup, [id]: [] },
    },
  };
}

const changeGroup = (
  layout: BoardLayout,
  groupId: string,
  change: (group: BoardGroup) => BoardGroup,
): BoardLayout => ({
  ...layout,
  groups: layout.groups.map((group) => (group.id === groupId ? change(group) : group)),
});

/**
 * A blank name returns the layout unchanged, so a section can't lose its name through a rename.
 */
export function renameBoardGroup(layout: BoardLayout, groupId: string, nameText: string): BoardLayout {
  const name = nameText.trim();
  return name ? changeGroup(layout, groupId, (group) => ({ ...group, name })) : layout;
}

export const toggleBoardGroup = (layout: BoardLayout, groupId: string): BoardLayout =>
  changeGroup(layout, groupId, (group) => ({ ...group, collapsed: !group.collapsed }));

/** Its cards go to the end of the first section that is left; the last section stays. */
export function removeBoardGroup(layout: BoardLayout, groupId: string): BoardLayout {
  const groups = layout.groups.filter(({ id }) => id !== groupId);
  const [target] = groups;
  // Without a target this would be the last section, whose cards would have nowhere to go. Equal
  // lengths mean that the id wasn't found.
  if (!target || groups.length === layout.groups.length) return layout;
  // Takes the removed section's list out and keeps the others; a section without a list counts as
  // empty.
  const { [groupId]: removed = [], ...orders } = layout.teamOrderByGroup;
  const order = orders[target.id] ?? [];
  return {
    groups,
    teamGroupMap: {
      ...layout.teamGroupMap,
      ...Object.fromEntries(removed.map((teamId) => [teamId, target.id])),
    },
    teamOrderByGroup: {
      ...orders,
      [target.id]: [...order, ...removed.filter((teamId) => !order.includes(teamId))],
    },
  };
}

/** To the end of the section unless an index says where. */
export function moveTeamToGroup(
  layout: BoardLayout,
  teamId: string,
  groupId: string,
  index?: number,
): BoardLayout {
  // Without this check, a card sent to an unknown section would leave its old one and show up in
  // none.
  if (!layout.groups.some(({ id }) => id === groupId)) return layout;
  // The card is taken out of every section first. That keeps its place unique and makes the index
  // count in a list without it.
  const orders = Object.entries(layout.teamOrderByGroup).map(
    ([id, order]) => [id, order.filter((other) => other !== teamId)] as const,
  );
  const teamOrderByGroup: Record<string, readonly string[]> = Object.fromEntries(orders);
  const target = teamOrderByGroup[groupId] ?? [];
  // A negative index becomes 0, as `toSpliced` would otherwise count from the end; one beyond the
  // length is cut to the end. Moving A to 1 within `[A, B, C]` leaves `[B, C]` first and then
  // gives `[B, A, C]`.
  const position = Math.max(0, index ?? target.length);
  teamOrderByGroup[groupId] = target.toSpliced(position, 0, teamId);
  return { ...layout, teamGroupMap: { ...layout.teamGroupMap, [teamId]: groupId }, teamOrderByGroup };
}

export function teamsInGroup<Item extends { id: string }>(
  layout: BoardLayout,
  teams: readonly Item[],
  groupId: string,
): Item[] {
  const byId = new Map(teams.map((team) => [team.id, team]));
  // Returns the teams in the section's order. The set drops repeated ids, ids without a matching
  // team vanish, and an unknown section gives an empty list.
  return [...new Set(layout.teamOrderByGroup[groupId])].flatMap((id) => byId.get(id) ?? []);
}
