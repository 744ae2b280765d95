/*
 * Translates requests about a session's waiting messages into calls of the queue service. Each
 * handler finds the session with `requestedSession`, reads the fields it needs and leaves the
 * change itself to `daemon.queues`. Malformed fields are refused before the queue is touched.
 */
import type { JsonRecord } from '../../shared/api/json_record';
import { QUEUE_CONSUMPTION_MODES } from '../../shared/api/sessions/queue_records';
import { chooseSessionModel, type SessionModelServices } from '../agents/agent_model';
import type { AttachmentStore } from '../attachments/attachment_store';
import { readMessage } from '../chat/chat_message';
import { Refusal } from '../common/refusal';
import { oneOf, optionalText, requiredText, textList } from '../common/request_fields';
import { readTarget } from '../models/choose_model';
import { requestedSession } from '../sessions/session_methods';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import type { MethodTable } from '../wire/method_table';
import type { QueueService } from './queue_service';

interface Parts extends SessionModelServices {
  sessions: SessionStore;
  attachments: AttachmentStore;
  queues: QueueService;
  awaitArrival(session: SessionRecord, text?: unknown): Promise<unknown> | undefined;
}

/**
 * Text of nothing but spaces is refused; other text is returned untrimmed.
 */
function requiredContent(request: JsonRecord): string {
  const { content } = request;
  if (typeof content === 'string' && content.trim() !== '') return content;
  throw new Refusal('invalid_argument', 'content is required.');
}

export const queueMethods: MethodTable<Parts> = {
  /** Also of what is just coming in: clients look here for a message of which they have heard nothing. */
  async GetQueueState(daemon, request) {
    // The session is looked up anew after the wait, which may have taken a while.
    await daemon.awaitArrival(requestedSession(daemon, request));
    return daemon.queues.state(requestedSession(daemon, request));
  },

  async EnqueueQueueItem(daemon, request) {
    const session = requestedSession(daemon, request);
    await daemon.awaitArrival(session, request.content);
    // `readMessage` expects the parts under `content`, where the request has the plain text, so
    // that goes in separately.
    const parts = { ...request, content: request.contentParts };
    const message = readMessage(parts, request.content, session.sessionId, daemon.attachments);
    // Called only for its refusal: the result is dropped, and the model is chosen again when the
    // turn starts.
    chooseSessionModel(daemon, session, request);
    return daemon.queues.enqueue(session, {
      ...message,
      degradedFromSteer: request.degradedFromSteer === true,
      sourceSteerId: optionalText(request, 'sourceSteerId'),
      target: readTarget(request),
    });
  },

  CancelQueueItem: (daemon, request) =>
    daemon.queues.cancel(requestedSession(daemon, request), requiredText(request, 'queueItemId')),

  EditQueueItem: (daemon, request) =>
    daemon.queues.edit(
      requestedSession(daemon, request),
      requiredText(request, 'queueItemId'),
      requiredContent(request),
    ),

  ReserveNextQueueItem(daemon, request) {
    // Read before anything is reserved, so that a request without it leaves no message marked as
    // 'delivering'. It is merely handed back.
    const reservingRequestId = requiredText(request, 'reservingRequestId');
    const items = daemon.queues.reserve(requestedSession(daemon, request));
    // In merge mode `items` holds all pending messages and `item` the first; with nothing pending
    // they are [] and null.
    return { reservingRequestId, items, item: items[0] ?? null };
  },

  // The messages become 'pending' again with the reason as their `holdReason`; ids that aren't in
  // the queue are ignored.
  ReleaseQueueItems: (daemon, request) =>
    daemon.queues.release(
      requestedSession(daemon, request),
      textList(request, 'queueItemIds'),
      requiredText(request, 'reason'),
    ),

  SetQueueConsumptionMode: (daemon, request) =>
    daemon.queues.setMode(requestedSession(daemon, request), oneOf(request, 'mode', QUEUE_CONSUMPTION_MODES)),

  // Ids may be left out: with A, B, C waiting, ['C'] gives C, A, B.
  ReorderQueueItems: (daemon, request) =>
    daemon.queues.reorder(requestedSession(daemon, request), textList(request, 'orderedIds')),

  // If the request names no model, the messages keep their own targets.
  ResumeQueue: (daemon, request) =>
    daemon.queues.resume(requestedSession(daemon, request), readTarget(request)),
};
