import { useStore } from '@nanostores/react';
import { computed, type ReadableAtom } from 'nanostores';
import { useMemo } from 'react';
import { useDrawnStore } from '../../conversation/timeline/use_drawn_store';
import { type ChatMessage, makeChatMessage, makeMessagePart } from '../../messages/records/chat_message';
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

const failures = new WeakMap<ChatMessage, ChatMessage>();

/** The answer that never came, where an instruction has failed before its first word. */
function failureOf(instruction: ChatMessage): ChatMessage | [] {
  const { id, createdAt, failedReason: errorText, failedErrorCode: errorCode } = instruction;
  if (!errorText) return [];
  const known = failures.get(instruction);
  if (known) return known;
  const failure = makeChatMessage({
    id: `${id}_failure`,
    role: 'assistant',
    status: 'error',
    createdAt,
    parts: [
      makeMessagePart({ id: `${id}_failure_part`, type: 'error', state: 'error', errorText, errorCode }),
    ],
  });
  failures.set(instruction, failure);
  return failure;
}

/** The instructions by which the system has agents reflect don't show; elsewhere the same words are the user's own. */
export const withoutInstructions = (
  lane: AgentSessionLane | undefined,
  messages: readonly ChatMessage[],
): readonly ChatMessage[] =>
  lane === 'reflection'
    ? messages.flatMap((message) => (isInternalPrompt(message) ? failureOf(message) : message))
    : messages;

/** The messages of several conversations, one after the other. */
export function useLaneMessages(chats: readonly AgentChat[]): readonly ChatMessage[] {
  const said = useMemo(() => {
    const lists: ReadableAtom<readonly ChatMessage[]>[] = chats.map(({ messages }) => messages);
    return computed(lists, (...messages) =>
      messages.flatMap((list, index) => withoutInstructions(chats[index]?.lane, list)),
    );
  }, [chats]);
  return useDrawnStore(said);
}
