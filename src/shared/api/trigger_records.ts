/** A trigger that sets off at certain times. */
export interface CreateTriggerInput {
  name: string;
  enabled: boolean;
  targetScope: 'project' | 'assistant';
  targetProjectId: string | null;
  prompt: string;
  scheduleType: 'interval' | 'daily' | 'cron';
  intervalMinutes: number | null;
  /** `HH:mm` */
  dailyTime: string | null;
  cronExpression: string | null;
  timeZoneId: string;
}

export interface UpdateTriggerInput extends CreateTriggerInput {
  id: string;
}

export interface ScheduledTrigger extends Partial<CreateTriggerInput> {
  id: string;
  /** 0 or missing when it never ran. */
  lastTriggerAtUnixMs?: number;
  nextTriggerAtUnixMs?: number;
  /** Why it could not start the last time; nothing once it has started again. */
  lastErrorMessage?: string;
  lastErrorAtUnixMs?: number;
}

interface EventSourceSettings {
  name: string;
  url: string;
  promptTemplate: string;
  maxPayloadBytes: number;
  rateLimitPerMinute: number;
  /** Feeds only. */
  pollIntervalMinutes?: number;
  /** Feeds only: whether the entries already there count as events. */
  backfillOnConnect?: boolean;
}

export interface CreateEventSourceInput extends EventSourceSettings {
  sourceType: 'websocket' | 'rss';
  targetType: 'project' | 'assistant';
  projectId?: string;
  sessionId: string;
}

export interface UpdateEventSourceInput extends EventSourceSettings {
  id: string;
}

/** An endpoint outside whose events become prompts for a session. */
export interface TriggerEventSource extends Partial<CreateEventSourceInput> {
  id: string;
  enabled?: boolean;
  lastStatus?: string;
  lastEventAtUnixMs?: number;
}

export interface ToggleInput {
  id: string;
  enabled: boolean;
}

export interface TriggerChannel {
  id: string;
  name?: string;
  enabled?: boolean;
  [member: string]: unknown;
}
