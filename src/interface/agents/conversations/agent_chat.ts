import { atom, type ReadableAtom, readonlyType } from 'nanostores';
import { startChat, steerChat, stopChat } from '../../data/chat_operations';
import { queueEnqueue } from '../../data/queue_operations';
import { getPendingApprovals } from '../../data/session_operations';
import { isOfUser } from '../../messages/records/message_reading';
import type { ChatFailure } from '../../session_chat/chat_turns';
import { toQueued } from '../../session_chat/messages/outgoing_message';
import { createSessionChat } from '../../session_chat/session_chat';
import { sessionPagesOf } from '../../session_chat/session_pages';
import type { AgentSessionLane } from '../../stores/agent_unread_store';
import { type AgentsBanner, type Banner, shortErrorText } from '../agents_banner';
import { getAgentsTexts } from '../agents_texts';

const failureTexts = {
  start: 'startFailed',
  retry: 'startFailed',
  steer: 'steerFailed',
  queue: 'queueFailed',
  stop: 'stopFailed',
  decide: 'decisionFailed',
} as const satisfies Record<ChatFailure, string>;
const reflectionFailureTexts = {
  ...failureTexts,
  start: 'reflectionFailed',
  retry: 'reflectionFailed',
} as const;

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
  const error = atom('');
  let forgetNews = () => {};

  /** The banner about a message that the daemon seems not to have. */
  let unsent: Banner | null = null;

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
      enqueue: (message) => queueEnqueue({ ...scope, ...toQueued(message) }),
      stop: ({ requestId }) => stopChat(requestId),
    },
    requireSpace: () => spaceId,
    ensureSession: async () => sessionId,
    getModel: () => null,
    report(failure, message) {
      // Below a refused question stands why, which a reflection doesn't show.
      if (failure === 'start' && lane === 'user') return;
      banner.reportFailure(texts[failure], message);
      unsent = failure === 'start' ? banner.banner.get() : null;
    },
    tell(news) {
      forgetNews = banner.show(getAgentsTexts()[news]);
    },
    onTurnEnd,
    readPage: sessionPagesOf(agentId),
    getPendingApprovals,
    onHistoryRead: () => error.set(''),
    onHistoryFailure: (failure) => error.set(getAgentsTexts().sessionsFailed + shortErrorText(failure)),
  });

  // News of one turn don't hold for the next.
  chat.isTurnRunning.listen(() => forgetNews());

  chat.messages.listen((messages) => {
    // The history may know of an answer after all.
    if (!unsent || messages.findLast(isOfUser)?.failedReason !== undefined) return;
    if (banner.banner.get() === unsent) banner.clear();
    unsent = null;
  });

  return {
    ...chat,
    agentId,
    id: sessionId,
    lane,
    error: readonlyType(error),
  };
}

export type AgentChat = ReturnType<typeof createAgentChat>;
