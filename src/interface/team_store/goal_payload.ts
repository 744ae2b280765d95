/*
 * Recognizes goal tools by name, with or without their prefix, and takes the first complete goal
 * out of a result, be it JSON text or a record.
 */
import { isRecord, parseRecord, recordOf } from '../../shared/api/json_record';
import { isNonBlankText } from '../../shared/api/json_value';
import type { TeamGoal } from '../../shared/api/team_records';

const GOAL_TOOLS: ReadonlySet<string> = new Set(['goal.read', 'goal.update']);

export const isGoalTool = (name: string): boolean =>
  GOAL_TOOLS.has(name.trim().replace(/^@tessarin(?:[./]core)?[:/]/, ''));

const isGoal = (value: unknown): value is TeamGoal =>
  isRecord(value) && isNonBlankText(value.goalId) && Array.isArray(value.tasks);

/** The goal in the result of a goal tool, wherever the result holds it. */
export function parseGoalToolPayload(result: unknown): TeamGoal | null {
  const record = typeof result === 'string' ? parseRecord(result) : result;
  if (!isRecord(record)) return null;
  // A goal without a tasks array is passed over: {goal: {goalId: 'g'}, goalId: 'own', tasks: []}
  // yields 'own'.
  return [recordOf(record.data).goal, record.goal, record].find(isGoal) ?? null;
}
