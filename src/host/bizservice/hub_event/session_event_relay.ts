/*
 * Passes hub events about a session's turns on to the window as stream events, through a batcher.
 * One route takes ordinary events and drops those that a foreground stream of the session covers;
 * the other takes only approval requests and sends them to the session's open streams. Both look
 * for the session in the same way and build the event with the same normalizer.
 */
import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { finiteOrNull, textOrNull } from '../../../shared/api/json_value';
import {
  type AgUiStreamEvent,
  isAgUiEventType,
  isTaskEvent,
  normalizeAgUiStreamEvent,
  RELAYED_REQUEST_PREFIX,
} from '../../../shared/api/sessions/types';
import { hasActiveForegroundStream } from '../../domainservice/stream/active_stream_registry';
import { assistantLane, chatLane } from '../chat_stream/stream_lane';
import type { WindowBinding } from '../window/window_binding';
import { firstRecord, firstText, type HubEvent } from './hub_event';
import type { HubIpcBatcher } from './hub_ipc_batcher';

const APPROVAL_EVENT_TYPE = 'turn_suspended_for_approval';

/** They may also come before the session has a turn. */
const SIDEBAND_STEER_KINDS: ReadonlySet<unknown> = new Set(['steer_pending', 'steer_pending_cleared']);

/** The session and turn that an event belongs to, wherever it names them. */
export function findSession(fields: JsonRecord, payload: JsonRecord) {
  // The content's fields win over the payload's, and in each a session or turn id wins over a
  // thread or run id. A threadId 'a' in the fields thus beats a sessionId 'b' in the payload.
  return {
    sessionId: firstText(fields.sessionId, fields.threadId, payload.sessionId, payload.threadId),
    turnId: firstText(fields.turnId, fields.runId, payload.turnId, payload.runId) ?? '',
  };
}

function normalizeSessionEvent(
  fields: JsonRecord,
  payload: JsonRecord,
  identity: { sessionId: string; turnId: string; eventType: string },
): AgUiStreamEvent {
  // Later members win: the payload over the fields, and the ids and type already worked out over
  // both. Without a finite time from the sender, the moment of relaying is taken.
  return normalizeAgUiStreamEvent({
    ...fields,
    ...payload,
    ...identity,
    payloadJson: textOrNull(payload.payloadJson) ?? undefined,
    timestampUnixMs:
      finiteOrNull(payload.timestampUnixMs) ?? finiteOrNull(fields.timestampUnixMs) ?? Date.now(),
  });
}

/** Shows the window the turns that run without it: those of project groups, schedules and other windows. */
export function relayTeamSessionChatEvent(
  binding: WindowBinding,
  { name, payload, content }: HubEvent,
  batcher: HubIpcBatcher,
): void {
  const eventType = firstText(payload.type, payload.eventType) ?? name;
  if (eventType === APPROVAL_EVENT_TYPE) return;
  const isSteerNotice = SIDEBAND_STEER_KINDS.has(eventType);
  const isRepeatedChunk =
    name.startsWith('chat_stream_') &&
    !isAgUiEventType(eventType) &&
    !isSteerNotice &&
    eventType !== 'turn_steered';
  if (isRepeatedChunk || typeof content !== 'object' || content === null) return;

  const fields = recordOf(content);
  const { sessionId, turnId } = findSession(fields, payload);
  if (!sessionId || (!turnId && !isSteerNotice)) return;
  // While either lane streams this session in the foreground, only steer notices and task events
  // still go through.
  const isInForeground = [chatLane, assistantLane].some((lane) =>
    hasActiveForegroundStream(lane.streamsOf(binding), sessionId),
  );
  // Of a background task the session's own stream tells nothing.
  if (isInForeground && !isSteerNotice && !isTaskEvent({ eventType })) return;
  const event = normalizeSessionEvent(fields, payload, { sessionId, turnId, eventType });
  // The check gets the event in its normalized form, the same object that is queued below.
  if (batcher.order.isRepeated(event)) return;
  batcher.enqueue(pushesBridge.onChatStreamEvent, {
    requestId: `${RELAYED_REQUEST_PREFIX}${sessionId}`,
    sessionId,
    type: 'event',
    event,
  });
}

/** A turn that waits for the user's approval reaches every stream of its session, and the window in any case. */
export function relaySidebandApprovalEvent(
  binding: WindowBinding,
  { name, payload, content }: HubEvent,
  batcher: HubIpcBatcher,
): void {
  if (content === undefined) return;
  // When the content is the payload itself, the fields may sit one level deeper, in
  // payload.payload; without a record there the payload serves.
  const fields = content === payload ? (firstRecord(payload.payload) ?? payload) : recordOf(content);
  const eventType =
    firstText(fields.eventType, fields.event, payload.eventType, payload.event, payload.type) ?? name;
  if (eventType !== APPROVAL_EVENT_TYPE) return;
  const { sessionId, turnId } = findSession(fields, payload);
  if (!sessionId) return;
  const event = normalizeSessionEvent(fields, payload, { sessionId, turnId, eventType });

  // A session can have streams in both lanes; each gets the same event on its lane's channel,
  // under its own request id.
  const receivers = [assistantLane, chatLane].flatMap(({ events, streamsOf }) =>
    [...streamsOf(binding).values()]
      .filter((stream) => stream.sessionId === sessionId)
      .map(({ requestId }) => ({ events, requestId })),
  );
  // Without an open stream the event goes out once on the chat channel, under the same form of
  // request id that the other relay uses.
  if (receivers.length === 0) {
    const requestId = `${RELAYED_REQUEST_PREFIX}${sessionId}`;
    receivers.push({ events: pushesBridge.onChatStreamEvent, requestId });
  }
  for (const { events, requestId } of receivers) {
    batcher.enqueue(events, { requestId, sessionId, type: 'event', event });
  }
}
