import {
  type ChatStreamEnvelope,
  endsTurn,
  kindOfEvent,
  type StreamFailure,
} from '../../shared/api/sessions/types';
import { isRunning } from '../messages/records/message_reading';
import { endAnswer } from '../messages/stream/answer_end';
import { reasonOfFailure } from '../messages/stream/stream_terminal_state';
import { clearPendingSteers } from '../stores/pending_steer_store';
import { formatMessage } from '../texts/message_formatter';
import { answerIdOf, changeMessages, endRunningAnswers, userMessageIdOf } from './chat_state';
import { type ChatTurnsOptions, createChatTurns } from './chat_turns';
import type { Conversation } from './conversation';
import { breakOffAnswer, withTurnId } from './messages/answer_changes';
import { ASK_AGAIN, offerAnotherTry } from './messages/failed_turns';
import { createQuestions } from './questions';
import { noteSteers } from './steer_notices';
import { createStreamWatchdog } from './stream_watchdog';

export interface SessionTurnsOptions extends ChatTurnsOptions {
  /** A turn of this window has ended. */
  onTurnEnd(): void;
  /** Stops a turn whose stream has fallen silent. */
  isWatched: boolean;
}

/** A model may say nothing for so long that the user has left by then. */
const HEARING_MS = 1_000;

/** Why the turn has failed, where the envelope tells so; a stream may fail by itself or with its turn. */
function failureIn(envelope: ChatStreamEnvelope): StreamFailure | null {
  if (envelope.type === 'error') return envelope;
  if (envelope.type !== 'event' || !endsTurn(envelope.event)) return null;
  const { event } = envelope;
  return kindOfEvent(event) === 'turn_failed' ? { error: reasonOfFailure(event) } : null;
}

/**
 * The turns with the assistant or an agent. Each has a stream of its own, and a question that was refused waits in the
 * conversation for another try.
 */
export function createSessionTurns(conversation: Conversation, options: SessionTurnsOptions) {
  const { client, projectId } = options;
  const { state, stream, history } = conversation;
  const questions = createQuestions(state);
  let hearing: ReturnType<typeof setTimeout> | undefined;

  const watchdog = createStreamWatchdog({
    isWaiting: (requestId) =>
      questions
        .partsOfAnswer(requestId)
        .some(
          (part) =>
            part.type === 'tool-call' && (part.state === 'running' || part.state === 'pending_approval'),
        ),
    onSilence: () => interrupt(formatMessage('chat.turnFellSilent')),
  });

  function endRequest(): void {
    watchdog.stop();
    state.request.set(null);
  }

  /** The stream of the own turn is silent or cut off. The turn is over when the host confirms the stop. */
  function interrupt(text: string): void {
    const own = state.request.get();
    if (!own) return;
    watchdog.stop();
    const { requestId } = own;
    state.request.set({ ...own, isInterrupted: true });
    changeMessages(state, (messages) => breakOffAnswer(messages, answerIdOf(requestId), text));
    questions.offerAgain(requestId, { failedReason: text });
    client.stop({ sessionId: state.sessionId.get() ?? '', requestId }).catch(() => {});
  }

  const { reportFailure, ...turns } = createChatTurns(conversation, options, questions, {
    unnamedSessionId: null,
    namesFiles: false,
    outcomeOfTurn: 'steer',
    isConflict: ({ code }, reason) => code === reason,
    begin(requestId) {
      state.request.set({ requestId, isInterrupted: false });
      if (options.isWatched) watchdog.start(requestId);
    },
    /** As long as the stream is silent, only the history tells that the daemon has the question. */
    follow(requestId) {
      clearTimeout(hearing);
      hearing = setTimeout(() => {
        if (questions.isUnheard(userMessageIdOf(requestId))) void history.load();
      }, HEARING_MS);
    },
    fail(requestId) {
      // The host has also pushed the failure, which may have been heard first.
      if (state.request.get()?.requestId !== requestId) return false;
      endRequest();
      return true;
    },
    giveUp: questions.offerAgain,
    endSilence: endRequest,
  });

  function takeEnvelope(answerId: string, envelope: ChatStreamEnvelope): void {
    const { type, requestId } = envelope;
    const turnId = type === 'event' && !envelope.event.memberId ? envelope.event.turnId : undefined;
    const messages = state.messages.get();
    const next = stream.take(
      turnId ? withTurnId(messages, answerId, requestId, turnId) : messages,
      answerId,
      envelope,
    );
    if (turnId && stream.isBroken(turnId)) history.loadSoon();
    else if (next) state.messages.set(next);
  }

  return {
    ...turns,

    /** Takes what the host tells of the own turn. */
    followStream(envelope: ChatStreamEnvelope): void {
      const own = state.request.get();
      if (!own || envelope.requestId !== own.requestId) return;
      watchdog.noteEvent(own.requestId);
      const sessionId = envelope.sessionId || (state.sessionId.get() ?? '');
      if (envelope.type === 'event') questions.hear(userMessageIdOf(own.requestId));
      const answerId = answerIdOf(own.requestId);
      const isAnswering = state.messages
        .get()
        .some((message) => message.id === answerId && isRunning(message));
      const failure = failureIn(envelope);
      // The interrupted answer has said how it ended; more words would stand behind that.
      if (!own.isInterrupted || envelope.type !== 'event') takeEnvelope(answerId, envelope);
      if (envelope.type === 'event') noteSteers(envelope.event, { sessionId, projectId });
      if (failure && isAnswering) void reportFailure(own.requestId, failure);
      if (envelope.type === 'event' || envelope.type === 'todo_updated') return;

      clearPendingSteers(sessionId);
      endRequest();
      // Whoever was told of an interruption has no use for the failure that ended it, and keeps the answer so far.
      if (own.isInterrupted) return;
      if (envelope.type === 'cancelled') changeMessages(state, offerAnotherTry);
      options.onTurnEnd();
    },

    /** The daemon is gone, and with it whatever was running. */
    loseConnection(): void {
      interrupt(formatMessage('chat.streamWatchdogInterrupted'));
      conversation.breakOff();
      // The turn may have been another window's.
      changeMessages(state, offerAnotherTry);
    },

    /** Forgets the conversation, as the session does. */
    forget(): void {
      watchdog.stop();
      state.contextRevision.set(state.contextRevision.get() + 1);
      state.messages.set([]);
      questions.forgetMissing();
      history.forgetEarlier();
    },

    /** Nobody follows the session's turns any more: what runs on shows as far as it has come, and holds up no other. */
    dispose(): void {
      clearTimeout(hearing);
      const { requestId = '' } = state.request.get() ?? {};
      // The daemon may never get it.
      if (questions.isUnheard(userMessageIdOf(requestId))) questions.offerAgain(requestId, ASK_AGAIN);
      endRequest();
      for (const { turnId } of state.messages.get().filter(isRunning)) if (turnId) stream.leave(turnId);
      endRunningAnswers(state, (messages, id) => endAnswer(messages, id, 'cancel_or_error'));
    },
  };
}
