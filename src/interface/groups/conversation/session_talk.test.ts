import { expect, it } from 'vitest';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { groupChatRules } from '../../messages/stream/conversation_rules';
import { createConversation } from '../../session_chat/conversation';
import { pageEvents } from '../../stores/page_events';
import { createSessionTalk } from './session_talk';

it('sends an answer that is given on a card to the session that has asked, once for all screens', () => {
  const { calls } = scriptBridge({ steerChat: async () => ({ success: true }) });
  const open = (sessionId: string) => {
    const conversation = createConversation({
      ...{ sessionId, projectId: 'moe', rules: groupChatRules, getPendingApprovals: async () => [] },
      readPage: async () => ({ messages: [], hasMore: false, nextCursor: null }),
      onHistoryRead() {},
      onHistoryFailure() {},
    });
    return createSessionTalk(conversation, sessionId, 'moe').followAnswers();
  };
  const removals = ['colours', 'colours', 'another'].map(open);
  const detail = { answer: 'Red', question: 'Which colour?', sessionId: 'colours' };
  pageEvents.dispatchEvent(new CustomEvent('tessarin:inline-ask-submit', { detail, cancelable: true }));
  for (const remove of removals) remove();
  expect(calls).toEqual([['steerChat', { sessionId: 'colours', projectId: 'moe', steerContent: 'Red' }]]);
});
