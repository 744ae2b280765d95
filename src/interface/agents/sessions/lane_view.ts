import { useStore } from '@nanostores/react';
import { computed, type ReadableAtom } from 'nanostores';
import { useMemo } from 'react';
import { useDrawnStore } from '../../conversation/timeline/use_drawn_store';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { AgentSessionLane } from '../../stores/agent_unread_store';
import type { AgentsWorkspace } from '../agents_workspace';
import type { AgentChat } from '../conversations/agent_chat';
import { isInternalPrompt } from '../conversations/reflection_instruction';

/** The open conversations of an agent's lane. */
export function useLaneChats(
  { conversations }: AgentsWorkspace,
  agentId: string,
  lane: AgentSessionLane,
): readonly AgentChat[] {
  const sessions = useStore(conversations.sessions);
  const chosen = useStore(conversations.chosen);
  const openings = useStore(conversations.openings);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the answer depends on them
  return useMemo(
    () => conversations.chatsOf(agentId, lane),
    [conversations, agentId, lane, sessions, chosen, openings],
  );
}

/** What was said in some conversations, one after the other, without the instructions that the system gives. */
export function useLaneMessages(chats: readonly AgentChat[]): readonly ChatMessage[] {
  const said = useMemo(() => {
    const lists: ReadableAtom<readonly ChatMessage[]>[] = chats.map(({ messages }) => messages);
    return computed(lists, (...messages) => messages.flat().filter((message) => !isInternalPrompt(message)));
  }, [chats]);
  return useDrawnStore(said);
}
