import type { ReadableAtom } from 'nanostores';
import { daemonFailures } from '../../shared/api/failure';
import {
  type ChatContentPart,
  type ChatStreamEnvelope,
  endsTurn,
  kindOfEvent,
  RELAYED_REQUEST_PREFIX,
  type SteerChatAnswer,
  type StreamFailure,
  streamFailure,
} from '../../shared/api/sessions/types';
import type { ComposerSubmission } from '../composer/draft/draft_parts';
import { formatErrorMessage, notify } from '../design/notify';
import { isRunning } from '../messages/records/message_reading';
import { classifySendOutcome } from '../messages/records/send_outcome';
import { endAnswer } from '../messages/stream/answer_end';
import { isOfAnswer } from '../messages/stream/scene';
import { reasonOfFailure } from '../messages/stream/stream_terminal_state';
import { clearPendingSteers, consumePendingSteer, upsertPendingSteer } from '../stores/pending_steer_store';
import { inLocale } from '../texts/bilingual_text';
import { formatMessage } from '../texts/message_formatter';
import type { SentDraft } from './chat_draft';
import { answerIdOf, changeMessages, endRunningAnswers, userMessageIdOf } from './chat_state';
import type { Conversation } from './conversation';
import { breakOffAnswer, withTurnId } from './messages/answer_changes';
import {
  ASK_AGAIN,
  describeFailedTurn,
  offerAnotherTry,
  withoutAttempt,
  withoutOffer,
} from './messages/failed_turns';
import { beginTurn, makeRequestId, pendingSteerText } from './messages/outgoing_message';
import { noteSteers, refreshQueue } from './steer_notices';
import { createStreamWatchdog } from './stream_watchdog';

interface OutgoingMessage {
  sessionId: string;
  spaceId: string;
  text: string;
  content: ChatContentPart[];
  attachmentIds: string[];
}

/** How a kind of session talks to the host. */
export interface ChatClient {
  start(message: OutgoingMessage & { requestId: string }): Promise<unknown>;
  steer(message: OutgoingMessage): Promise<SteerChatAnswer>;
  enqueue(message: OutgoingMessage): Promise<unknown>;
  stop(target: { sessionId: string; requestId: string }): Promise<unknown>;
}

export type ChatFailure = 'start' | 'steer' | 'queue' | 'stop' | 'decide';
/** What became of something that the user did to a running turn. */
export type ChatNews = 'messageQueued' | 'steerQueued' | 'steered' | 'stopped';

export interface ChatTurnsOptions {
  client: ChatClient;
  projectId: string;
  isConnected: ReadableAtom<boolean>;
  /** Null, once the user has been told, when there is no space to work in. */
  requireSpace(): string | null;
  /** The session for a message; null, once the user has been told, when none can be had. */
  ensureSession(): Promise<string | null>;
  /** Names the model in what the user reads of a failure. */
  getModelName(): string | null;
  report(failure: ChatFailure, message: string): void;
  /** For a screen that has a place for it; elsewhere a notice tells what can't be seen. */
  tell?(news: ChatNews): void;
  /** A turn of this window has ended. */
  onTurnEnd(): void;
  /** Stops a turn whose stream has fallen silent. */
  isWatched: boolean;
  /** Where the session runs a turn that the window didn't know of, a message goes there; else the user has to wait. */
  joinsRunningTurn: boolean;
}

const hasContent = ({ text, parts }: ComposerSubmission) =>
  text.trim() !== '' || parts.some(({ type }) => type !== 'text');

/** Why the turn has failed, where the envelope tells so; a stream may fail by itself or with its turn. */
function failureIn(envelope: ChatStreamEnvelope): StreamFailure | null {
  if (envelope.type === 'error') return envelope;
  if (envelope.type !== 'event' || !endsTurn(envelope.event)) return null;
  const { event } = envelope;
  return kindOfEvent(event) === 'turn_failed' ? { error: reasonOfFailure(event) } : null;
}

/** Starts, steers, queues and stops a session's turns, and follows the stream of those that it has started. */
export function createChatTurns(conversation: Conversation, options: ChatTurnsOptions) {
  const { client, projectId, isConnected } = options;
  const { state, stream, history } = conversation;
  let stopping: Promise<void> | null = null;
  /** The draft behind the latest question, as long as nothing has shown that the daemon has it. */
  let unheard: { draft: SentDraft; sessionId: string; questionId: string } | null = null;
  /** Says what the own request asks into the session's running turn. */
  let sayInstead: (() => Promise<boolean>) | null = null;

  const watchdog = createStreamWatchdog({
    isWaiting: isUsingTool,
    onSilence: () => interrupt(formatMessage('chat.turnFellSilent')),
  });

  const partsOfAnswer = (requestId: string) =>
    state.messages
      .get()
      .filter((message) => isOfAnswer(message, answerIdOf(requestId)))
      .flatMap(({ parts }) => parts);

  function isUsingTool(requestId: string): boolean {
    return partsOfAnswer(requestId).some(
      (part) => part.type === 'tool-call' && (part.state === 'running' || part.state === 'pending_approval'),
    );
  }

  /** Such an answer stays whatever becomes of its turn. */
  const hasOutput = (requestId: string) => partsOfAnswer(requestId).some(({ type }) => type !== 'error');

  function forgetDraft(): void {
    unheard?.draft.forget(unheard.sessionId);
    unheard = null;
  }

  // Of a turn that was cut off at once, only the history tells that the daemon has the question.
  state.messages.listen((messages) => {
    if (unheard && messages.some(({ id, storedId }) => storedId && id === unheard?.questionId)) forgetDraft();
  });

  function endRequest(): void {
    watchdog.stop();
    state.request.set(null);
  }

  /** The user's message can be sent again. It also says why, unless there is an answer that does. */
  function offerAgain(requestId: string, failure: ReturnType<typeof describeFailedTurn>): void {
    const hasAnswer = hasOutput(requestId);
    changeMessages(state, (messages) =>
      messages
        .filter(({ id }) => hasAnswer || id !== answerIdOf(requestId))
        .map((message) =>
          message.id === userMessageIdOf(requestId)
            ? { ...message, ...(hasAnswer ? ASK_AGAIN : failure) }
            : message,
        ),
    );
  }

  function reportFailure(requestId: string, failure: StreamFailure): void {
    const described = describeFailedTurn(failure, options.getModelName());
    if (options.joinsRunningTurn && described.failedErrorCode === daemonFailures.sessionBusy) {
      void joinRunningTurn(requestId, described);
      return;
    }
    options.report('start', described.failedReason ?? '');
    offerAgain(requestId, described);
  }

  async function joinRunningTurn(
    requestId: string,
    failure: ReturnType<typeof describeFailedTurn>,
  ): Promise<void> {
    if (!(await sayInstead?.())) {
      offerAgain(requestId, failure);
      return;
    }
    const ids = [userMessageIdOf(requestId), answerIdOf(requestId)];
    changeMessages(state, (messages) => messages.filter(({ id }) => !ids.includes(id)));
  }

  /** The stream of the own turn is silent or cut off. The turn is over when the host confirms the stop. */
  function interrupt(text: string): void {
    const own = state.request.get();
    if (!own) return;
    watchdog.stop();
    const { requestId } = own;
    state.request.set({ ...own, isInterrupted: true });
    changeMessages(state, (messages) => breakOffAnswer(messages, answerIdOf(requestId), text));
    offerAgain(requestId, { failedReason: text });
    client.stop({ sessionId: state.sessionId.get() ?? '', requestId }).catch(() => {});
  }

  const toMessage = (
    submission: ComposerSubmission,
    sessionId: string,
    spaceId: string,
  ): OutgoingMessage => ({
    sessionId,
    spaceId,
    text: submission.text.trim(),
    content: submission.parts,
    attachmentIds: submission.attachmentIds,
  });

  /** Answers whether the message was taken. It takes the place of the attempt that it repeats. */
  async function send(
    submission: ComposerSubmission,
    draft?: SentDraft,
    attemptId?: string,
  ): Promise<boolean> {
    if (!hasContent(submission) || !isConnected.get()) return false;
    if (state.request.get()?.isInterrupted) await stop();
    await stopping;
    const spaceId = options.requireSpace();
    const sessionId = spaceId && (await options.ensureSession());
    if (!sessionId) return false;
    const forgetAttempt = () => changeMessages(state, (messages) => withoutAttempt(messages, attemptId));
    if (state.isTurnRunning.get()) {
      const isTaken = await sayInto(submission, draft, 'message');
      if (isTaken) forgetAttempt();
      return isTaken;
    }

    const requestId = makeRequestId();
    sayInstead = () => sayInto(submission, draft, 'message');
    // Whoever asks again sends the same words without a draft.
    const sent = draft ? { draft, sessionId } : unheard;
    unheard = sent && { ...sent, questionId: userMessageIdOf(requestId) };
    state.request.set({ requestId, isInterrupted: false });
    forgetAttempt();
    changeMessages(state, (messages) => [
      ...withoutOffer(messages),
      ...beginTurn(requestId, submission.parts),
    ]);
    if (options.isWatched) watchdog.start(requestId);
    try {
      await client.start({ ...toMessage(submission, sessionId, spaceId), requestId });
      draft?.clear(sessionId);
      return true;
    } catch (error) {
      // The host has also pushed the failure, which may have been heard first.
      if (state.request.get()?.requestId !== requestId) return false;
      endRequest();
      reportFailure(requestId, streamFailure(error));
      return false;
    }
  }

  const steer = (submission: ComposerSubmission, draft?: SentDraft) => sayInto(submission, draft, 'steer');

  /** Says something into the running turn. Answers whether that was taken. */
  async function sayInto(
    submission: ComposerSubmission,
    draft: SentDraft | undefined,
    meantAs: 'message' | 'steer',
  ): Promise<boolean> {
    const sessionId = state.sessionId.get();
    const spaceId = options.requireSpace();
    if (!hasContent(submission) || !sessionId || !spaceId) return false;
    const content = pendingSteerText(submission);
    const pending = upsertPendingSteer({ sessionId, content, source: 'user' });
    const clientPendingId = pending?.clientPendingId;
    const drop = (steerId?: string) => consumePendingSteer({ sessionId, clientPendingId, steerId });
    try {
      const answer = await client.steer(toMessage(submission, sessionId, spaceId));
      const steerId =
        answer.steerId ?? (typeof answer.outcome === 'object' ? answer.outcome.steerId : undefined);
      if (!answer.success) {
        drop(steerId);
        options.report(
          'steer',
          inLocale({ zh: '引导消息未被接受', en: 'The running turn did not take the message.' }),
        );
        return false;
      }
      draft?.clear(sessionId);
      const outcome = classifySendOutcome(answer) ?? 'steer';
      if (outcome !== 'steer') drop(steerId);
      else if (steerId) {
        const { createdAtUnixMs } = pending ?? {};
        upsertPendingSteer({ sessionId, content, source: 'user', steerId, clientPendingId, createdAtUnixMs });
      }
      if (outcome === 'queued') {
        refreshQueue({ sessionId, projectId });
        if (options.tell) options.tell(`${meantAs}Queued`);
        else notify.info(formatMessage('chat.queueAutoDegraded'));
      } else if (outcome === 'steer' && meantAs === 'message') options.tell?.('steered');
      return true;
    } catch (error) {
      drop();
      options.report('steer', formatErrorMessage(error));
      return false;
    }
  }

  /** Has the message answered after the running turn and those that wait already. */
  async function queue(submission: ComposerSubmission, draft?: SentDraft): Promise<boolean> {
    if (!hasContent(submission) || !isConnected.get()) return false;
    const spaceId = options.requireSpace();
    const sessionId = spaceId && (await options.ensureSession());
    if (!sessionId) return false;
    try {
      await client.enqueue(toMessage(submission, sessionId, spaceId));
      draft?.clear(sessionId);
      refreshQueue({ sessionId, projectId });
      return true;
    } catch (error) {
      options.report('queue', formatErrorMessage(error));
      return false;
    }
  }

  /** Stops the session's turn, whoever has started it. */
  function stop(): Promise<void> {
    stopping ??= stopTurn().finally(() => {
      stopping = null;
    });
    return stopping;
  }

  async function stopTurn(): Promise<void> {
    const sessionId = state.sessionId.get();
    if (!sessionId || !state.isTurnRunning.get()) return;
    const own = state.request.get();
    endRequest();
    const requestId = own?.requestId ?? RELAYED_REQUEST_PREFIX + sessionId;
    const stopped = conversation.stopTurn(() => client.stop({ sessionId, requestId }));
    changeMessages(state, offerAnotherTry);
    await stopped.then(
      () => options.tell?.('stopped'),
      (error) => options.report('stop', formatErrorMessage(error)),
    );
    if (!own) await history.load();
    else if (!own.isInterrupted) options.onTurnEnd();
  }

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
    send,
    steer,
    queue,
    stop,

    /** Takes what the host tells of the own turn. */
    followStream(envelope: ChatStreamEnvelope): void {
      const own = state.request.get();
      if (!own || envelope.requestId !== own.requestId) return;
      watchdog.noteEvent(own.requestId);
      const sessionId = envelope.sessionId || (state.sessionId.get() ?? '');
      if (envelope.type === 'event') forgetDraft();
      const answerId = answerIdOf(own.requestId);
      const isAnswering = state.messages
        .get()
        .some((message) => message.id === answerId && isRunning(message));
      const failure = failureIn(envelope);
      // The interrupted answer has said how it ended; more words would stand behind that.
      if (!own.isInterrupted || envelope.type !== 'event') takeEnvelope(answerId, envelope);
      if (envelope.type === 'event') noteSteers(envelope.event, { sessionId, projectId });
      if (failure && isAnswering) reportFailure(own.requestId, failure);
      if (failure) unheard?.draft.keepForLater(unheard.sessionId);
      if (envelope.type === 'event' || envelope.type === 'todo_updated') return;

      clearPendingSteers(sessionId);
      endRequest();
      // Whoever was told of an interruption has no use for the failure that ended it, and keeps the answer so far.
      if (own.isInterrupted) return;
      options.onTurnEnd();
    },

    /** Nobody follows the session's turns any more, so what runs on shows as far as it has come. */
    settle: () => endRunningAnswers(state, (messages, id) => endAnswer(messages, id, 'cancel_or_error')),

    /** The daemon is gone, and with it whatever was running. */
    loseConnection(): void {
      interrupt(formatMessage('chat.streamWatchdogInterrupted'));
      conversation.breakOff();
    },

    /** Forgets the conversation, as the session does. */
    forget(): void {
      watchdog.stop();
      state.contextRevision.set(state.contextRevision.get() + 1);
      state.messages.set([]);
    },

    dispose: watchdog.stop,
  };
}
