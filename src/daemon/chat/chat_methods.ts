/*
 * Answers the chat requests: begins a turn, stops it, sends a message into it and tells what is
 * running. Both ways of sending find the session, wait on awaitArrival and only then read the
 * message. After that wait nothing is awaited until the message is started, steered or queued, so
 * no other request can change the session's turn in between. Which turn runs is known to the chat
 * service alone; the handlers keep no state.
 */
import { chooseSessionModel, type SessionModelServices } from '../agents/agent_model';
import type { AttachmentStore } from '../attachments/attachment_store';
import { optionalText, requiredText, textList } from '../common/request_fields';
import { type ModelTarget, readTarget } from '../models/choose_model';
import { requestedSession } from '../sessions/session_methods';
import type { SessionRecord } from '../sessions/session_records';
import type { SessionStore } from '../sessions/session_store';
import { newId } from '../state/new_id';
import type { MethodTable, StreamTable } from '../wire/method_table';
import { type ChatMessage, readMessage } from './chat_message';
import type { ChatService } from './chat_service';
import { captureTurnContext } from './turn_context';

/** The messages that wait for the end of the turn. */
interface WaitingMessages {
  goesOn(session: SessionRecord): boolean;
  enqueue(
    session: SessionRecord,
    item: ChatMessage & { degradedFromSteer: boolean; sourceSteerId: string; target: ModelTarget },
  ): { queueItemId: string };
  consume(session: SessionRecord, queueItemIds: readonly string[]): void;
}

interface Parts extends SessionModelServices {
  sessions: SessionStore;
  attachments: AttachmentStore;
  chats: ChatService;
  queues: WaitingMessages;
  awaitArrival(session: SessionRecord, text: unknown): Promise<unknown> | undefined;
}

export const chatStreams: StreamTable<Parts> = {
  async StreamChat(daemon, request, open) {
    const session = requestedSession(daemon, request);
    await daemon.awaitArrival(session, request.userPrompt);
    const { sessionId } = session;
    const message = readMessage(request, request.userPrompt, sessionId, daemon.attachments);
    const chosen = chooseSessionModel(daemon, session, request);
    const requestId = requiredText(request, 'requestId');
    // The turn is not awaited and goes on after this returns. open is handed over uncalled, so
    // that a refusal, as for a busy session, throws before any stream is opened.
    daemon.chats.start({ requestId, session, message, chosen, inputMode: 'start' }, open);
    // A turn that is refused leaves them waiting.
    daemon.queues.consume(session, textList(request, 'queueItemIds'));
  },
};

export const chatMethods: MethodTable<Parts> = {
  async StopChat(daemon, request) {
    const session = requestedSession(daemon, request);
    // Without a request id it stops whichever turn runs; with one, that has to match the turn's
    // requestId or its id. The reply waits until the stopped turn has ended.
    const isStopped = await daemon.chats.stop(session, optionalText(request, 'requestId'));
    return { outcome: isStopped ? 'stopped' : 'not_found', stopped: isStopped, success: isStopped };
  },

  /** Into a running turn; without one the message waits behind the queue or starts a turn of its own. */
  async SteerChat(daemon, request) {
    const session = requestedSession(daemon, request);
    await daemon.awaitArrival(session, request.steerContent);
    const message = readMessage(request, request.steerContent, session.sessionId, daemon.attachments);
    const steer = daemon.chats.steer(session, message, optionalText(request, 'source') ?? 'user');
    if (steer) {
      return { success: true, outcome: 'steered', steerId: steer.steerId, sessionId: session.sessionId };
    }
    // No turn was running, so there is no steer to take an id from. A queued message carries this
    // one as sourceSteerId; with a new turn it goes only into the reply.
    const steerId = newId('steer');
    if (daemon.queues.goesOn(session)) {
      const item = {
        ...message,
        degradedFromSteer: true,
        sourceSteerId: steerId,
        target: readTarget(request),
      };
      const { queueItemId } = daemon.queues.enqueue(session, item);
      return {
        success: true,
        outcome: 'degraded_queued',
        steerId,
        queueItemId,
        sessionId: session.sessionId,
      };
    }
    // Only this path chooses a model: a steered message takes the running turn's target, a queued
    // one keeps the target read from the request.
    const chosen = chooseSessionModel(daemon, session, request);
    const requestId = newId('req');
    const turn = daemon.chats.start({ requestId, session, message, chosen, inputMode: 'start' }, null);
    return {
      success: true,
      outcome: 'degraded_new_turn',
      steerId,
      turnId: turn.id,
      sessionId: session.sessionId,
    };
  },

  GetCurrentTurnContext: (daemon, request) => captureTurnContext(daemon, request) ?? { snapshot: null },

  GetTeamActivity(daemon, request) {
    const session = requestedSession(daemon, request);
    // This can be a turn that has already ended, so its id is given only while it runs; afterwards
    // turnId is null.
    const latest = daemon.chats.latestTurn(session);
    return {
      sessionId: session.sessionId,
      projectId: session.projectId,
      running: latest?.isRunning ?? false,
      turnId: latest?.isRunning ? latest.turn.id : null,
      members: [],
    };
  },
};
