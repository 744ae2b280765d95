/*
 * Checks which of several places a goal is taken from, and that text which isn't JSON yields none.
 */
import { expect, it } from 'vitest';
import { parseGoalToolPayload } from './goal_payload';

it.each([
  [{ data: { goal: { goalId: 'g', tasks: [] } } }, 'g'],
  [{ goal: { goalId: 'g' }, goalId: 'own', tasks: [] }, 'own'],
  ['{"goalId":"g","tasks":[]}', 'g'],
  ['no JSON', undefined],
])('finds the goal in %j', (result, goalId) => {
  expect(parseGoalToolPayload(result)?.goalId).toBe(goalId);
});
