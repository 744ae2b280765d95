/*
 * Shapes hub events into records for other code: a task's content as it came, or a chat envelope
 * of type 'event' for a browser picture or a team session. Each function answers undefined for
 * input it can't use.
 */
import { isRecord, type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { textOrNull } from '../../../shared/api/json_value';
import type { ChatStreamEnvelope } from '../../../shared/api/sessions/types';
import { firstText, type HubEvent } from './hub_event';

const TEAM_SESSION_EVENT_NAMES: ReadonlySet<string> = new Set([
  'team.session',
  'team_session',
  'TeamSession',
]);

/** The background task that the event reports, with all its members. */
export function taskUpdatedSummary({ payload, content }: HubEvent): JsonRecord | undefined {
  // A payload without an eventType counts as an update; one that names another type is refused
  // even if the content fits.
  if ((payload.eventType ?? 'task.updated') !== 'task.updated' || !isRecord(content)) return undefined;
  return typeof content.taskId === 'string' && typeof content.spaceId === 'string' ? content : undefined;
}

/** A picture of an agent's browser page, shown in the chat of its session. */
export function browserFrameChatEvent({ payload, content }: HubEvent): ChatStreamEnvelope | undefined {
  const sessionId = firstText(recordOf(content).sessionId);
  if (!sessionId) return undefined;
  // The payload is spread first below, so the fixed event names and the content's session id win
  // over members of the same name.
  const members: object = payload;
  return {
    requestId: `browser:${sessionId}`,
    sessionId,
    type: 'event',
    event: { ...members, eventType: 'browser.frame', event: 'browser.frame', sessionId },
  };
}

export function teamSessionChatEvent(eventName: string, payload: unknown): ChatStreamEnvelope | undefined {
  if (!TEAM_SESSION_EVENT_NAMES.has(eventName)) return undefined;
  // Stream and team ids serve only to make up a request id: with nothing but a teamId of 'x' it
  // becomes 'team.session:x'.
  const { requestId, sessionId, streamId, teamId } = recordOf(payload);
  const members: object = recordOf(payload);
  return {
    requestId: textOrNull(requestId) ?? `team.session:${firstText(sessionId, streamId, teamId) ?? ''}`,
    sessionId: textOrNull(sessionId) ?? '',
    type: 'event',
    event: { ...members, eventType: 'team.session', event: 'team.session' },
  };
}
