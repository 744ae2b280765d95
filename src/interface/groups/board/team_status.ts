/*
 * Works out what a project group is doing and how the board shows it. deriveTeamStatus settles on
 * one status and takes the label, the badge and both flags from it, so they can't contradict one
 * another; matchesBoardFilter then reads those flags. Separately, toolVerbPhrase turns a tool's
 * name into a phrase. Texts are fetched on each call, not once at load.
 */
import type { PlanItem, Team } from '../../../shared/api/team_records';
import type { BadgeProps } from '../../design/badge';
import { type BoardTexts, getBoardTexts } from './board_texts';
import { openItemsOf, planItemsOf } from './plan_items';
import { cleanActionText } from './short_texts';

/** A member's present work. */
export interface LiveAction {
  memberName: string;
  verbPhrase: string;
}

export interface TeamBoardStatus {
  status: 'disabled' | 'running' | 'blocked' | 'idle';
  label: string;
  badgeVariant: BadgeProps['variant'];
  executing: boolean;
  blocked: boolean;
}

const badgeVariants = {
  disabled: 'secondary',
  running: 'warning',
  blocked: 'destructive',
  idle: 'outline',
} as const;

function statusOf(team: Team, liveAction?: LiveAction | null, planItems?: readonly PlanItem[]) {
  if (team.enabled === false) return 'disabled';
  // Both halves must have content: a blank name, or a phrase that is nothing but an internal id
  // such as agt_1, doesn't count as acting.
  const isActing = Boolean(liveAction?.memberName.trim() && cleanActionText(liveAction.verbPhrase));
  if (isActing || (team.busyMemberCount ?? 0) > 0) return 'running';
  // Missing counts are taken as 0. Two pending tasks with nobody busy give blocked; the plan is
  // consulted only if no count is above 0.
  const counts = [team.blockedTaskCount, team.pendingTaskCount, team.activeTaskCount];
  const hasOpenWork =
    counts.some((count = 0) => count > 0) || openItemsOf(planItemsOf(team, planItems)).length > 0;
  // Work that nobody is doing is work that is stuck.
  return hasOpenWork ? 'blocked' : 'idle';
}

export function deriveTeamStatus(
  team: Team,
  liveAction?: LiveAction | null,
  planItems?: readonly PlanItem[],
): TeamBoardStatus {
  const status = statusOf(team, liveAction, planItems);
  return {
    status,
    label: getBoardTexts()[status],
    badgeVariant: badgeVariants[status],
    executing: status === 'running',
    blocked: status === 'blocked',
  };
}

export type BoardFilter = 'all' | 'busy' | 'blocked' | 'unread';

export function matchesBoardFilter(
  filter: BoardFilter,
  { executing, blocked }: TeamBoardStatus,
  unreadCount = 0,
): boolean {
  return { all: true, busy: executing, blocked, unread: unreadCount > 0 }[filter];
}

/**
 * Patterns match anywhere in the name and the first hit wins, so order matters: search_list gives
 * web, not read.
 */
const VERBS: readonly (readonly [words: RegExp, verb: keyof BoardTexts['verbs']])[] = [
  [/plan/, 'plan'],
  [/shell|terminal|bash|command|exec/, 'command'],
  [/browser/, 'browser'],
  [/web|search|fetch|http|crawl/, 'web'],
  [/write|edit|patch|apply/, 'edit'],
  [/read|view|list|glob|grep|cat/, 'read'],
];

/** The tool's use as a present action, such as "reading files". */
export function toolVerbPhrase(toolName = ''): string {
  const name = toolName.toLowerCase();
  const verb = VERBS.find(([words]) => words.test(name))?.[1] ?? 'other';
  return getBoardTexts().verbs[verb];
}
