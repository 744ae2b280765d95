import { type ReactNode, useState } from 'react';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import { ConfirmDialog } from './confirm_dialog';

interface LeaveQuestion {
  /** Leaves at once where nothing would be lost. */
  requestLeave(): void;
  question: ReactNode;
}

/** Asks before a form is left with changes that aren't saved. */
export function useLeaveQuestion(
  hasChanges: () => boolean,
  leave: () => void,
  warning?: string,
): LeaveQuestion {
  const t = useMessages();
  const inLocale = useInLocale();
  const [isAsking, setAsking] = useState(false);
  const usualWarning = inLocale({
    zh: '填写的内容尚未保存，离开后将丢失。',
    en: 'What you have entered isn’t saved. It will be lost if you leave.',
  });
  return {
    requestLeave: () => (hasChanges() ? setAsking(true) : leave()),
    question: (
      <ConfirmDialog
        open={isAsking}
        title={t('settings.space.unsavedProviderTitle')}
        question={warning ?? usualWarning}
        action={t('settings.space.unsavedProviderDiscard')}
        dismissal={t('settings.space.unsavedProviderStay')}
        testids={{ dialog: 'unsaved-changes', confirm: 'btn-discard-changes', cancel: 'btn-keep-editing' }}
        onConfirm={() => {
          setAsking(false);
          leave();
        }}
        onClose={() => setAsking(false)}
      />
    ),
  };
}
