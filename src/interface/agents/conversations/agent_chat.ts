import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import { startChat, steerChat, stopChat } from '../../data/chat_operations';
import { queueEnqueue } from '../../data/queue_operations';
import { getPendingApprovals, getSessionHistory } from '../../data/session_operations';
import type { ChatFailure } from '../../session_chat/chat_turns';
import { readStoredConversation } from '../../session_chat/messages/stored_conversation';
import { createSessionChat } from '../../session_chat/session_chat';
import type { AgentSessionLane } from '../../stores/agent_unread_store';
import { type AgentsBanner, shortErrorText } from '../agents_banner';
import { mergeEarlierMessages, mergeNewestPage, nextPages, type ReadPages } from './history_pages';

const FIRST_PAGE = 16;
const EARLIER_PAGE = 40;

const failureTexts = {
  start: 'startFailed',
  steer: 'steerFailed',
  queue: 'queueFailed',
  stop: 'stopFailed',
} as const satisfies Record<ChatFailure, string>;
const reflectionFailureTexts = { ...failureTexts, start: 'reflectionFailed' } as const;

interface AgentChatOptions {
  agentId: string;
  sessionId: string;
  lane: AgentSessionLane;
  spaceId: string;
  isConnected: ReadableAtom<boolean>;
  banner: AgentsBanner;
  onTurnEnd(): void;
}

/** A session of an agent: its conversation, of which earlier pages are read on request. */
export function createAgentChat({
  agentId,
  sessionId,
  lane,
  spaceId,
  isConnected,
  banner,
  onTurnEnd,
}: AgentChatOptions) {
  const texts = lane === 'reflection' ? reflectionFailureTexts : failureTexts;
  const scope = { sessionId, projectId: agentId };
  const pages = atom<ReadPages>({ hasMore: false });
  const isLoadingEarlier = atom(false);
  const error = atom('');

  const chat = createSessionChat({
    sessionId,
    projectId: agentId,
    isConnected,
    // An agent may work on something for a long time without a word.
    isWatched: false,
    joinsRunningTurn: lane === 'user',
    client: {
      start: ({ text, ...message }) =>
        startChat({ ...message, userPrompt: text, projectId: agentId, mode: 'solo' }),
      steer: ({ text, ...message }) =>
        steerChat({ ...message, steerContent: text, projectId: agentId, source: 'user' }),
      enqueue: ({ text, attachmentIds }) =>
        queueEnqueue({ ...scope, content: text, ...(attachmentIds.length > 0 && { attachmentIds }) }),
      stop: ({ requestId }) => stopChat(requestId),
    },
    requireSpace: () => spaceId,
    ensureSession: async () => sessionId,
    getModelName: () => null,
    report: (failure, message) => banner.reportFailure(texts[failure], message),
    onTurnEnd,
    async readHistory() {
      const page = await getSessionHistory({ ...scope, limit: FIRST_PAGE });
      const stored = readStoredConversation(page.messages ?? [], sessionId);
      return (shown) => {
        const { messages, keepsEarlier } = mergeNewestPage(stored, shown);
        notePages(() => (keepsEarlier ? pages.get() : nextPages(page)));
        return messages;
      };
    },
    getPendingApprovals,
    onHistoryFailure: (failure) => error.set(shortErrorText(failure)),
  });

  function notePages(read: () => ReadPages): void {
    try {
      pages.set(read());
      error.set('');
    } catch (failure) {
      error.set(shortErrorText(failure));
    }
  }

  return {
    ...chat,
    agentId,
    id: sessionId,
    lane,
    pages: readonlyType(pages),
    isLoadingEarlier: readonlyType(isLoadingEarlier),
    error: readonlyType(error),

    async loadEarlier(): Promise<void> {
      const { beforeCursor, hasMore } = pages.get();
      if (!hasMore || !beforeCursor || isLoadingEarlier.get()) return;
      isLoadingEarlier.set(true);
      try {
        const page = await getSessionHistory({ ...scope, limit: EARLIER_PAGE, beforeCursor });
        const earlier = readStoredConversation(page.messages ?? [], sessionId);
        chat.messages.set(mergeEarlierMessages(earlier, chat.messages.get()));
        notePages(() => nextPages(page, beforeCursor));
      } catch (failure) {
        error.set(shortErrorText(failure));
      } finally {
        isLoadingEarlier.set(false);
      }
    },
  };
}

export type AgentChat = ReturnType<typeof createAgentChat>;
