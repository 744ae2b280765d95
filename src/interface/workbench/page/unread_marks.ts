import { computed, type ReadableAtom } from 'nanostores';
import type { Team } from '../../../shared/api/team_records';
import type { WorkView } from '../../groups/work_view';
import type { ChatMessage } from '../../messages/records/chat_message';
import { findQuestion, isAnswer } from '../../messages/records/message_reading';
import type { projectUnreadStore } from '../../stores/project_unread_store';
import type { windowNews } from '../../stores/window_news';
import type { GroupLiveStore } from '../../team_store/group_live_store';
import { leadOf, PRINCIPAL } from '../../team_store/group_state';

/** Still being written: no answer yet, unless it waits for one of the user's. */
const RUNNING = '…';

/**
 * By which unread marks tell what the user has seen; empty when there is no answer. An answer keeps its turn, also where
 * it is known under another id later.
 */
function markOf(answer: ChatMessage | undefined): string {
  if (!answer) return '';
  const question = findQuestion(answer);
  const suffix = question ? `?${question.approvalId}` : answer.status === 'streaming' ? RUNNING : '';
  return (answer.turnId || answer.id) + suffix;
}

/** The lead's conversation goes by the member's own name as well: somebody else may lead the group tomorrow. */
function namesOf(lane: string, team: Team | null): string[] {
  const lead = lane === PRINCIPAL && leadOf(team);
  return lead ? [lane, lead.id] : [lane];
}

interface Surroundings {
  store: Pick<GroupLiveStore, 'agentMessages' | 'ownerOf'>;
  unread: typeof projectUnreadStore;
  /** Between the windows. */
  news: Pick<typeof windowNews, 'tellGroupSeen' | 'onGroupSeen'>;
  view: ReadableAtom<WorkView>;
  selectedTeam: ReadableAtom<Team | null>;
  /** The page is in sight. */
  isShown: ReadableAtom<boolean>;
  /** The selected group has an unread answer from before the window knew of its conversation. */
  onFoundUnread(): void;
}

/** Marks the conversations of the selected group in which someone has answered since the user last looked at them. */
export function followUnreadMarks(surroundings: Surroundings): () => void {
  const { store, unread, news, view, selectedTeam, isShown } = surroundings;
  const knownLanes = new Set<string>();

  /** Whose conversation is on the screen. */
  function laneOf({ isDetail, tab, conversation }: WorkView): string | undefined {
    if (!isDetail || tab !== 'conversation') return undefined;
    if (conversation.type === 'principal') return PRINCIPAL;
    if (conversation.type === 'agent') return conversation.memberId;
    const { sessionId, memberId, role } = conversation.session;
    return store.ownerOf(sessionId) ?? (role === 'main' ? memberId : undefined);
  }

  /** Nobody can look any more at what a member has said who is gone. */
  const isIn = (team: Team | null, lane: string) =>
    lane === PRINCIPAL || !team?.members || team.members.some(({ id }) => id === lane);

  const mark = (current: WorkView, isInSight: boolean, team: Team | null, isSeenElsewhere = false) => {
    const { teamId, isDetail, tab } = current;
    if (!teamId) return;
    if (isInSight && isDetail && tab === 'conversation' && unread.teamUnread(teamId)) {
      unread.markTeamSeen(teamId);
      news.tellGroupSeen(teamId);
    }
    const shownLane = isInSight ? laneOf(current) : undefined;
    for (const [lane, messages] of Object.entries(store.agentMessages.get())) {
      const answer = messages?.findLast(isAnswer);
      const answerMark = markOf(answer);
      const isFound = answer !== undefined && !knownLanes.has(`${teamId}:${lane}`);
      if (isFound) knownLanes.add(`${teamId}:${lane}`);
      const isSeen = lane === shownLane;
      // Two windows that show the same conversation would answer each other's marks for ever.
      if (isSeen && isSeenElsewhere) continue;
      const names = namesOf(lane, team);
      if (isSeen || !names.some((name) => unread.hasSeen(teamId, name))) {
        for (const name of names) unread.markSeen(teamId, name, answerMark);
      }
      // Until it is there, the one before stays as unread as it was.
      if (answerMark.endsWith(RUNNING) && !isSeen) continue;
      // Earlier versions have kept the id.
      const isKnown = names.some((name) => [answerMark, answer?.id].includes(unread.seenId(teamId, name)));
      const isUnread = answerMark !== '' && !isKnown && isIn(team, lane);
      unread.setMemberUnread(teamId, lane, isUnread);
      if (isUnread && isFound) surroundings.onFoundUnread();
    }
  };
  const stopMarking = computed(
    [view, isShown, selectedTeam, store.agentMessages],
    (...changed) => changed,
  ).subscribe(([currentView, isInSight, team]) => mark(currentView, isInSight, team));
  const removals = [
    stopMarking,
    unread.seenElsewhere.listen(() => mark(view.get(), isShown.get(), selectedTeam.get(), true)),
    news.onGroupSeen(unread.markTeamSeen),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
