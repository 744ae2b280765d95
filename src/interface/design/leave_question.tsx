import { type ReactNode, useState } from 'react';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import { ConfirmDialog } from './confirm_dialog';

interface DiscardQuestion {
  /** Does it at once where nothing would be lost. */
  request(action: () => void, warning: string): void;
  question: ReactNode;
}

/** Asks before something is done that takes away what is typed and not saved. */
export function useDiscardQuestion(hasChanges: () => boolean): DiscardQuestion {
  const t = useMessages();
  const [asked, setAsked] = useState({ isOpen: false, warning: '', action: () => {} });
  const close = () => setAsked((current) => ({ ...current, isOpen: false }));
  return {
    request: (action, warning) => (hasChanges() ? setAsked({ isOpen: true, warning, action }) : action()),
    question: (
      <ConfirmDialog
        open={asked.isOpen}
        title={t('settings.space.unsavedProviderTitle')}
        question={asked.warning}
        action={t('settings.space.unsavedProviderDiscard')}
        dismissal={t('settings.space.unsavedProviderStay')}
        testids={{ dialog: 'unsaved-changes', confirm: 'btn-discard-changes', cancel: 'btn-keep-editing' }}
        onConfirm={() => {
          close();
          asked.action();
        }}
        onClose={close}
      />
    ),
  };
}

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
  const inLocale = useInLocale();
  const usualWarning = inLocale({
    zh: '填写的内容尚未保存，离开后将丢失。',
    en: 'What you have entered isn’t saved. It will be lost if you leave.',
  });
  const { request, question } = useDiscardQuestion(hasChanges);
  return { requestLeave: () => request(leave, warning ?? usualWarning), question };
}
