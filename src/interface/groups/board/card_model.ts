/*
 * Computes everything a board card displays as plain data, so that the component only has to draw
 * it. The plan items are settled first and yield the team's status, the status selects the action
 * line, and the item named there is then left out of the queues. Progress and member summary are
 * derived alongside. Names and step texts are cleaned on the way, and a text that cleans to
 * nothing gives way to the next best one.
 */
import type { Agent } from '../../../shared/api/agent_records';
import type { PlanItem, Team } from '../../../shared/api/team_records';
import { leadOf } from '../../team_store/group_state';
import { assigneeDisplayName, type Experts, leadDisplayName, memberDisplayName } from '../member_names';
import { getBoardTexts } from './board_texts';
import {
  buildGoalTaskQueues,
  currentItemOf,
  isInProgressStatus,
  openItemsOf,
  type PlanItems,
  type PlanProgress,
  type PlanQueues,
  planItemsOf,
  planProgress,
} from './plan_items';
import { cleanActionText, cleanDisplayName, summarizeItemText } from './short_texts';
import { deriveTeamStatus, type LiveAction, type TeamBoardStatus } from './team_status';

type Profiles = readonly Agent[];
/** Who is doing what. */
interface ActionLine {
  text: string;
  /** Somebody is at work now. */
  active: boolean;
  /**
   * Set only on the line of a team that waits for somebody.
   */
  blocked?: boolean;
  /** The plan item of which the line speaks. */
  itemId?: string;
}

interface CardQueues extends PlanQueues {
  /**
   * Items under way that the queue limits cut off. The item named by the action line is not
   * counted.
   */
  hiddenInProgressCount: number;
  hasItems: boolean;
}

interface MemberSummary {
  avatars: { id: string; agentId: string; name: string; initial: string; isLead: boolean }[];
  /**
   * Can exceed the number of avatars, which are limited.
   */
  totalCount: number;
  countLabel: string;
}

export interface ProjectCardModel {
  status: TeamBoardStatus;
  actionLine: ActionLine;
  progress: PlanProgress;
  progressLabel: string;
  queues: CardQueues;
  members: MemberSummary;
  /**
   * True when the folder is absent or consists of spaces.
   */
  needsAssetFolderHint: boolean;
}

/**
 * The first number counts items under way, not finished ones: one running item of two open ones
 * gives "1/2 · 50%". A plan without items gives an empty label.
 */
function formatProgressLabel({ allCompleted, totalCount, inProgressCount, percent }: PlanProgress): string {
  if (allCompleted) return getBoardTexts().allDone;
  return totalCount === 0 ? '' : `${inProgressCount}/${totalCount} · ${percent}%`;
}

/**
 * Tries the live action first, then the first open step under way, then the remark that all is
 * done. Only a plan step sets itemId, so with a live action the running step can still appear in
 * the queues.
 */
function runningActionLine(
  team: Team,
  profiles: Profiles,
  experts: Experts,
  liveAction: LiveAction | null | undefined,
  planItems: PlanItems,
): ActionLine {
  const texts = getBoardTexts();
  // An action without a member name, or whose phrase cleans to nothing, is passed over.
  const verbPhrase = liveAction?.memberName ? cleanActionText(liveAction.verbPhrase) : '';
  if (liveAction && verbPhrase) {
    const name = cleanDisplayName(liveAction.memberName) || leadDisplayName(team, profiles, experts);
    return { text: texts.doing(name, verbPhrase), active: true };
  }
  const open = openItemsOf(planItems);
  const current = open.find(({ status }) => isInProgressStatus(status));
  // Cleaning comes before shortening, so that ids do not use up the 20 characters.
  const summary = summarizeItemText(cleanActionText(current?.content ?? ''), 20);
  if (current && summary) {
    const name = assigneeDisplayName(current.assignedTo, team, profiles, experts);
    return { text: texts.doing(name, summary), active: true, itemId: current.id };
  }
  const isDone = planItems.length > 0 && open.length === 0;
  if (isDone) return { text: texts.allDone, active: false };
  // The strict comparison matters: undefined, or an action that was passed over, reads as standby,
  // and only null reads as running.
  return liveAction === null
    ? { text: texts.running, active: true }
    : { text: texts.standbyIdle, active: false };
}

function buildCardActionLine(
  team: Team,
  profiles: Profiles,
  experts: Experts,
  liveAction: LiveAction | null | undefined,
  { status }: TeamBoardStatus,
  planItems: PlanItems,
): ActionLine {
  const texts = getBoardTexts();
  if (status === 'running') return runningActionLine(team, profiles, experts, liveAction, planItems);
  if (status === 'idle') return { text: texts.standby, active: false };
  const open = openItemsOf(planItems);
  if (status === 'disabled') {
    return { text: open.length > 0 ? texts.pausedWith(open.length) : texts.paused, active: false };
  }
  // A team can be blocked by a pending count alone, without plan items. The assignee is then
  // undefined and the line names the lead.
  const assignee = currentItemOf(open)?.assignedTo;
  const name = assigneeDisplayName(assignee, team, profiles, experts);
  return { text: texts.waitingFor(name), active: false, blocked: true };
}

function summarizeMembers(
  team: Team | undefined,
  profiles: Profiles,
  experts: Experts,
  limit = 4,
): MemberSummary {
  const members = team?.members ?? [];
  // Sorts a copy, since sort works in place and the array belongs to the team. The sort is stable,
  // so members other than the lead keep their order.
  const leadFirst = [...members].sort((a, b) => Number(b.isLead ?? false) - Number(a.isLead ?? false));
  // The stated count may be larger than the list: 6 listed members and a memberCount of 8 give 8.
  const totalCount = Math.max(members.length, team?.memberCount ?? 0);
  const texts = getBoardTexts();
  return {
    avatars: leadFirst.slice(0, Math.max(0, limit)).map((member) => {
      const name = memberDisplayName(member, profiles, experts);
      // Destructuring a string takes a whole code point, so an initial outside the basic plane is
      // not cut in half.
      const [initial = ''] = name;
      const agentId = member.agentId ?? '';
      return { id: member.id || agentId, agentId, name, initial, isLead: member.isLead === true };
    }),
    totalCount,
    countLabel: totalCount > 0 ? texts.memberCount(totalCount) : texts.noMembers,
  };
}

/** The next goal and task, without the item that the card names already. */
function buildCardQueues(
  planItems: PlanItems,
  activeItemId: string | undefined,
  team: Team,
  goalLimit = 1,
  taskLimit = 1,
): CardQueues {
  const items = openItemsOf(planItems).map((item) => ({
    ...item,
    content: cleanActionText(item.content ?? ''),
  }));
  // The split has to see all open items, before the active one is removed. With a pending and b
  // running and no other hints, b is the goal and a the task; without b, a would turn into the
  // goal.
  const queues = buildGoalTaskQueues(items, leadOf(team)?.agentId);
  const isLeft = ({ id }: PlanItem) => id !== activeItemId;
  const goals = queues.goalQueue.filter(isLeft);
  const tasks = queues.taskQueue.filter(isLeft);
  // A negative limit counts as zero, because slice would otherwise count from the end.
  const goalQueue = goals.slice(0, Math.max(0, goalLimit));
  const taskQueue = tasks.slice(0, Math.max(0, taskLimit));
  const hidden = [...goals.slice(goalQueue.length), ...tasks.slice(taskQueue.length)];
  return {
    goalQueue,
    taskQueue,
    hiddenInProgressCount: hidden.filter(({ status }) => isInProgressStatus(status)).length,
    hasItems: goalQueue.length + taskQueue.length > 0,
  };
}

/** Everything that a group's card on the board says. */
export function buildProjectCardModel(
  team: Team,
  profiles: Profiles,
  experts: Experts,
  liveAction?: LiveAction | null,
  planItems?: PlanItems,
  avatarLimit = 4,
  goalLimit = 1,
  taskLimit = 1,
): ProjectCardModel {
  const items = planItemsOf(team, planItems);
  const status = deriveTeamStatus(team, liveAction, items);
  // Must precede the queues, which need its itemId.
  const actionLine = buildCardActionLine(team, profiles, experts, liveAction, status, items);
  const progress = planProgress(items);
  return {
    status,
    actionLine,
    progress,
    progressLabel: formatProgressLabel(progress),
    queues: buildCardQueues(items, actionLine.itemId, team, goalLimit, taskLimit),
    members: summarizeMembers(team, profiles, experts, avatarLimit),
    needsAssetFolderHint: !team.assetFolder?.trim(),
  };
}
