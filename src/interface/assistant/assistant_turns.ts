/*
 * Runs the assistant's turns from the window's side. A submission becomes a question and an empty
 * streaming answer in the shared message list, the host is asked to start the turn, and the
 * envelopes it sends back are folded into that answer until one of them closes the turn.
 * state.request holds the turn that this window has started, and the ids of both messages are
 * derived from its request id, so later steps can find them again. A watchdog runs alongside and
 * interrupts the turn when its stream falls silent. A new message waits for a stop in progress
 * before it starts anything.
 */
import type { ReadableAtom } from 'nanostores';
import {
  ASSISTANT_PROJECT_ID,
  type ChatStreamEnvelope,
  RELAYED_REQUEST_PREFIX,
} from '../../shared/api/sessions/types';
import type { ComposerSubmission } from '../composer/draft/draft_parts';
import { classifyAssistantError } from '../conversation/records/chat_errors';
import type { ChatMessage } from '../conversation/records/chat_message';
import { classifySteerOutcome } from '../conversation/records/steers';
import { formatErrorMessage, notify, toastError } from '../design/notify';
import type { ModelChoiceCommand } from '../stores/model_choice_store';
import { clearPendingSteers, consumePendingSteer, upsertPendingSteer } from '../stores/pending_steer_store';
import { formatMessage } from '../texts/message_formatter';
import type { AssistantClient } from './assistant_client';
import type { SentDraft } from './assistant_draft';
import type { AssistantSessions } from './assistant_sessions';
import { type AssistantState, answerIdOf, changeMessages, userMessageIdOf } from './assistant_state';
import { endAnswer, isOfAnswer, markStreamWatchdogInterrupted } from './messages/answer_end';
import { applyAssistantStreamEventWithPhase } from './messages/assistant_stream_reducer';
import { outgoingMessageParts, pendingSteerText } from './messages/outgoing_message';
import { noteSteers, refreshQueue } from './steer_notices';
import { createStreamWatchdog } from './stream_watchdog';

export interface AnsweringModel {
  providerName: string;
  modelId: string;
}

export interface TurnsSurroundings {
  client: AssistantClient;
  state: AssistantState;
  sessions: AssistantSessions;
  isConnected: ReadableAtom<boolean>;
  getSpaceId(): string | null;
  getModelChoice(): ModelChoiceCommand;
  /** The model that will answer, chosen or not. */
  getAnsweringModel(): AnsweringModel | null;
}

/**
 * The time in milliseconds plus up to seven base-36 characters; slice(2, 9) skips the leading "0."
 * of the random number. Ids must differ between turns, because the ids of the question and the
 * answer are built from them.
 */
const makeRequestId = () => `req_${Date.now()}_${Math.random().toString(36).slice(2, 9)}`;

/**
 * Blank text alone is nothing to send, but a single part of another type is enough, even without
 * text.
 */
const hasContent = ({ text, parts }: ComposerSubmission) =>
  text.trim() !== '' || parts.some(({ type }) => type !== 'text');

/** Starts, steers, queues and stops the assistant's turns, and follows the stream of those that it has started. */
export function createAssistantTurns(surroundings: TurnsSurroundings) {
  const { client, state, sessions, isConnected } = surroundings;
  // The stop in progress, or null. stop() hands it to simultaneous callers, and send() waits for
  // it.
  let stopping: Promise<void> | null = null;

  const watchdog = createStreamWatchdog({
    // True while a tool call of this answer runs or waits for approval, when a quiet stream is to
    // be expected.
    isWaiting: (requestId) =>
      state.messages
        .get()
        .some(
          (message) =>
            isOfAnswer(message, answerIdOf(requestId)) &&
            message.parts.some(
              ({ type, state: partState }) =>
                type === 'tool-call' && (partState === 'running' || partState === 'pending_approval'),
            ),
        ),
    onSilence: interrupt,
  });

  /** The answer has something to show, so it stays whatever becomes of its turn. */
  const hasOutput = (requestId: string) =>
    state.messages
      .get()
      .some((message) => isOfAnswer(message, answerIdOf(requestId)) && message.parts.length > 0);

  // Once the request is null, followStream ignores whatever still arrives under its id.
  function endRequest(): void {
    watchdog.stop();
    state.request.set(null);
  }

  /** The answer never came: the user's message says so and can be sent again. */
  function failUserMessage(
    requestId: string,
    failure: Pick<ChatMessage, 'failedReason' | 'failedErrorCode' | 'rawError'>,
  ): void {
    // One change does both: the answer's placeholder goes, and the failure is merged into the
    // question.
    changeMessages(state, (messages) =>
      messages
        .filter(({ id }) => id !== answerIdOf(requestId))
        .map((message) => (message.id === userMessageIdOf(requestId) ? { ...message, ...failure } : message)),
    );
  }

  // The toast appears in either case. The question is marked as failed only if hasAnswer is false;
  // otherwise the partial answer stays and the question is left as it is.
  function reportFailure(requestId: string, text: string, hasAnswer: boolean): void {
    const modelId = surroundings.getAnsweringModel()?.modelId ?? null;
    const { friendlyMessage, rawError, code } = classifyAssistantError(text, modelId, formatMessage);
    notify.error(friendlyMessage);
    if (hasAnswer) return;
    const failedErrorCode = code ?? undefined;
    failUserMessage(requestId, { failedReason: friendlyMessage, rawError, failedErrorCode });
  }

  /** The stream of the own turn is silent or cut off. The turn is over when the host confirms the stop. */
  function interrupt(): void {
    const own = state.request.get();
    if (!own) return;
    watchdog.stop();
    const { requestId } = own;
    const text = formatMessage('chat.streamWatchdogInterrupted');
    // The request is marked, not cleared: followStream still needs it to recognise the closing
    // envelope, and send() sees the mark and goes through stop() first.
    state.request.set({ ...own, isInterrupted: true });
    if (hasOutput(requestId)) {
      changeMessages(state, (messages) =>
        markStreamWatchdogInterrupted(messages, answerIdOf(requestId), text),
      );
    } else failUserMessage(requestId, { failedReason: text });
    // A failed call is swallowed here, since the user has already been told of the interruption in
    // the messages.
    client.stopAssistantChat({ sessionId: state.sessionId.get() ?? '', requestId }).catch(() => {});
  }

  async function send(submission: ComposerSubmission, draft?: SentDraft): Promise<void> {
    if (!hasContent(submission) || !isConnected.get()) return;
    if (state.request.get()?.isInterrupted) await stop();
    // Covers a stop that was begun elsewhere, for example by a button; awaiting null simply goes
    // on.
    await stopping;
    const spaceId = surroundings.getSpaceId();
    if (!spaceId) {
      notify.error('当前空间身份尚未就绪，无法启动助理请求。');
      return;
    }
    const sessionId = await sessions.ensureSession();
    if (!sessionId) return;
    // Checked only after the waits above, during which a turn may have begun. The message then
    // goes into that turn instead of starting a second one.
    if (state.isTurnRunning.get()) return steer(submission, draft);

    const requestId = makeRequestId();
    const createdAt = new Date().toISOString();
    const question: ChatMessage = {
      id: userMessageIdOf(requestId),
      role: 'user',
      parts: outgoingMessageParts(submission.parts, userMessageIdOf(requestId)),
      createdAt,
      status: 'complete',
      requestId,
      inputMode: 'start',
    };
    const answer: ChatMessage = {
      id: answerIdOf(requestId),
      role: 'assistant',
      parts: [],
      createdAt,
      status: 'streaming',
      requestId,
      pendingPhase: 'connecting',
      pendingStartedAtUnixMs: Date.now(),
    };
    // Request and messages are in place before the host is called, so envelopes that arrive before
    // the call resolves already find their turn and their answer.
    state.request.set({ requestId, isInterrupted: false });
    changeMessages(state, (messages) => [...messages, question, answer]);
    watchdog.start(requestId);

    // A pair fills providerName and modelId, a group fills only groupId, and with any other kind
    // all three are null.
    const choice = surroundings.getModelChoice();
    const pair = choice.kind === 'pair' ? choice : null;
    try {
      await client.startAssistantChat({
        requestId,
        sessionId,
        spaceId,
        userPrompt: submission.text.trim(),
        groupId: choice.kind === 'group' ? choice.groupId : null,
        providerName: pair?.providerName ?? null,
        modelId: pair?.modelId ?? null,
        reasoningEffort: null,
        content: submission.parts,
        attachmentIds: submission.attachmentIds,
      });
      // Cleared only once the host has accepted the message, so a failed start leaves the draft.
      draft?.clear(sessionId);
    } catch (error) {
      // The host has also pushed the failure, which may have been heard first.
      if (state.request.get()?.requestId !== requestId) return;
      // The request is still this one, so the failure has not been handled through the stream.
      // Passing false removes the placeholder and puts the failure on the question.
      endRequest();
      reportFailure(requestId, formatErrorMessage(error, 'Failed to start assistant chat'), false);
    }
  }

  /** Says something into the running turn. */
  async function steer(submission: ComposerSubmission, draft?: SentDraft): Promise<void> {
    // Unlike send() and queue(), this never looks for or creates a session: without a shown one
    // there is nothing to steer.
    const sessionId = state.sessionId.get();
    if (!hasContent(submission) || !sessionId) return;
    const model = surroundings.getAnsweringModel();
    const spaceId = surroundings.getSpaceId();
    const content = pendingSteerText(submission);
    // Entered before the host answers, so the steer is on record while the call runs; each path
    // that doesn't end in 'steered' drops it again.
    const pending = upsertPendingSteer({ sessionId, content, source: 'user' });
    const clientPendingId = pending?.clientPendingId;
    const drop = (steerId?: string) => consumePendingSteer({ sessionId, clientPendingId, steerId });
    try {
      const answer = await client.steerAssistantChat({
        sessionId,
        projectId: ASSISTANT_PROJECT_ID,
        ...(spaceId && { spaceId }),
        ...model,
        steerContent: submission.text.trim(),
        content: submission.parts,
        attachmentIds: submission.attachmentIds,
      });
      // The id may stand at the top of the answer or inside an outcome that is an object.
      const steerId =
        answer.steerId ?? (typeof answer.outcome === 'object' ? answer.outcome.steerId : undefined);
      // A refusal without an exception drops the pending steer but keeps the draft.
      if (!answer.success) {
        drop(steerId);
        return;
      }
      draft?.clear(sessionId);
      const outcome = classifySteerOutcome(answer);
      if (outcome !== 'steered') drop(steerId);
      else if (steerId) {
        // The same clientPendingId and creation time are passed again, now with the host's
        // steerId, so that this describes the entry made above and not a new one.
        const { createdAtUnixMs } = pending ?? {};
        upsertPendingSteer({ sessionId, content, source: 'user', steerId, clientPendingId, createdAtUnixMs });
      }
      // The host has put the message in the queue instead: its pending entry is gone by now, so
      // the queue is read again to show it there.
      if (outcome === 'degraded_queued') {
        refreshQueue({ sessionId, projectId: ASSISTANT_PROJECT_ID });
        notify.info(formatMessage('chat.queueAutoDegraded'));
      }
    } catch (error) {
      drop();
      toastError(error);
    }
  }

  /** Has the message answered after the running turn and those that wait already. */
  async function queue(submission: ComposerSubmission, draft?: SentDraft): Promise<void> {
    if (!hasContent(submission) || !isConnected.get()) return;
    const sessionId = await sessions.ensureSession();
    if (!sessionId) return;
    const { attachmentIds } = submission;
    try {
      await client.assistantQueueEnqueue({
        sessionId,
        projectId: ASSISTANT_PROJECT_ID,
        content: submission.text.trim(),
        ...(attachmentIds.length > 0 && { attachmentIds }),
      });
      // The message is not added to state.messages here; it appears through the refreshed queue.
      draft?.clear(sessionId);
      refreshQueue({ sessionId, projectId: ASSISTANT_PROJECT_ID });
    } catch (error) {
      toastError(error);
    }
  }

  /** Stops the session's turn, whoever has started it. */
  function stop(): Promise<void> {
    // A second caller gets the promise of the first. It is reset on success and on failure alike,
    // so a later stop runs afresh.
    stopping ??= stopTurn().finally(() => {
      stopping = null;
    });
    return stopping;
  }

  async function stopTurn(): Promise<void> {
    const sessionId = state.sessionId.get();
    if (!sessionId || !state.isTurnRunning.get()) return;
    clearPendingSteers(sessionId);
    watchdog.stop();
    // Done before the host is asked, so the answers end on screen even if the call fails.
    settleRunningAnswers();
    const own = state.request.get();
    try {
      // A turn that this window hasn't started has no request here, so its id is built from the
      // prefix and the session: for session "s1" it is the prefix followed by "s1".
      await client.stopAssistantChat({
        sessionId,
        requestId: own?.requestId ?? `${RELAYED_REQUEST_PREFIX}${sessionId}`,
      });
    } catch (error) {
      toastError(error, 'Failed to stop assistant chat');
    }
    // Compared by identity, because the request may have ended or been replaced during the call,
    // and a newer one must not be wiped.
    if (state.request.get() === own) state.request.set(null);
    if (!own) await sessions.loadHistory();
  }

  function settleRunningAnswers(): void {
    // The ids are gathered from the list as it was, and endAnswer is then applied to one after the
    // other. With nothing streaming the list comes back unchanged.
    changeMessages(state, (messages) =>
      messages
        .filter(({ status }) => status === 'streaming')
        .reduce((settled, { id }) => endAnswer(settled, id, 'cancel_or_error'), messages),
    );
  }

  async function clearContext(): Promise<void> {
    const sessionId = state.sessionId.get();
    if (!sessionId) return;
    // Not caught: if the host refuses, the caller gets the error, and the messages, the watchdog
    // and the revision stay as they were.
    await client.clearSessionContext({ sessionId, projectId: ASSISTANT_PROJECT_ID });
    watchdog.stop();
    state.contextRevision.set(state.contextRevision.get() + 1);
    state.messages.set([]);
  }

  /** Takes what the host tells of the own turn. */
  function followStream(envelope: ChatStreamEnvelope): void {
    const own = state.request.get();
    if (!own || envelope.requestId !== own.requestId) return;
    // Noted before any sorting, so a steer notice or a to-do update also counts as a sign of life.
    watchdog.noteEvent(own.requestId);
    const sessionId = envelope.sessionId || (state.sessionId.get() ?? '');
    if (envelope.type === 'event') {
      // An event that noteSteers takes is about steers and must not reach the answer.
      if (noteSteers(envelope.event, { sessionId, projectId: ASSISTANT_PROJECT_ID })) return;
    }
    // Must be read before the reducer gets the envelope, so that nothing the error itself adds can
    // pass for output.
    const hasAnswer = envelope.type === 'error' && hasOutput(own.requestId);
    changeMessages(state, (messages) =>
      applyAssistantStreamEventWithPhase(messages, answerIdOf(own.requestId), envelope, formatMessage),
    );
    // These two types leave the turn open; an envelope of any other type ends it.
    if (envelope.type === 'event' || envelope.type === 'todo_updated') return;

    clearPendingSteers(sessionId);
    endRequest();
    // Whoever was told of an interruption has no use for the failure that ended it, and keeps the answer so far.
    if (own.isInterrupted) return;
    if (envelope.type === 'error') reportFailure(own.requestId, envelope.error, hasAnswer);
    void sessions.loadSessions();
  }

  return {
    send,
    steer,
    queue,
    stop,
    clearContext,
    followStream,

    /** The daemon is gone, and with it whatever was running. */
    loseConnection(): void {
      // The own turn is marked as interrupted first; after that, answers that still stream are
      // settled, including those of turns started elsewhere.
      interrupt();
      settleRunningAnswers();
    },

    /** Sends a message that has failed once more; the new one takes its place. */
    async retry(message: ChatMessage, submission: ComposerSubmission, draft?: SentDraft): Promise<void> {
      // Checked before the message is removed: send() would return without sending, and the
      // message would be lost.
      if (!isConnected.get()) return;
      changeMessages(state, (messages) => messages.filter(({ id }) => id !== message.id));
      await send(submission, draft);
    },

    dispose: watchdog.stop,
  };
}

export type AssistantTurns = ReturnType<typeof createAssistantTurns>;
