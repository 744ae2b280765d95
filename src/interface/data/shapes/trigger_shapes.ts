/*
 * Shapes the daemon's scheduled triggers, event sources and trigger channels. The three stand on
 * their own and share only the rule for ids.
 */
import type {
  ScheduledTrigger,
  TriggerChannel,
  TriggerEventSource,
} from '../../../shared/api/trigger_records';
import { each, flag, nullable, number, oneOf, record, required, text } from './record_shape';

const name = required(text, '');

/**
 * The schedule type isn't compared with the members that belong to it: a 'cron' trigger with a
 * null cronExpression passes as it is, so readers have to check the member they need.
 */
export const trigger = record<ScheduledTrigger>({
  id: name,
  ...each(text, 'name', 'prompt', 'timeZoneId', 'lastErrorMessage'),
  enabled: flag,
  targetScope: oneOf('project', 'assistant'),
  scheduleType: oneOf('interval', 'daily', 'cron'),
  ...each(nullable(text), 'targetProjectId', 'dailyTime', 'cronExpression'),
  intervalMinutes: nullable(number),
  ...each(number, 'lastTriggerAtUnixMs', 'nextTriggerAtUnixMs', 'lastErrorAtUnixMs'),
});
/**
 * Limits and intervals are taken as sent, with no range and no fallback. An unknown sourceType is
 * left out, but the source itself stays.
 */
export const eventSource = record<TriggerEventSource>({
  id: name,
  ...each(text, 'name', 'url', 'promptTemplate', 'projectId', 'sessionId', 'lastStatus'),
  ...each(number, 'maxPayloadBytes', 'rateLimitPerMinute', 'pollIntervalMinutes', 'lastEventAtUnixMs'),
  ...each(flag, 'backfillOnConnect', 'enabled'),
  sourceType: oneOf('websocket', 'rss'),
  targetType: oneOf('project', 'assistant'),
});
export const triggerChannel = record<TriggerChannel>({ id: name, name: text, enabled: flag });
