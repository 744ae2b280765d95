/*
 * Checks the timing form's translation in both directions: field texts into an expression or null,
 * and an expression into field texts and its description.
 */
import { expect, it } from 'vitest';
import {
  describeSchedule,
  readScheduleTiming,
  type ScheduleMode,
  scheduleExprFromForm,
} from './schedule_expression';

// " 060 " becomes 60 by number conversion, and 9007199254740992 is the first whole number beyond
// the safe range. Cron text is trimmed only at its ends, so its inner double space stays.
it.each<[ScheduleMode, string, string | null]>([
  ['daily', '09:00', 'schedule:daily:09:00'],
  ['daily', '9:00', null],
  ['daily', '24:00', null],
  ['interval', ' 060 ', 'schedule:interval:60m'],
  ['interval', '0', null],
  ['interval', '1.5', null],
  ['interval', '', null],
  ['interval', '9007199254740992', null],
  ['cron', ' 0 9 * *  1-5 ', 'schedule:cron:0 9 * *  1-5'],
  ['cron', '0 9 * *', null],
  ['cron', '0 0 9 * * 1', null],
])('writes %s "%s" as %s', (mode, text, expression) => {
  // The usual timing fills the fields the row leaves out.
  expect(scheduleExprFromForm({ ...readScheduleTiming(), mode, [mode]: text })).toBe(expression);
});

it.each([
  ['schedule:interval:15m', { mode: 'interval', interval: '15', daily: '09:00' }, '每 15 分钟'],
  ['schedule:daily:21:30', { mode: 'daily', daily: '21:30' }, '每天 21:30'],
  ['schedule:cron:0 9 * * *', { mode: 'cron', cron: '0 9 * * *' }, 'Cron 0 9 * * *'],
  ['*/5 * * * *', { mode: 'cron', cron: '*/5 * * * *' }, 'Cron */5 * * * *'],
])('reads %s', (expression, timing, description) => {
  // Compares only the listed fields; the first row also shows that daily keeps its default.
  expect(readScheduleTiming(expression)).toMatchObject(timing);
  expect(describeSchedule(expression)).toBe(description);
});
