import { useStore } from '@nanostores/react';
import type { TeamAgentSession } from '../../../shared/api/team_records';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { projectUnreadStore } from '../../stores/project_unread_store';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { sessionLists } from '../../team_store/session_lists';
import { foldBlankLines, showControls, showName } from '../../texts/visible_controls';
import { memberAsks } from '../member_questions';
import type { MemberChatProps } from '../rail/conversation_panels';
import { useWorkTexts } from '../work_texts';
import { findMemberOf } from '../work_view';

interface Asking {
  key: string;
  name: string;
  text: string;
  open(): void;
}

/** Questions in conversations of which neither the lead's messages nor the member's question above them tells. */
function useOtherQuestions({ team, onOpenMember, onOpenSession }: OtherQuestionsProps): Asking[] {
  const texts = useWorkTexts();
  const agents = useStore(groupLiveStore.agents);
  const asks = useStore(memberAsks);
  const pages = useStore(groupLiveStore.paginationByOwner);
  const waiting = useStore(projectUnreadStore.waitingSessions);
  const sessions = useStore(sessionLists.of(team.id).known).value ?? [];
  const present = new Set(Object.values(pages).map((page) => page?.sessionId));
  const nameOf = ({ memberId = '', agentId = '' }: TeamAgentSession) => {
    const member = findMemberOf(team, memberId) ?? findMemberOf(team, agentId);
    return agents[member?.isLead ? PRINCIPAL : (member?.id ?? '')]?.name || texts.agent;
  };
  return [
    ...(team.members ?? []).flatMap((member) => {
      const text = member.isLead ? undefined : asks[member.id];
      const name = agents[member.id]?.name || texts.agent;
      return text ? { key: member.id, name, text, open: () => onOpenMember(member) } : [];
    }),
    ...sessions
      .filter(({ sessionId }) => sessionId in waiting && !present.has(sessionId))
      .map((session) => ({
        key: session.sessionId,
        name: nameOf(session),
        text: texts.asksIn(session.title ?? ''),
        open: () => onOpenSession(session),
      })),
  ];
}

type OtherQuestionsProps = Pick<MemberChatProps, 'team' | 'onOpenMember' | 'onOpenSession'>;

/** Shows the user in the lead's conversation who else waits for an answer, with the way there. */
export function OtherQuestions(props: OtherQuestionsProps) {
  const texts = useWorkTexts();
  const questions = useOtherQuestions(props);
  if (questions.length === 0) return null;
  return (
    <ul className="member-question other-questions" data-testid="other-questions">
      {questions.map(({ key, name, text, open }) => (
        <li key={key}>
          <strong>{showName(name)}</strong>
          <span className="min-w-none flex-1 truncate">{foldBlankLines(showControls(text))}</span>
          <Button
            variant="outline"
            size="xs"
            onClick={() => {
              open();
              handFocusTo('session-back-to-channel');
            }}
          >
            {texts.seeQuestion}
          </Button>
        </li>
      ))}
    </ul>
  );
}
