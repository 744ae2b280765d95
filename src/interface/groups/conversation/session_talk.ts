import { RELAYED_REQUEST_PREFIX } from '../../../shared/api/sessions/types';
import { steerChat, stopChat } from '../../data/chat_operations';
import { handFocusTo } from '../../design/focus_handover';
import { formatErrorMessage, notify, toastError } from '../../design/notify';
import { joinTextParts } from '../../messages/history/inbound_text';
import type { ChatMessage } from '../../messages/records/chat_message';
import { activeRoute } from '../../navigation/active_route';
import type { Conversation } from '../../session_chat/conversation';
import { followPageAnswers } from '../../session_chat/page_answers';
import { inLocale } from '../../texts/bilingual_text';

/** For a session without a field to write in: the user can stop its turn and answer its questions. */
export function createSessionTalk(conversation: Conversation, sessionId: string, projectId: string) {
  /** Goes into the running turn, or begins one. */
  async function answer(text: string): Promise<void> {
    try {
      await steerChat({ sessionId, projectId, steerContent: text });
    } catch (error) {
      const reason = formatErrorMessage(error);
      // The card has let go of the words.
      notify.error(
        inLocale({ zh: `回答“${text}”未能送达：${reason}`, en: `“${text}” was not sent: ${reason}` }),
      );
    }
    conversation.history.loadSoon();
  }

  return {
    /** Says once more what got no answer, in the words of whoever has said it. */
    retry({ id }: ChatMessage): void {
      const asked = conversation.messages.get().find((message) => message.id === id);
      if (asked)
        void answer(joinTextParts(asked)).then(() => handFocusTo('member-chat-stop', 'write-to-lead'));
    },

    async stop(): Promise<void> {
      await stopChat(RELAYED_REQUEST_PREFIX + sessionId).catch(toastError);
      await conversation.history.load();
    },

    followAnswers: (): (() => void) =>
      followPageAnswers({
        hasSession: (id) => id === sessionId,
        isShown: () => activeRoute.isRouteActive('work'),
        onAnswer: (text) => void answer(text),
      }),
  };
}
