import { Button } from '../../design/button';
import { useWorkTexts } from '../work_texts';

/** Why one can't write to a member, and where one can. */
export function ReadOnlyFoot({ onOpenLeadChat }: { onOpenLeadChat(): void }) {
  const texts = useWorkTexts();
  return (
    <p className="member-chat-foot" data-testid="member-chat-read-only">
      {texts.memberHint}
      <Button variant="outline" size="xs" onClick={onOpenLeadChat}>
        {texts.writeToLead}
      </Button>
    </p>
  );
}
