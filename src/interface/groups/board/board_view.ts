/*
 * Turns the board's data into what it shows, in three steps. Each team becomes a card with its
 * finished model, the cards are narrowed by status filter and search text, and those left are
 * spread over the groups of the layout. Nothing is kept between calls, so the results must be
 * computed again when teams, plans or board state change.
 */
import type { Team } from '../../../shared/api/team_records';
import { foldText } from '../../../shared/folded_text';
import { memberDisplayName } from '../member_names';
import { ALL_GROUPS, type BoardState } from './board_controller';
import { type BoardGroup, isDefaultGroup, teamsInGroup } from './board_layout';
import { buildProjectCardModel, type ProjectCardModel } from './card_model';
import { planItemsOf } from './plan_items';
import type { OverviewBoardProps } from './project_overview_board';
import { summarizeItemText } from './short_texts';
import { type BoardFilter, matchesBoardFilter } from './team_status';

export interface BoardCard {
  id: string;
  team: Team;
  model: ProjectCardModel;
  isUnread: boolean;
}

type CardSources = Pick<
  OverviewBoardProps,
  'teams' | 'plansByTeamId' | 'liveActionsByTeamId' | 'profiles' | 'experts'
>;

/**
 * The live action is handed on exactly as found, because the model tells null from undefined when
 * a running team has no step to name.
 */
export function buildCards(sources: CardSources, unreadTeams: ReadonlySet<string>): BoardCard[] {
  const { teams, plansByTeamId, liveActionsByTeamId, profiles, experts } = sources;
  return teams.map((team) => ({
    id: team.id,
    team,
    model: buildProjectCardModel(
      team,
      profiles,
      experts,
      liveActionsByTeamId[team.id],
      plansByTeamId[team.id],
    ),
    isUnread: unreadTeams.has(team.id),
  }));
}

/**
 * The unread flag goes in as a number, 0 or 1. Counting and listing both use this test, so a
 * filter's count agrees with its cards as long as no search text is set.
 */
const passesFilter = ({ model, isUnread }: BoardCard, filter: BoardFilter) =>
  matchesBoardFilter(filter, model.status, Number(isUnread));

export const countMatches = (cards: readonly BoardCard[], filter: BoardFilter): number =>
  cards.filter((card) => passesFilter(card, filter)).length;

export function findVisibleCards(
  cards: readonly BoardCard[],
  { searchText, filter }: Pick<BoardState, 'searchText' | 'filter'>,
  { plansByTeamId, profiles, experts }: CardSources,
): BoardCard[] {
  const query = foldText(searchText.trim());
  // Looks through title, action line, steps and member names. Steps are searched in their
  // shortened form, so a word beyond the cut does not match.
  const holdsQuery = ({ team, model }: BoardCard): boolean => {
    const items = planItemsOf(team, plansByTeamId[team.id]);
    const texts = [
      team.title ?? '',
      model.actionLine.text,
      ...items.map(({ content }) => summarizeItemText(content)),
      ...(team.members ?? []).map((member) => memberDisplayName(member, profiles, experts)),
    ];
    return texts.some((text) => foldText(text).includes(query));
  };
  // An empty query lets the card through before any plan items are gathered.
  return cards.filter((card) => passesFilter(card, filter) && (query === '' || holdsQuery(card)));
}

export interface BoardSection {
  group: BoardGroup;
  cards: BoardCard[];
}

/** The sections that show, each with its cards in order. */
export function listSections(
  { layout, groupTab, searchText, filter, isEditing }: BoardState,
  visibleCards: readonly BoardCard[],
): BoardSection[] {
  // Empty groups appear while editing, so that cards can be moved into them, or when neither
  // search nor filter explains the emptiness.
  const showsEmpty = isEditing || (searchText.trim() === '' && filter === 'all');
  // Under the tab for all groups, an empty default group stays hidden even while editing. A tab
  // for one group shows that group even without cards, and a tab whose id is not in the layout
  // yields an empty list.
  return layout.groups
    .map((group) => ({ group, cards: teamsInGroup(layout, visibleCards, group.id) }))
    .filter(({ group, cards }) =>
      groupTab === ALL_GROUPS
        ? cards.length > 0 || (showsEmpty && !isDefaultGroup(group.id))
        : group.id === groupTab,
    );
}
