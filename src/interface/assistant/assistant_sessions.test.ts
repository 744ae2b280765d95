/*
 * Checks that ensureSession gives null when the sessions cannot be listed, and the listed session
 * once they can, without creating one in either case.
 */
import { atom } from 'nanostores';
import { expect, it } from 'vitest';
import { sessionChatRules } from '../messages/stream/conversation_rules';
import { createConversation } from '../session_chat/conversation';
import { createAssistantSessions } from './assistant_sessions';

const summary = (sessionId: string) => ({ sessionId, title: '', updatedAtUnixMs: 0 });

it('sends an early message into the conversation that there is, and none where that is unknown', async () => {
  // Each listing uses up one entry: the first fails, the second names 'known', and a third would
  // find none left and give an empty list.
  const lists = [async () => Promise.reject(new Error('busy')), async () => [summary('known')]];
  const sessions = createAssistantSessions({
    client: {
      listAssistantSessions: async () => (await lists.shift()?.()) ?? [],
      createAssistantSession: async () => summary('new'),
    },
    chat: createConversation({
      sessionId: null,
      projectId: 'p',
      rules: sessionChatRules,
      readPage: async () => ({ messages: [] }),
      getPendingApprovals: async () => [],
      onHistoryFailure: () => {},
    }),
    isConnected: atom(true),
    tellUnread: () => {},
    keepSessions: () => {},
  });
  // The second call starts only after the first has ended. A 'new' in the first place would mean
  // that a failed listing was taken for an empty one.
  expect([await sessions.ensureSession(), await sessions.ensureSession()]).toEqual([null, 'known']);
});
