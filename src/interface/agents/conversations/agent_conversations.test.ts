import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { messageText } from '../../messages/records/message_reading';
import { textSubmission } from '../../session_chat/messages/outgoing_message';
import { agentUnreadStore } from '../../stores/agent_unread_store';
import { createMemoryPageStorage } from '../../stores/testing/memory_storage';
import { createAgentsBanner } from '../agents_banner';
import { createAgentConversations } from './agent_conversations';
import { TALK_TITLE } from './session_lanes';

it('leaves no turn in the way when the screen closes, and reads what was said until it opens again', async () => {
  let content = 'Well';
  scriptBridge({
    startChat: async () => {},
    getPendingApprovals: async () => [],
    getSessionHistory: async () => ({ messages: [{ id: 'a', role: 'assistant', content }] }),
  });
  const conversations = createAgentConversations({
    spaceId: 'space',
    client: {
      listSessions: async () => [{ sessionId: 's', projectId: 'iris', title: TALK_TITLE }],
      createAgentSession: async () => ({ sessionId: 's', projectId: 'iris' }),
    },
    storage: createMemoryPageStorage(),
    unread: agentUnreadStore,
    isConnected: atom(true),
    banner: createAgentsBanner(),
    onTurnEnd: () => {},
  });
  const chat = await conversations.ensureUserSession('iris');
  await chat.send(textSubmission('Hi'));
  expect(conversations.running.get()).toBe(chat);
  conversations.stop();
  expect(conversations.running.get()).toBeNull();
  content = 'Well, this is all.';
  await conversations.loadAgentSessions('iris');
  expect(chat.messages.get().map(messageText)).toContain(content);
});
