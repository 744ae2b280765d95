import type { ChatMessage } from '../../messages/records/chat_message';
import type { Messages } from '../../messages/records/message_reading';

/** What a turn has told beside its answer, such as that another model goes on; the daemon doesn't store it. */
export const isTurnNotice = ({ role, systemKind }: ChatMessage): boolean =>
  role === 'system' && systemKind !== 'task';

/** The conversation with each notice at the end of its turn, as far as that is loaded. */
export function withTurnNotices(messages: Messages, notices: Messages): Messages {
  return notices.reduce((shown, notice) => {
    const last = shown.findLastIndex(({ turnId }) => turnId === notice.turnId);
    return last < 0 ? shown : shown.toSpliced(last + 1, 0, notice);
  }, messages);
}
