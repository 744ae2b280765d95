import type { ReadableAtom } from 'nanostores';
import { daemonFailures, type FailureDetails, failureDetails } from '../../shared/api/failure';
import {
  RELAYED_REQUEST_PREFIX,
  type SteerChatAnswer,
  type StreamFailure,
  streamFailure,
} from '../../shared/api/sessions/types';
import type { ComposerSubmission } from '../composer/draft/draft_parts';
import { formatErrorMessage, notify } from '../design/notify';
import type { ChatMessage } from '../messages/records/chat_message';
import type { ServingModel } from '../messages/records/message_parts';
import { isRunning, latestCreatedAt } from '../messages/records/message_reading';
import { classifySendOutcome, type SendOutcome } from '../messages/records/send_outcome';
import { consumePendingSteer, upsertPendingSteer } from '../stores/pending_steer_store';
import { inLocale } from '../texts/bilingual_text';
import { formatMessage } from '../texts/message_formatter';
import type { SentDraft } from './chat_draft';
import { changeMessages, userMessageIdOf } from './chat_state';
import type { Conversation } from './conversation';
import {
  describeFailedTurn,
  type Failure,
  withoutAttempt,
  withoutOffer,
  withoutOldAttempts,
} from './messages/failed_turns';
import {
  beginTurn,
  makeRequestId,
  type OutgoingMessage,
  pendingSteerText,
  submissionOfMessage,
} from './messages/outgoing_message';
import type { Questions } from './questions';
import { refreshQueue } from './steer_notices';
import { isTaken, isUnanswered } from './taken_messages';

/** How a kind of session talks to the host. */
export interface ChatClient {
  start(message: OutgoingMessage & { requestId: string }): Promise<unknown>;
  steer(message: OutgoingMessage): Promise<SteerChatAnswer>;
  enqueue(message: OutgoingMessage): Promise<unknown>;
  stop(target: { sessionId: string; requestId: string }): Promise<unknown>;
}

export type ChatFailure = 'start' | 'retry' | 'steer' | 'queue' | 'stop' | 'decide';
/** News of what the user has done to a running turn. */
export type ChatNews = 'messageQueued' | 'steerQueued' | 'steered' | 'stopped';

export interface ChatTurnsOptions {
  client: ChatClient;
  projectId: string;
  isConnected: ReadableAtom<boolean>;
  /** Null, once the user has been told, when there is no space to work in. */
  requireSpace(): string | null;
  /** The session for a message; null, once the user has been told, when none can be had. */
  ensureSession(): Promise<string | null>;
  /** The model that the composer names, where it does. */
  getModel(): ServingModel | null;
  report(failure: ChatFailure, message: string): void;
  /** For a screen that has a place for it; elsewhere a notice tells what can't be seen. */
  tell?(news: ChatNews): void;
  /** A message goes into the turn that is in its way, of which the window didn't know; else the user has to wait. */
  joinsRunningTurn: boolean;
}

/** How a message begins a turn, and what the window hears of it. */
export interface TurnStart {
  /** Stands for a session that the daemon names with its answer; null where a message needs one first. */
  unnamedSessionId: '' | null;
  /** A message that waits to be said into a turn shows its files by their names. */
  namesFiles: boolean;
  /** The outcome of a message for the running turn whose answer names nothing but a turn. */
  outcomeOfTurn: 'start' | 'steer';
  /** The session's turn has begun, or has ended, without the window knowing. */
  isConflict(failure: FailureDetails, reason: string): boolean;
  begin(requestId: string): void;
  /** The daemon has taken the message. */
  follow(requestId: string, answer: unknown): void;
  /** The daemon has refused it. Answers whether that is news. */
  fail(requestId: string): boolean;
  /** The message stays without an answer. */
  giveUp(requestId: string, failure: Failure): void;
  /** The daemon has stopped a turn whose stream is silent, and may stay so. */
  endSilence(): void;
}

/** In Chinese, as the log has always had it. */
const STEER_CONFLICT = '[send] 引导消息命中无活跃回合冲突 (409)，自动标记非执行态并降级为新回合重试:';

/** A message of the user on its way. */
interface SendRequest {
  message: OutgoingMessage;
  draft?: SentDraft;
  /** The attempt that it repeats, and whose place it takes. */
  attemptId?: string;
}

/** The outcome of a message for the running turn; `unknown` where the daemon has it, but the answer was lost. */
type SteerOutcome = SendOutcome | 'unknown';

const hasContent = ({ text, parts }: ComposerSubmission) =>
  text.trim() !== '' || parts.some(({ type }) => type !== 'text');

/** Starts, steers, queues and stops a session's turns. */
export function createChatTurns(
  conversation: Conversation,
  options: ChatTurnsOptions,
  questions: Questions,
  start: TurnStart,
) {
  const { client, projectId, isConnected } = options;
  const { state, history } = conversation;
  let stopping: Promise<void> | null = null;
  /** The latest question as it was sent, and whether a turn that is in its way may take it. */
  let lastRequest: (SendRequest & { canJoin: boolean }) | null = null;

  /** The message has got no answer. Answers whether the turn that was in its way has taken it. */
  async function reportFailure(requestId: string, failure: StreamFailure): Promise<boolean> {
    const described = describeFailedTurn(failure, options.getModel()?.servingModelId ?? null);
    const code = described.failedErrorCode ?? undefined;
    const isBusy = start.isConflict({ ...failure, code }, daemonFailures.sessionBusy);
    const joining = isBusy && lastRequest?.canJoin ? lastRequest : null;
    if (joining) {
      try {
        const outcome = await sendIntoTurn({ ...joining, draft: undefined });
        tell(outcome, { queued: 'messageQueued', steer: 'steered' });
        questions.hear(userMessageIdOf(requestId));
        questions.withdraw(requestId);
        return true;
      } catch (error) {
        options.report('steer', formatErrorMessage(error));
      }
    }
    const isWithdrawn = questions.withdrawRetry(requestId, lastRequest?.attemptId);
    if (!joining) options.report(isWithdrawn ? 'retry' : 'start', described.failedReason ?? '');
    if (!isWithdrawn) start.giveUp(requestId, described);
    return false;
  }

  const toMessage = (said: ComposerSubmission, sessionId: string, spaceId: string): OutgoingMessage => ({
    sessionId,
    spaceId,
    text: said.text.trim(),
    content: said.parts,
    attachmentIds: said.attachmentIds,
  });

  /** No answer came, but what was said is there: it was lost with the daemon or on the way. */
  const isThere = async (error: unknown, { sessionId, text }: OutgoingMessage, sentAtUnixMs: number) =>
    isUnanswered(error) && isTaken(projectId, { sessionId, text, sentAtUnixMs }).catch(() => false);

  const knownSessionId = () => state.sessionId.get() ?? start.unnamedSessionId;

  /** For what can't even be tried. */
  function giveBack(draft: SentDraft | undefined): false {
    draft?.giveBack();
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
    const sessionId = spaceId === null ? null : (knownSessionId() ?? (await options.ensureSession()));
    if (spaceId === null || sessionId === null) return giveBack(draft);
    if (state.isTurnRunning.get()) return steer(submission, draft, attemptId);
    return startTurn({ message: toMessage(submission, sessionId, spaceId), draft, attemptId });
  }

  async function startTurn(request: SendRequest, canJoin = options.joinsRunningTurn): Promise<boolean> {
    const { message, draft, attemptId = '' } = request;
    const requestId = makeRequestId();
    questions.keep(requestId, draft, attemptId);
    draft?.leave(message.sessionId);
    lastRequest = { ...request, canJoin };
    start.begin(requestId);
    changeMessages(state, (messages) =>
      withoutOldAttempts([
        ...withoutOffer(withoutAttempt(messages, attemptId)),
        ...beginTurn(
          requestId,
          message.content,
          Math.max(Date.now(), latestCreatedAt(messages) + 1),
          options.getModel(),
        ),
      ]),
    );
    questions.forgetMissing();
    try {
      start.follow(requestId, await client.start({ ...message, requestId }));
      return true;
    } catch (error) {
      return start.fail(requestId) && reportFailure(requestId, streamFailure(error));
    }
  }

  /** Says something into the running turn, or begins one where that is over. Answers whether the daemon has it. */
  async function steer(
    submission: ComposerSubmission,
    draft?: SentDraft,
    attemptId?: string,
  ): Promise<boolean> {
    const sessionId = knownSessionId();
    const spaceId = options.requireSpace();
    if (!hasContent(submission) || sessionId === null || !spaceId) return giveBack(draft);
    const request = { message: toMessage(submission, sessionId, spaceId), draft, attemptId };
    try {
      tell(await sendIntoTurn(request), { queued: 'steerQueued' });
      return true;
    } catch (error) {
      if (start.isConflict(failureDetails(error), daemonFailures.noActiveTurn)) {
        console.warn(STEER_CONFLICT, error);
        state.isTurnListed.set(false);
        return startTurn(request, false);
      }
      options.report('steer', formatErrorMessage(error));
      return giveBack(draft);
    }
  }

  function tell(outcome: SteerOutcome, news: Partial<Record<SteerOutcome, ChatNews>>): void {
    const told = news[outcome];
    if (told && options.tell) options.tell(told);
    else if (outcome === 'queued') notify.info(formatMessage('chat.queueAutoDegraded'));
  }

  /** The message came too late for the running turn and has begun its own, of which the window may have heard more. */
  function showBegunTurn({ content }: OutgoingMessage, sentAt: number, answer: SteerChatAnswer): void {
    const { sessionId, turnId } = answer;
    // The conversation of another session shows it.
    if (!turnId || (sessionId && sessionId !== state.sessionId.get())) return;
    changeMessages(state, (messages) => {
      const ofTurn = messages.findIndex((message) => message.turnId === turnId);
      const place = ofTurn < 0 ? messages.length : ofTurn;
      if (messages[place]?.role === 'user') return messages;
      const createdAt = Math.max(sentAt, latestCreatedAt(messages.slice(0, place)) + 1);
      const [question] = beginTurn(makeRequestId(), content, createdAt);
      return messages.toSpliced(place, 0, { ...question, turnId });
    });
  }

  /** Rejects where the daemon doesn't have the message. */
  async function sendIntoTurn({ message, draft, attemptId }: SendRequest): Promise<SteerOutcome> {
    const { sessionId } = message;
    draft?.leave(sessionId);
    const content = pendingSteerText(message, start.namesFiles);
    const fileNames = message.content.flatMap((part) => (part.type === 'text' ? [] : part.name || []));
    const shown = { sessionId, content, fileNames, source: 'user' };
    const pending = upsertPendingSteer({ ...shown, isSending: true });
    const clientPendingId = pending?.clientPendingId;
    let steerId: string | undefined;
    let isPending = false;
    const sentAt = Date.now();
    try {
      const answer = await client.steer(message).catch(async (error) => {
        if (await isThere(error, message, sentAt)) return null;
        throw error;
      });
      steerId = answer?.steerId ?? (typeof answer?.outcome === 'object' ? answer.outcome.steerId : undefined);
      if (answer && !answer.success) {
        throw new Error(
          inLocale({ zh: '引导消息未被接受', en: 'The running turn did not take the message.' }),
        );
      }
      draft?.forget();
      changeMessages(state, (messages) => withoutAttempt(messages, attemptId));
      const outcomeOfTurn = answer?.turnId ? start.outcomeOfTurn : 'steer';
      const outcome = answer ? (classifySendOutcome(answer) ?? outcomeOfTurn) : 'unknown';
      if (outcome === 'queued' || outcome === 'unknown') refreshQueue({ sessionId, projectId });
      if (!answer) await history.load();
      else if (outcome === 'start') showBegunTurn(message, sentAt, answer);
      else if (outcome === 'steer' && state.isTurnRunning.get()) {
        // A page that is loaded anew resumes those of the running turn.
        const turnId = state.messages.get().findLast(isRunning)?.turnId;
        const createdAtUnixMs = pending?.createdAtUnixMs;
        const place = { sessionId: state.sessionId.get(), turnId, steerId, clientPendingId, createdAtUnixMs };
        isPending = upsertPendingSteer({ ...shown, ...place }) !== null;
      }
      return outcome;
    } finally {
      if (!isPending) consumePendingSteer({ sessionId, clientPendingId, steerId });
    }
  }

  /** Has the message answered after the running turn and those that wait already. */
  async function queue(submission: ComposerSubmission, draft?: SentDraft): Promise<boolean> {
    if (!hasContent(submission) || !isConnected.get()) return giveBack(draft);
    const spaceId = options.requireSpace();
    const sessionId = spaceId && (await options.ensureSession());
    if (!sessionId) return giveBack(draft);
    draft?.leave(sessionId);
    const message = toMessage(submission, sessionId, spaceId);
    const sentAt = Date.now();
    try {
      await client.enqueue(message);
    } catch (error) {
      if (!(await isThere(error, message, sentAt))) {
        options.report('queue', formatErrorMessage(error));
        return giveBack(draft);
      }
    }
    draft?.forget();
    refreshQueue({ sessionId, projectId });
    return true;
  }

  /** Stops the session's turn, whoever has started it. Its answer goes on until the daemon tells of the end. */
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
    const requestId = own?.requestId ?? RELAYED_REQUEST_PREFIX + sessionId;
    try {
      await client.stop({ sessionId, requestId });
    } catch (error) {
      options.report('stop', formatErrorMessage(error));
      return;
    }
    options.tell?.('stopped');
    if (own?.isInterrupted) start.endSilence();
    // The history knows of the end of a turn that had none left to stop.
    else if (!own) {
      state.isTurnListed.set(false);
      await history.load();
    }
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
    reportFailure,
  };
}

export type ChatTurns = Omit<ReturnType<typeof createChatTurns>, 'reportFailure'>;
