import { computed, type ReadableAtom } from 'nanostores';
import type { WorkView } from '../../groups/work_view';
import type { ChatMessage } from '../../messages/records/chat_message';
import { findQuestion, isAnswer, type Messages } from '../../messages/records/message_reading';
import type { projectUnreadStore } from '../../stores/project_unread_store';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';

/** The last answer, by which unread marks tell what the user has seen; empty when there is none. */
function lastAnswerMark(messages: Messages): string {
  // What is still being written is no answer yet, unless it waits for one of the user's.
  const isSaid = (message: ChatMessage) => message.status !== 'streaming' || findQuestion(message);
  const answer = messages.findLast((message) => isAnswer(message) && isSaid(message));
  const question = answer && findQuestion(answer);
  return answer ? answer.id + (question ? `?${question.approvalId}` : '') : '';
}

interface Surroundings {
  store: Pick<GroupLiveStore, 'agentMessages'>;
  unread: typeof projectUnreadStore;
  view: ReadableAtom<WorkView>;
  /** The page is in sight. */
  isShown: ReadableAtom<boolean>;
}

/**
 * Marks the conversations of the selected group in which someone has answered since the user last looked. Who has the
 * group's conversations before him sees what its members do; the lead's answers he has to open.
 */
export function followUnreadMarks({ store, unread, view, isShown }: Surroundings): () => void {
  const mark = ({ isDetail, teamId, tab, conversation }: WorkView, isInSight: boolean) => {
    if (!teamId) return;
    const isGroupSeen = isInSight && isDetail && tab === 'conversation';
    if (isGroupSeen) unread.markTeamSeen(teamId);
    for (const [lane, messages] of Object.entries(store.agentMessages.get())) {
      const answerId = lastAnswerMark(messages ?? []);
      const isSeen = isGroupSeen && (lane !== PRINCIPAL || conversation.type === 'principal');
      if (answerId && (isSeen || !unread.hasSeen(teamId, lane))) unread.markSeen(teamId, lane, answerId);
      unread.setMemberUnread(teamId, lane, answerId !== '' && unread.seenId(teamId, lane) !== answerId);
    }
  };
  return computed([view, isShown, store.agentMessages], (...changed) => changed).subscribe(
    ([currentView, isInSight]) => mark(currentView, isInSight),
  );
}
