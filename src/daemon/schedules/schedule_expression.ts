import { Cron } from 'croner';
import { messageOf } from '../../shared/api/failure';
import { MINUTE_MS } from '../../shared/durations';
import { Refusal } from '../common/refusal';

/** The five fields of a cron expression that say the same, or a whole number of minutes. */
function readExpression(expression: string): { cron: string } | { minutes: number } {
  const [, hours, minutes] = /^schedule:daily:([01]\d|2[0-3]):([0-5]\d)$/.exec(expression) ?? [];
  if (hours && minutes) return { cron: `${Number(minutes)} ${Number(hours)} * * *` };
  const [, interval] = /^schedule:interval:([1-9]\d*)m$/.exec(expression) ?? [];
  if (interval) return { minutes: Number(interval) };
  return { cron: expression.replace(/^schedule:cron:/, '') };
}

function isTimeZone(timeZone: string | undefined): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone }));
  } catch {
    return false;
  }
}

/**
 * When a schedule is due next; null when it never is. Refuses what is no schedule. An interval begins now, or keeps to
 * the rhythm of a time that was planned for it.
 */
export function nextDueTime(
  expression: string,
  timeZone: string,
  { after = Date.now(), planned = after }: { after?: number; planned?: number } = {},
): number | null {
  const schedule = readExpression(expression);
  if ('minutes' in schedule) {
    const interval = schedule.minutes * MINUTE_MS;
    const sincePlanned = (after - planned) % interval;
    return after - sincePlanned + (sincePlanned < 0 ? 0 : interval);
  }
  const timezone = timeZone === 'Local' ? undefined : timeZone;
  if (!isTimeZone(timezone))
    throw new Refusal('invalid_argument', {
      zh: `没有名为“${timeZone}”的时区。请使用 Asia/Shanghai 这样的名称。`,
      en: `There is no time zone “${timeZone}”. Use a name like Europe/Berlin.`,
    });
  try {
    const next = new Cron(schedule.cron, { timezone, mode: '5-part' }).nextRun(new Date(after));
    return next?.getTime() ?? null;
  } catch (error) {
    const name = expression.replace(/^schedule:\w+:/, '');
    const reason = messageOf(error).replace(/^\w+: /, '');
    throw new Refusal('invalid_argument', {
      zh: `无法识别的时间表达式：${name}`,
      en: `Not a schedule: ${name}. ${reason}`,
    });
  }
}
