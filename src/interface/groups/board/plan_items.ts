/*
 * Interprets the items of a plan: which are open, which is current, which are goals and how far
 * the work is. Statuses arrive as free text, so they are trimmed and lowercased before being
 * looked up in fixed sets. Open means not completed, hence an unknown status still counts as open.
 * Queues and progress both start from that same selection.
 */
import type { PlanItem, Team } from '../../../shared/api/team_records';

/**
 * Entries in these sets must be lowercase, or they would not match a normalized status.
 */
const COMPLETED_STATUSES: ReadonlySet<string> = new Set([
  'completed',
  'done',
  'complete',
  'succeeded',
  'success',
]);
const IN_PROGRESS_STATUSES: ReadonlySet<string> = new Set([
  'in_progress',
  'running',
  'active',
  'executing',
  'in-progress',
]);
const READY_STATUSES: ReadonlySet<string> = new Set(['ready', 'pending', 'queued', 'todo', 'open']);

export type PlanItems = readonly PlanItem[];

const normalized = (status = '') => status.trim().toLowerCase();
const idOf = ({ id }: PlanItem) => id.toLowerCase();
const isBlocked = ({ blockedBy }: PlanItem) => Boolean(blockedBy?.length);

const isCompletedStatus = (status?: string): boolean => COMPLETED_STATUSES.has(normalized(status));
export const isInProgressStatus = (status?: string): boolean => IN_PROGRESS_STATUSES.has(normalized(status));

/** Items under way stand first, then those that can begin, finished ones, and all others. */
function statusRank(status?: string): number {
  if (isInProgressStatus(status)) return 0;
  if (isCompletedStatus(status)) return 2;
  // A missing status counts as ready. An unknown one, such as "waiting", sorts behind everything
  // else.
  return normalized(status) === '' || READY_STATUSES.has(normalized(status)) ? 1 : 3;
}

/**
 * Copies before sorting; items of equal rank keep the order of the plan.
 */
const sortPlanItemsByStatus = (items: PlanItems): PlanItem[] =>
  [...items].sort((a, b) => statusRank(a.status) - statusRank(b.status));

export const openItemsOf = (items: PlanItems): PlanItem[] =>
  items.filter(({ status }) => !isCompletedStatus(status));

/** The item of which a card speaks first. */
export const currentItemOf = (openItems: PlanItems): PlanItem | undefined =>
  openItems.find(({ status }) => isInProgressStatus(status)) ?? openItems[0];

/** The given items, or the tasks of the group's goals. */
export function planItemsOf(team: Team, items: PlanItems = []): PlanItem[] {
  // An empty list is treated like a missing one and falls back to the team's goals.
  if (items.length > 0) return [...items];
  return (team.goals ?? []).flatMap(({ tasks = [] }) =>
    tasks.map(({ id, content, status, assignedTo, blockedBy, unmetBlockedBy }) => ({
      id,
      content,
      status,
      assignedTo,
      blockedBy: unmetBlockedBy?.length ? unmetBlockedBy : blockedBy,
    })),
  );
}

export interface PlanQueues {
  goalQueue: PlanItem[];
  taskQueue: PlanItem[];
}

function split(items: PlanItems, isGoal: (item: PlanItem) => boolean): PlanQueues {
  // Puts each item into exactly one queue and keeps the order.
  return { goalQueue: items.filter(isGoal), taskQueue: items.filter((item) => !isGoal(item)) };
}

/** Tells the goals among the open items from the tasks that lead to them. */
export function buildGoalTaskQueues(items: PlanItems, leadAgentId?: string): PlanQueues {
  const open = sortPlanItemsByStatus(openItemsOf(items));
  // Blockers tell goals from tasks only if some items have them and others do not. With g_root
  // free, t1 waiting for g_root and t2 for t1, the goal is g_root and the tasks are t1 and t2.
  if (open.some(isBlocked) && !open.every(isBlocked)) {
    return split(open, (item) => !isBlocked(item) || idOf(item).endsWith('_root'));
  }
  // Without such a mix, an id containing "root" or an assignment to the lead marks a goal. The
  // Boolean check keeps unassigned items from matching an undefined lead.
  const isGoal = (item: PlanItem) =>
    idOf(item).includes('root') || (Boolean(leadAgentId) && item.assignedTo === leadAgentId);
  // If nothing marks a goal, the first item after sorting is taken, which favours one under way.
  // With no open items both queues are empty.
  return open.some(isGoal) ? split(open, isGoal) : split(open, (item) => item === open[0]);
}

export interface PlanProgress {
  inProgressCount: number;
  /** Open items. */
  totalCount: number;
  /** How many of the open items are being worked on. */
  percent: number;
  /**
   * False for an empty plan, which has nothing to complete.
   */
  allCompleted: boolean;
}

export function planProgress(items: PlanItems): PlanProgress {
  const open = openItemsOf(items);
  const inProgressCount = open.filter(({ status }) => isInProgressStatus(status)).length;
  return {
    inProgressCount,
    totalCount: open.length,
    percent: open.length === 0 ? 0 : Math.round((inProgressCount / open.length) * 100),
    allCompleted: items.length > 0 && open.length === 0,
  };
}
