/*
 * Shows the first open question of a member above the lead's composer and counts the others. The
 * questions come from the memberQuestions store, keyed by owner, and the lead's own is left out. A
 * decision goes through groupLiveStore to the session that asked; as the store drops an answered
 * question, the next one moves up.
 */
import { useStore } from '@nanostores/react';
import { ApprovalAnnouncement } from '../../conversation/approvals/approval_announcement';
import { ToolApprovalCard } from '../../conversation/approvals/tool_approval_card';
import { Button } from '../../design/button';
import { groupLiveStore } from '../../team_store/group_live_store';
import { PRINCIPAL } from '../../team_store/group_state';
import { useOwner } from '../../team_store/use_owner';
import { MemberAvatar } from '../member_avatar';
import { memberQuestions } from '../member_questions';
import type { MemberChatProps } from '../rail/conversation_panels';
import { useWorkTexts } from '../work_texts';

type MemberQuestionProps = Pick<MemberChatProps, 'team' | 'spaceId' | 'onOpenMember'>;

/** Members' questions, one at a time, in the lead's conversation: nobody would look for them elsewhere. */
export function MemberQuestion({ team, spaceId, onOpenMember }: MemberQuestionProps) {
  const texts = useWorkTexts();
  const questions = Object.entries(useStore(memberQuestions)).filter(([ownerKey]) => ownerKey !== PRINCIPAL);
  // Without a question the key is empty and the part undefined, so the hooks below still run on
  // each render.
  const [memberId = '', part] = questions[0] ?? [];
  const member = useOwner(groupLiveStore.agents, memberId);
  const name = member?.name || texts.agent;
  // Part of both results, so it is also drawn when no question is open.
  const announcement = <ApprovalAnnouncement part={part} speaker={name} />;
  if (!part) return announcement;
  const open = () => {
    // A question can name an owner who isn't among the team's members; the click then does
    // nothing.
    const found = team.members?.find(({ id }) => id === memberId);
    if (found) onOpenMember(found);
  };
  // With three members asking, one card is shown and this is 2; with a single one it is 0 and the
  // count is hidden.
  const others = questions.length - 1;
  // The card is keyed by approvalId, so the next question doesn't inherit what was entered for the
  // last. The part's own session is preferred for the decision, and the member's active one is the
  // fallback.
  return (
    <>
      {announcement}
      <section className="member-question" data-testid="member-question">
        <header>
          <MemberAvatar agentId={member?.id} spaceId={spaceId} avatar={member?.avatar} name={name} />
          <Button variant="ghost" size="xs" title={texts.openMember(name)} onClick={open}>
            {name}
          </Button>
          {others > 0 && <span>{texts.moreQuestions(others)}</span>}
        </header>
        <ToolApprovalCard
          key={part.approvalId}
          part={part}
          onDecision={(decision) =>
            groupLiveStore.resolveToolApproval(
              part.sessionId || groupLiveStore.activeSessionIdFor(memberId),
              decision,
            )
          }
        />
      </section>
    </>
  );
}
