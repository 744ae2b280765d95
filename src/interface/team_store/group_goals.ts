/*
 * Keeps the goals and the tasks of the group state in step. Whole lists of goals come in through
 * adoptGoals; a goal tool's result is merged into the known goals first and then takes the same
 * path. Tasks are derived from the plan items there and nowhere else here, so they follow each
 * change of the goals.
 */
import type { DeliveredStreamEvent } from '../../shared/api/sessions/types';
import type { PlanItem, Team, TeamGoal } from '../../shared/api/team_records';
import { isToolCall, type Messages } from '../messages/records/message_reading';
import { keepSameItems } from '../stores/share_unchanged';
import { formatMessage } from '../texts/message_formatter';
import { isGoalTool, parseGoalToolPayload } from './goal_payload';
import type { GroupState, GroupTask } from './group_state';

function toTask(goal: TeamGoal, item: PlanItem, team: Pick<Team, 'members'> | null): GroupTask {
  const description = item.content ?? '';
  const assignee = item.assignedTo?.trim();
  const members = team?.members ?? [];
  // A member id goes before an agent id; an assignee who matches neither leaves the task
  // unassigned.
  const member = assignee
    ? (members.find(({ id }) => id === assignee) ?? members.find(({ agentId }) => agentId === assignee))
    : undefined;
  return {
    id: item.id,
    goalId: goal.goalId,
    title: description.split(/\r?\n/, 1)[0]?.trim() || formatMessage('gwt.untitledTask'),
    description,
    status: item.status ?? '',
    assignedAgentIds: member ? [member.id] : [],
  };
}

/** The goals of the selected group, with the steps of their plans as tasks. */
export function createGroupGoals(state: GroupState) {
  function adoptGoals(goals: readonly TeamGoal[]): void {
    const known = state.goals.get();
    const adopted = keepSameItems(known, goals);
    // With the known list handed back, the tasks stay as they are too, and nobody is notified.
    if (adopted === known) return;
    state.goals.set(adopted);
    state.tasks.set(
      adopted.flatMap((goal) => (goal.tasks ?? []).map((item) => toTask(goal, item, state.team))),
    );
  }

  return {
    adoptGoals,

    /** Takes the goal that a goal tool has read or changed; the messages hold the tool's call. */
    handleGoalToolResult(event: DeliveredStreamEvent, messages: Messages): void {
      const call = event.callId
        ? messages
            .flatMap(({ parts }) => parts.filter(isToolCall))
            .find(({ callId }) => callId === event.callId)
        : undefined;
      if (call?.state === 'error' || call?.isError) return;
      if (!isGoalTool(event.toolName || call?.name || '')) return;
      const goal = parseGoalToolPayload(event.toolResult || call?.resultText);
      // A goal that names no project is taken for the selected group's; one of another project is
      // dropped.
      if (!goal || (goal.projectId && goal.projectId !== state.team?.id)) return;
      // The new version replaces the one with the same id and moves to the end.
      adoptGoals([...state.goals.get().filter(({ goalId }) => goalId !== goal.goalId), goal]);
    },
  };
}

export type GroupGoals = ReturnType<typeof createGroupGoals>;
