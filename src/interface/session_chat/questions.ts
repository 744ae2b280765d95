import type { ChatMessage } from '../messages/records/chat_message';
import { changeEach } from '../messages/records/message_parts';
import { isOfAnswer } from '../messages/stream/scene';
import type { SentDraft } from './chat_draft';
import { answerIdOf, type ChatState, changeMessages, userMessageIdOf } from './chat_state';
import { ASK_AGAIN, type Failure } from './messages/failed_turns';

/** The questions that this window has sent in a session, until they have an answer or are back in the composer. */
export function createQuestions(state: ChatState) {
  /** By question: the drafts of which nothing has shown yet that the daemon has them. */
  const unheard = new Map<string, SentDraft>();

  function hear(questionId: string): void {
    unheard.get(questionId)?.forget();
    unheard.delete(questionId);
  }

  // Of a turn that is silent or was cut off at once, only the history tells that the daemon has the question.
  state.messages.listen((messages) => {
    if (unheard.size > 0) for (const { id, storedId, turnId } of messages) if (storedId || turnId) hear(id);
  });

  const partsOfAnswer = (requestId: string): ChatMessage['parts'] =>
    state.messages
      .get()
      .filter((message) => isOfAnswer(message, answerIdOf(requestId)))
      .flatMap(({ parts }) => parts);

  /** Takes the question out of the conversation. */
  function withdraw(requestId: string): void {
    const ids = [userMessageIdOf(requestId), answerIdOf(requestId)];
    changeMessages(state, (messages) => messages.filter(({ id }) => !ids.includes(id)));
  }

  return {
    partsOfAnswer,
    hear,
    isUnheard: (questionId: string): boolean => unheard.has(questionId),
    withdraw,

    /** Whoever asks again sends the same words without a draft. */
    keep(requestId: string, draft: SentDraft | undefined, attemptId: string): void {
      const sent = draft ?? unheard.get(attemptId);
      unheard.delete(attemptId);
      if (sent) unheard.set(userMessageIdOf(requestId), sent);
    },

    /** An attempt that was written once more went with its words. */
    forgetMissing(): void {
      const shownIds = new Set(state.messages.get().map(({ id }) => id));
      for (const questionId of [...unheard.keys()]) if (!shownIds.has(questionId)) hear(questionId);
    },

    /** The question can be sent again. It also says why, unless there is an answer that does. */
    offerAgain(requestId: string, failure: Failure): void {
      // Such an answer stays whatever becomes of its turn.
      const hasAnswer = partsOfAnswer(requestId).some(({ type }) => type !== 'error');
      changeMessages(state, (messages) =>
        messages
          .filter(({ id }) => hasAnswer || id !== answerIdOf(requestId))
          .map((message) =>
            message.id === userMessageIdOf(requestId)
              ? { ...message, ...(hasAnswer ? ASK_AGAIN : failure) }
              : message,
          ),
      );
    },

    /** Nothing stays of another try that began no turn, where the attempt that it repeats is still to be seen. */
    withdrawRetry(requestId: string, attemptId: string | undefined): boolean {
      const messages = state.messages.get();
      const isAttemptShown = messages.some(({ id }) => id === attemptId);
      const hasBegun = messages.some(({ id, turnId }) => id === userMessageIdOf(requestId) && turnId);
      if (!isAttemptShown || hasBegun) return false;
      withdraw(requestId);
      changeMessages(state, (shown) =>
        changeEach(shown, (message) => (message.id === attemptId ? { ...message, ...ASK_AGAIN } : message)),
      );
      return true;
    },

    /** Gives the words back to the composer, unless the daemon has them or they came from elsewhere. */
    giveBack(requestId: string): boolean {
      const questionId = userMessageIdOf(requestId);
      const draft = unheard.get(questionId);
      if (!draft) return false;
      unheard.delete(questionId);
      withdraw(requestId);
      draft.giveBack();
      return true;
    },
  };
}

export type Questions = ReturnType<typeof createQuestions>;
