/*
 * Checks the layout functions without a browser, with a storage that lives in memory. One table
 * feeds stored arrangements, broken ones among them, through `loadBoardLayout` and compares the
 * cards of each section. The other tests move cards, remove sections, and take a changed layout
 * through saving and loading.
 */
import { describe, expect, it } from 'vitest';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import {
  addBoardGroup,
  type BoardLayout,
  boardLayoutKey,
  loadBoardLayout,
  moveTeamToGroup,
  removeBoardGroup,
  saveBoardLayout,
  teamsInGroup,
} from './board_layout';

/**
 * The id equals the title, so the expected lists can be read as titles, and the title still
 * decides the default section.
 */
const makeTeams = (...titles: string[]) => titles.map((title) => ({ id: title, title }));
const own = { id: 'own', name: '我的' };

/** The cards by section, after loading what is stored. */
function load(stored: unknown, titles: string[]): Record<string, readonly string[]> {
  // A string is stored just as it is, which lets a case supply text that isn't JSON; anything else
  // is serialized first.
  const text = typeof stored === 'string' ? stored : JSON.stringify(stored);
  const storage = createMemoryPageStorage({ [boardLayoutKey('s1')]: text });
  return loadBoardLayout('s1', makeTeams(...titles), storage).teamOrderByGroup;
}

describe('a stored arrangement', () => {
  // This title holds none of the words for the other default sections, so the card ends up in the
  // general one.
  const general = { grp_general: ['甲'] };
  // The first case shows that the words are matched with regard to case: `NV 驱动` goes to
  // `grp_dev`, `nv 驱动` to `grp_general`. For a card listed twice, the earlier section wins unless
  // `teamGroupMap` names the other.
  it.each([
    [
      'none',
      'no JSON',
      ['研发平台', '蕨谷运营', 'NV 驱动', 'nv 驱动'],
      { grp_dev: ['研发平台', 'NV 驱动'], grp_ops: ['蕨谷运营'], grp_general: ['nv 驱动'] },
    ],
    [
      'a section without a name',
      { groups: [{ id: 'own' }], teamGroupMap: {}, teamOrderByGroup: {} },
      ['甲'],
      general,
    ],
    ['a map that is a list', { groups: [own], teamGroupMap: [], teamOrderByGroup: {} }, ['甲'], general],
    ['no groups at all', {}, [], { grp_general: [] }],
    [
      'a card in two sections',
      {
        groups: [own, { id: 'b', name: 'B' }],
        teamGroupMap: {},
        teamOrderByGroup: { own: ['甲'], b: ['甲'] },
      },
      ['甲'],
      { own: ['甲'], b: [] },
    ],
    [
      'a card in two sections, one of them named',
      {
        groups: [own, { id: 'b', name: 'B' }],
        teamGroupMap: { 甲: 'b' },
        teamOrderByGroup: { own: ['甲'], b: ['甲'] },
      },
      ['甲'],
      { own: [], b: ['甲'] },
    ],
    [
      'gone and new groups',
      { groups: [own], teamGroupMap: { 乙: 'gone' }, teamOrderByGroup: { own: ['丙', '甲'] } },
      ['甲', '乙'],
      { own: ['甲'], grp_general: ['乙'] },
    ],
  ])('%s', (_case, stored, titles, expected) => {
    expect(load(stored, titles)).toEqual(expected);
  });
});

/**
 * The tests below share this object, which works because the layout functions return new layouts
 * and leave their input alone.
 */
const layout: BoardLayout = {
  groups: [own, { id: 'b', name: 'B' }],
  teamGroupMap: { A: 'own', B: 'own', C: 'own', D: 'b' },
  teamOrderByGroup: { own: ['A', 'B', 'C'], b: ['D'] },
};

// The index counts after the card has been taken out: moving A to 2 in `[A, B, C]` inserts it
// behind `[B, C]`. A negative index means the front, none at all means the end, and an unknown
// section changes nothing.
it.each([
  ['A', 'own', 2, ['B', 'C', 'A'], ['D']],
  ['C', 'own', -1, ['C', 'A', 'B'], ['D']],
  ['A', 'b', undefined, ['B', 'C'], ['D', 'A']],
  ['A', 'gone', 0, ['A', 'B', 'C'], ['D']],
])('moves %s to %s at %s', (teamId, groupId, index, ownOrder, otherOrder) => {
  const moved = moveTeamToGroup(layout, teamId, groupId, index);
  expect(moved.teamOrderByGroup).toEqual({ own: ownOrder, b: otherOrder });
});

it('hands the cards of a removed section to the first one, and keeps the last', () => {
  const left = removeBoardGroup(layout, 'own');
  expect(left).toEqual({
    groups: [{ id: 'b', name: 'B' }],
    teamGroupMap: { A: 'b', B: 'b', C: 'b', D: 'b' },
    teamOrderByGroup: { b: ['D', 'A', 'B', 'C'] },
  });
  // `toBe` asks for the very same object: removing the last section is refused, not answered with
  // a copy.
  expect(removeBoardGroup(left, 'b')).toBe(left);
});

it('keeps what the user arranged', () => {
  const storage = createMemoryPageStorage();
  // The fixed time of 1 gives both sections the same base id, so the second one has to get a
  // suffix.
  const first = addBoardGroup(layout, ' 新 ', 1);
  const second = addBoardGroup(first.layout, ' ', 1);
  expect([first.id, second.id]).toEqual(['grp_1', 'grp_1_2']);
  // Saved under null and loaded under undefined: both stand for the `local` space and must lead to
  // the same key.
  saveBoardLayout(null, moveTeamToGroup(second.layout, 'A', second.id), storage);
  const teams = makeTeams('A', 'B', 'C', 'D');
  const loaded = loadBoardLayout(undefined, teams, storage);
  // No default section shows up, because all four cards have a place elsewhere and empty default
  // sections are left out.
  expect(loaded.groups.map(({ name }) => name)).toEqual(['我的', 'B', '新', '未命名分组']);
  expect(teamsInGroup(loaded, teams, 'grp_1_2')).toEqual([{ id: 'A', title: 'A' }]);
});
