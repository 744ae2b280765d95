import { atom, computed } from 'nanostores';
import type { ChatMessage } from '../messages/records/chat_message';

/** The turn that this window has started and whose stream it follows. */
interface OwnRequest {
  requestId: string;
  /** Its stream fell silent or lost the daemon; it is over once the host says so. */
  isInterrupted: boolean;
}

export const answerIdOf = (requestId: string): string => `a_${requestId}`;
export const userMessageIdOf = (requestId: string): string => `u_${requestId}`;

export function createChatState(sessionId: string | null) {
  const messages = atom<readonly ChatMessage[]>([]);
  const request = atom<OwnRequest | null>(null);
  return {
    messages,
    request,
    sessionId: atom(sessionId),
    /** The session whose history is on the screen. */
    shownSessionId: atom<string | null>(null),
    /** Grows with each clearing of the session's context. */
    contextRevision: atom(0),
    /** Some turn of the session runs, whoever has started it. */
    isTurnRunning: computed(
      [request, messages],
      (own, shown) =>
        own !== null || shown.some(({ role, status }) => role === 'assistant' && status === 'streaming'),
    ),
  };
}

export type ChatState = ReturnType<typeof createChatState>;

export function changeMessages(
  { messages }: ChatState,
  change: (messages: readonly ChatMessage[]) => readonly ChatMessage[],
): void {
  messages.set(change(messages.get()));
}
