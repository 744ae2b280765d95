import { atom, computed } from 'nanostores';
import { isRunning, type Messages } from '../messages/records/message_reading';

/** The turn that this window has started and whose stream it follows. */
interface OwnRequest {
  requestId: string;
  /** Its stream fell silent or lost the daemon; it is over once the host says so. */
  isInterrupted: boolean;
}

export const answerIdOf = (requestId: string): string => `a_${requestId}`;
export const userMessageIdOf = (requestId: string): string => `u_${requestId}`;

export function createChatState(sessionId: string | null) {
  const messages = atom<Messages>([]);
  const request = atom<OwnRequest | null>(null);
  const isTurnListed = atom(false);
  return {
    messages,
    request,
    /** The daemon lists a running turn, of which the window may have heard nothing yet. */
    isTurnListed,
    sessionId: atom(sessionId),
    /** Grows with each clearing of the session's context. */
    contextRevision: atom(0),
    /** Some turn of the session runs, whoever has started it. */
    isTurnRunning: computed(
      [request, isTurnListed, messages],
      (own, isListed, shown) => own !== null || isListed || shown.some(isRunning),
    ),
  };
}

export type ChatState = ReturnType<typeof createChatState>;

export function changeMessages({ messages }: ChatState, change: (messages: Messages) => Messages): void {
  messages.set(change(messages.get()));
}

/** Ends the answers that are being written. */
export const endRunningAnswers = (
  state: ChatState,
  end: (messages: Messages, answerId: string) => Messages,
): void =>
  changeMessages(state, (messages) =>
    messages.filter(isRunning).reduce((ended, { id }) => end(ended, id), messages),
  );
