import { getScheduleTexts } from './schedule_texts';

export const SCHEDULE_MODES = ['daily', 'interval', 'cron'] as const;
export type ScheduleMode = (typeof SCHEDULE_MODES)[number];

/** The times of a job as the form holds them; the fields of the other modes keep their texts. */
interface ScheduleTiming extends Record<ScheduleMode, string> {
  mode: ScheduleMode;
}

const USUAL_TIMING: ScheduleTiming = { mode: 'daily', daily: '09:00', interval: '60', cron: '0 9 * * 1-5' };

const prefixOf = (mode: ScheduleMode) => `schedule:${mode}:`;

/** The expression's form and its text in that form; anything unknown counts as cron. */
function splitExpression(expression: string): { mode: ScheduleMode; text: string } {
  const mode = SCHEDULE_MODES.find((candidate) => expression.startsWith(prefixOf(candidate)));
  const text = mode ? expression.slice(prefixOf(mode).length) : expression;
  return { mode: mode ?? 'cron', text: mode === 'interval' ? text.replace(/m$/, '') : text };
}

export function readScheduleTiming(expression?: string): ScheduleTiming {
  if (!expression) return USUAL_TIMING;
  const { mode, text } = splitExpression(expression);
  return { ...USUAL_TIMING, mode, [mode]: text };
}

/** Null when the chosen form's field says nothing that could run. */
export function scheduleExprFromForm(timing: ScheduleTiming): string | null {
  const { mode, daily, interval, cron } = timing;
  switch (mode) {
    case 'daily':
      return /^([01]\d|2[0-3]):[0-5]\d$/.test(daily) ? prefixOf(mode) + daily : null;
    case 'interval': {
      const minutes = Number(interval);
      return Number.isSafeInteger(minutes) && minutes > 0 ? `${prefixOf(mode)}${minutes}m` : null;
    }
    case 'cron': {
      const fields = cron.trim();
      return fields.split(/\s+/).length === 5 ? prefixOf(mode) + fields : null;
    }
  }
}

export function describeSchedule(expression = ''): string {
  const { mode, text } = splitExpression(expression);
  return getScheduleTexts()[mode](text);
}
