import { type ReactNode, useState } from 'react';
import { ConfirmDialog } from '../design/confirm_dialog';
import { useMessages } from '../texts/message_formatter';

interface LeaveQuestion {
  /** Leaves at once where nothing would be lost. */
  requestLeave(): void;
  question: ReactNode;
}

/** Asks before a form is left with changes that aren't saved: those of a provider, unless the warning says else. */
export function useLeaveQuestion(
  hasChanges: () => boolean,
  leave: () => void,
  warning?: string,
): LeaveQuestion {
  const t = useMessages();
  const [isAsking, setAsking] = useState(false);
  return {
    requestLeave: () => (hasChanges() ? setAsking(true) : leave()),
    question: (
      <ConfirmDialog
        open={isAsking}
        title={t('settings.space.unsavedProviderTitle')}
        question={warning ?? t('settings.space.unsavedProviderBody')}
        action={t('settings.space.unsavedProviderDiscard')}
        dismissal={t('settings.space.unsavedProviderStay')}
        testids={{ dialog: 'unsaved-provider', confirm: 'btn-discard-provider', cancel: 'btn-keep-provider' }}
        onConfirm={() => {
          setAsking(false);
          leave();
        }}
        onClose={() => setAsking(false)}
      />
    ),
  };
}
