import { Square } from 'lucide-react';
import { Button } from '../../design/button';
import { handFocusTo } from '../../design/focus_handover';
import { useMessages } from '../../texts/message_formatter';
import { useWorkTexts } from '../work_texts';

interface ReadOnlyFootProps {
  /** Whose conversation it is. */
  isLead?: boolean;
  onOpenLeadChat(): void;
  /** While something goes on there. */
  onStop?(): Promise<unknown>;
}

/** Why one can't write here, and where one can. */
export function ReadOnlyFoot({ isLead = false, onOpenLeadChat, onStop }: ReadOnlyFootProps) {
  const texts = useWorkTexts();
  const t = useMessages();
  return (
    <div className="member-chat-foot" data-testid="member-chat-read-only">
      {isLead ? texts.leadSessionHint : texts.memberHint}
      <Button variant="outline" size="xs" testid="write-to-lead" onClick={onOpenLeadChat}>
        {texts.writeToLead}
      </Button>
      {onStop && (
        <Button
          variant="outline"
          size="xs"
          testid="member-chat-stop"
          onClick={() => void onStop().finally(() => handFocusTo('write-to-lead'))}
        >
          <Square aria-hidden className="size-icon-2xs fill-current" />
          {t('chat.stop')}
        </Button>
      )}
    </div>
  );
}
