/*
 * Translates between stored event sources and the flat form that edits them. Opening fills each
 * field from the record or a default; on saving, the form becomes the input for a new source or
 * for an update. Both outputs share one helper for the settings, so a field added there reaches
 * both.
 */
import { completeAddress } from '../../shared/addresses';
import { isNonBlankText } from '../../shared/api/json_value';
import type { Project } from '../../shared/api/project_records';
import type {
  CreateEventSourceInput,
  TriggerEventSource,
  UpdateEventSourceInput,
} from '../../shared/api/trigger_records';

export const LEAST_PAYLOAD_BYTES = 1024;

/** The fields of the form; the session is chosen among those of the target. */
export interface EventSourceForm {
  sourceType: CreateEventSourceInput['sourceType'];
  name: string;
  url: string;
  target: CreateEventSourceInput['targetType'];
  projectId: string;
  sessionId: string;
  promptTemplate: string;
  pollIntervalMinutes: number;
  backfillOnConnect: boolean;
  maxPayloadBytes: number;
  rateLimitPerMinute: number;
}

/**
 * The project id uses ||, so an empty one also falls back on the first project, or on '' without
 * projects. The other fields use ??, which keeps a stored false, 0 or empty text.
 */
export function openEventSourceForm(
  source: TriggerEventSource | null,
  projects: readonly Project[],
): EventSourceForm {
  return {
    sourceType: source?.sourceType ?? 'websocket',
    name: source?.name ?? '',
    url: source?.url ?? '',
    target: source?.targetType ?? 'project',
    projectId: source?.projectId || projects[0]?.id || '',
    sessionId: source?.sessionId ?? '',
    promptTemplate: source?.promptTemplate ?? '',
    pollIntervalMinutes: source?.pollIntervalMinutes ?? 5,
    backfillOnConnect: source?.backfillOnConnect ?? false,
    maxPayloadBytes: source?.maxPayloadBytes ?? 65_536,
    rateLimitPerMinute: source?.rateLimitPerMinute ?? 30,
  };
}

/**
 * Checks the texts only; the numbers and the form of the address aren't looked at here.
 */
export const isEventSourceFormComplete = ({
  name,
  url,
  promptTemplate,
  sessionId,
}: EventSourceForm): boolean => [name, url, promptTemplate, sessionId].every(isNonBlankText);

/**
 * For a websocket source the spread adds nothing, so the poll interval and backfill are left out
 * although the form holds them.
 */
const settingsOf = (form: EventSourceForm) => ({
  url: completeAddress(form.url, form.sourceType === 'rss' ? undefined : ['ws', 'wss']),
  promptTemplate: form.promptTemplate.trim(),
  maxPayloadBytes: form.maxPayloadBytes,
  rateLimitPerMinute: form.rateLimitPerMinute,
  ...(form.sourceType === 'rss' && {
    pollIntervalMinutes: form.pollIntervalMinutes,
    backfillOnConnect: form.backfillOnConnect,
  }),
});

/**
 * An assistant source carries no project id, even if one is left in the form from before the
 * target was switched.
 */
export const toNewEventSource = (form: EventSourceForm): CreateEventSourceInput => ({
  name: form.name.trim(),
  sourceType: form.sourceType,
  targetType: form.target,
  sessionId: form.sessionId,
  ...settingsOf(form),
  ...(form.target === 'project' && form.projectId && { projectId: form.projectId }),
});

/** A source keeps its type and its target for life. */
export const toEventSourceUpdate = (form: EventSourceForm, id: string): UpdateEventSourceInput => ({
  id,
  name: form.name.trim(),
  ...settingsOf(form),
});
