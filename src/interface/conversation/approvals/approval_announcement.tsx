import { toolDisplayName } from '../../messages/names/tool_names';
import type { ToolApprovalPart } from '../../messages/records/chat_message';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';

interface ApprovalAnnouncementProps {
  part: ToolApprovalPart | undefined;
  /** Who waits for the user's word. */
  speaker: string;
}

/** Tells those who hear the screen what waits for their word. It has to be there before that. */
export function ApprovalAnnouncement({ part, speaker }: ApprovalAnnouncementProps) {
  const inLocale = useInLocale();
  const translate = useMessages();
  const tool = toolDisplayName(part?.name ?? '', translate);
  const question = translate('chat.approvalBody', { name: inLocale({ zh: `「${tool}」`, en: tool }) });
  return (
    <p role="status" className="sr-only" data-testid="approval-announcement">
      {/* The next question may have the same words. */}
      {part && (
        <span key={part.id}>
          {inLocale({
            zh: `${speaker}等待审批：${question}`,
            en: `${speaker} waits for your approval: ${question}`,
          })}
        </span>
      )}
    </p>
  );
}
