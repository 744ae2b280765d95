import type { ReadableAtom } from 'nanostores';
import { daemonFailures, type FailureDetails, failureDetails } from '../../shared/api/failure';
import { recordOf, textOf } from '../../shared/api/json_record';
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
import type { ChatMessage } from '../messages/records/chat_message';
import { isRunning, latestCreatedAt } from '../messages/records/message_reading';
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
  withoutOldAttempts,
} from './messages/failed_turns';
import { beginTurn, makeRequestId, pendingSteerText, submissionOfMessage } from './messages/outgoing_message';
import { noteSteers, refreshQueue } from './steer_notices';
import { createStreamWatchdog } from './stream_watchdog';

export interface OutgoingMessage {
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
  /**
   * The session and the turn of a message are known with the daemon's answer, and the turn is followed like those of
   * others; until then nothing of the message stays. Else each request has a stream of its own, and a question that was
   * refused waits in the conversation for another try.
   */
  isRelayed?: boolean;
}

/** In Chinese, as the log has always had it. */
const STEER_CONFLICT = '[send] 引导消息命中无活跃回合冲突 (409)，自动标记非执行态并降级为新回合重试:';

/** A model may say nothing for so long that the user has left by then. */
const HEARING_MS = 1_000;

/** What the user says, on its way. */
interface Saying {
  submission: ComposerSubmission;
  draft?: SentDraft;
  /** The attempt that it repeats, and whose place it takes. */
  attemptId?: string;
  meantAs: 'message' | 'steer';
  /** It begins a turn because none ran, or goes into one because one did: it turns only once. */
  hasTurned?: boolean;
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
  /** By question: the drafts of which nothing has shown yet that the daemon has them. */
  const unheard = new Map<string, SentDraft>();
  /** What the latest question was made of. */
  let asked: Saying | null = null;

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

  let hearing: ReturnType<typeof setTimeout> | undefined;

  /** As long as the stream is silent, only the history tells that the daemon has the question. */
  function lookForQuestion(questionId: string): void {
    clearTimeout(hearing);
    hearing = setTimeout(() => {
      if (unheard.has(questionId)) void history.load();
    }, HEARING_MS);
  }

  function hear(questionId: string): void {
    unheard.get(questionId)?.forget();
    unheard.delete(questionId);
  }

  // Of a turn that is silent or was cut off at once, only the history tells that the daemon has the question.
  state.messages.listen((messages) => {
    if (unheard.size > 0) for (const { id, storedId, turnId } of messages) if (storedId || turnId) hear(id);
  });

  /** The session's turn has begun, or has ended, without the window knowing. */
  const isConflict = ({ code, status }: FailureDetails, reason: string) =>
    code === reason || (options.isRelayed && status === 409);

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

  /** Takes the message out of the conversation. */
  function withdraw(requestId: string): void {
    const ids = [userMessageIdOf(requestId), answerIdOf(requestId)];
    changeMessages(state, (messages) => messages.filter(({ id }) => !ids.includes(id)));
  }

  /** The message has got no answer. Answers whether the turn that was in its way has taken it. */
  async function reportFailure(requestId: string, failure: StreamFailure): Promise<boolean> {
    const described = describeFailedTurn(failure, options.getModelName());
    const code = described.failedErrorCode ?? undefined;
    const isBusy = isConflict({ ...failure, code }, daemonFailures.sessionBusy);
    const questionId = userMessageIdOf(requestId);
    if (options.joinsRunningTurn && isBusy && asked && !asked.hasTurned) {
      if (await sayInto({ ...asked, draft: undefined, hasTurned: true })) {
        hear(questionId);
        withdraw(requestId);
        return true;
      }
    } else options.report('start', described.failedReason ?? '');
    const draft = options.isRelayed ? unheard.get(questionId) : undefined;
    if (draft) {
      unheard.delete(questionId);
      withdraw(requestId);
      draft.takeBack();
    } else offerAgain(requestId, described);
    return false;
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

  /** For what can't even be tried. */
  function giveBack(draft: SentDraft | undefined): false {
    draft?.takeBack();
    return false;
  }

  /** Answers whether the message was taken. It takes the place of the attempt that it repeats. */
  async function send(
    submission: ComposerSubmission,
    draft?: SentDraft,
    attemptId?: string,
  ): Promise<boolean> {
    if (!hasContent(submission) || !isConnected.get()) return giveBack(draft);
    if (state.request.get()?.isInterrupted) await stop();
    if (stopping) await stopping;
    const spaceId = options.requireSpace();
    const knownId = options.isRelayed ? (state.sessionId.get() ?? '') : null;
    const sessionId = spaceId === null ? null : (knownId ?? (await options.ensureSession()));
    if (spaceId === null || sessionId === null) return giveBack(draft);
    const saying: Saying = { submission, draft, attemptId, meantAs: 'message' };
    return state.isTurnRunning.get() ? sayInto(saying) : startTurn(saying, sessionId, spaceId);
  }

  async function startTurn(saying: Saying, sessionId: string, spaceId: string): Promise<boolean> {
    const { submission, draft, attemptId = '' } = saying;
    const requestId = makeRequestId();
    // Whoever asks again sends the same words without a draft.
    const sent = draft ?? unheard.get(attemptId);
    unheard.delete(attemptId);
    if (sent) unheard.set(userMessageIdOf(requestId), sent);
    draft?.leave(sessionId);
    asked = saying;
    if (!options.isRelayed) state.request.set({ requestId, isInterrupted: false });
    changeMessages(state, (messages) =>
      withoutOldAttempts([
        ...withoutOffer(withoutAttempt(messages, attemptId)),
        ...beginTurn(requestId, submission.parts, Math.max(Date.now(), latestCreatedAt(messages) + 1)),
      ]),
    );
    // An attempt that was written once more went with its words.
    const questionIds = new Set(state.messages.get().map(({ id }) => id));
    for (const questionId of unheard.keys()) if (!questionIds.has(questionId)) hear(questionId);
    if (options.isWatched) watchdog.start(requestId);
    try {
      const taken = await client.start({ ...toMessage(submission, sessionId, spaceId), requestId });
      if (options.isRelayed) followTaken(requestId, taken);
      else lookForQuestion(userMessageIdOf(requestId));
      return true;
    } catch (error) {
      if (!options.isRelayed) {
        // The host has also pushed the failure, which may have been heard first.
        if (state.request.get()?.requestId !== requestId) return false;
        endRequest();
      }
      return reportFailure(requestId, streamFailure(error));
    }
  }

  /** The daemon has the message, and has begun its turn or put it into the queue. */
  function followTaken(requestId: string, answer: unknown): void {
    const record = recordOf(answer);
    const [sessionId, turnId] = [textOf(record, 'sessionId'), textOf(record, 'turnId')];
    const isQueued = classifySendOutcome(answer) === 'queued';
    hear(userMessageIdOf(requestId));
    if (isQueued) refreshQueue({ sessionId, projectId });
    // The conversation of another session shows it.
    if (isQueued || sessionId !== state.sessionId.get()) withdraw(requestId);
    else if (turnId) {
      changeMessages(state, (messages) => withTurnId(messages, answerIdOf(requestId), requestId, turnId));
    }
  }

  const steer = (submission: ComposerSubmission, draft?: SentDraft) =>
    sayInto({ submission, draft, meantAs: 'steer' });

  /** Says something into the running turn. Answers whether that was taken. */
  async function sayInto(saying: Saying): Promise<boolean> {
    const { submission, draft, attemptId, meantAs, hasTurned } = saying;
    const sessionId = state.sessionId.get() ?? (options.isRelayed ? '' : null);
    const spaceId = options.requireSpace();
    if (!hasContent(submission) || sessionId === null || !spaceId) return giveBack(draft);
    const content = pendingSteerText(submission, options.isRelayed);
    draft?.leave(sessionId);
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
        return giveBack(draft);
      }
      draft?.forget();
      changeMessages(state, (messages) => withoutAttempt(messages, attemptId));
      const outcome = classifySendOutcome(answer) ?? 'steer';
      if (outcome !== 'steer') drop(steerId);
      else if (steerId) {
        const named = { sessionId: state.sessionId.get(), steerId, clientPendingId };
        upsertPendingSteer({ ...named, content, source: 'user', createdAtUnixMs: pending?.createdAtUnixMs });
      }
      if (outcome === 'queued') {
        refreshQueue({ sessionId, projectId });
        if (options.tell) options.tell(`${meantAs}Queued`);
        else notify.info(formatMessage('chat.queueAutoDegraded'));
      } else if (outcome === 'steer' && meantAs === 'message') options.tell?.('steered');
      return true;
    } catch (error) {
      drop();
      if (!hasTurned && isConflict(failureDetails(error), daemonFailures.noActiveTurn)) {
        console.warn(STEER_CONFLICT, error);
        state.isTurnListed.set(false);
        return startTurn({ ...saying, hasTurned: true }, sessionId, spaceId);
      }
      options.report('steer', formatErrorMessage(error));
      return giveBack(draft);
    }
  }

  /** Has the message answered after the running turn and those that wait already. */
  async function queue(submission: ComposerSubmission, draft?: SentDraft): Promise<boolean> {
    if (!hasContent(submission) || !isConnected.get()) return giveBack(draft);
    const spaceId = options.requireSpace();
    const sessionId = spaceId && (await options.ensureSession());
    if (!sessionId) return giveBack(draft);
    draft?.leave(sessionId);
    try {
      await client.enqueue(toMessage(submission, sessionId, spaceId));
      draft?.forget();
      refreshQueue({ sessionId, projectId });
      return true;
    } catch (error) {
      options.report('queue', formatErrorMessage(error));
      return giveBack(draft);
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
    isTurnRunning: state.isTurnRunning,
    send,

    /** Sends a message once more; the new one takes its place, unless it has got an answer. */
    async retry(message: ChatMessage): Promise<void> {
      if (isConnected.get()) await send(submissionOfMessage(message), undefined, message.id);
    },

    steer,
    queue,
    stop,

    /** Takes what the host tells of the own turn. */
    followStream(envelope: ChatStreamEnvelope): void {
      const own = state.request.get();
      if (!own || envelope.requestId !== own.requestId) return;
      watchdog.noteEvent(own.requestId);
      const sessionId = envelope.sessionId || (state.sessionId.get() ?? '');
      if (envelope.type === 'event') hear(userMessageIdOf(own.requestId));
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
      options.onTurnEnd();
    },

    /** Nobody follows the session's turns any more, so what runs on shows as far as it has come. */
    settle: () => endRunningAnswers(state, (messages, id) => endAnswer(messages, id, 'cancel_or_error')),

    /** The daemon is gone, and with it whatever was running. */
    loseConnection(): void {
      interrupt(formatMessage('chat.streamWatchdogInterrupted'));
      conversation.breakOff();
      // The turn may have been another window's.
      if (!options.isRelayed) changeMessages(state, offerAnotherTry);
    },

    /** Forgets the conversation, as the session does. */
    forget(): void {
      watchdog.stop();
      for (const questionId of [...unheard.keys()]) hear(questionId);
      state.contextRevision.set(state.contextRevision.get() + 1);
      state.messages.set([]);
      history.forgetEarlier();
    },

    dispose(): void {
      clearTimeout(hearing);
      watchdog.stop();
    },
  };
}

export type ChatTurns = ReturnType<typeof createChatTurns>;
