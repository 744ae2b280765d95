import type { ScheduledTrigger } from '../../shared/api/trigger_records';
import type { TriggerTexts } from './trigger_texts';

/** For triggers without these settings. */
export const DEFAULT_INTERVAL_MINUTES = 30;
export const DEFAULT_DAILY_TIME = '09:30';

/** The name of this computer's time zone, or the daemon's word for it where the browser can't name it. */
export function readLocalTimezone(): string {
  try {
    const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
    return timeZone && timeZone !== 'Etc/Unknown' ? timeZone : 'Local';
  } catch {
    return 'Local';
  }
}

export function describeSchedule(
  trigger: ScheduledTrigger,
  localTimezone: string,
  texts: TriggerTexts,
): string {
  const zone = trigger.timeZoneId || localTimezone;
  if (trigger.scheduleType === 'interval') {
    return texts.everyMinutes(trigger.intervalMinutes || DEFAULT_INTERVAL_MINUTES);
  }
  if (trigger.scheduleType === 'cron') return texts.cron(trigger.cronExpression ?? '', zone);
  return texts.daily(trigger.dailyTime || DEFAULT_DAILY_TIME, zone);
}

const pad = (value: number) => String(value).padStart(2, '0');

/** The time of day, then month and day; nothing when there is no such time. */
export function formatTriggerTime(unixMs: number | undefined): string | null {
  if (!unixMs || unixMs < 0) return null;
  const time = new Date(unixMs);
  if (Number.isNaN(time.getTime())) return String(unixMs);
  const clock = [time.getHours(), time.getMinutes(), time.getSeconds()].map(pad).join(':');
  return `${clock} ${time.getMonth() + 1}/${time.getDate()}`;
}
