import { Button } from '../../design/button';
import { useWorkTexts } from '../work_texts';

interface ReadOnlyFootProps {
  /** Whose conversation it is. */
  isLead?: boolean;
  onOpenLeadChat(): void;
}

/** Why one can't write here, and where one can. */
export function ReadOnlyFoot({ isLead = false, onOpenLeadChat }: ReadOnlyFootProps) {
  const texts = useWorkTexts();
  return (
    <p className="member-chat-foot" data-testid="member-chat-read-only">
      {isLead ? texts.leadSessionHint : texts.memberHint}
      <Button variant="outline" size="xs" onClick={onOpenLeadChat}>
        {texts.writeToLead}
      </Button>
    </p>
  );
}
