import { useStore } from '@nanostores/react';
import { type ReactNode, useRef, useState } from 'react';
import { useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import { ConfirmDialog } from './confirm_dialog';
import { type UnsavedWork, unsavedWork } from './unsaved_work';
import { useUnsavedWork } from './use_unsaved_work';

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

interface LeaveQuestionOptions extends Omit<UnsavedWork, 'area'> {
  leave(): void;
  /** Only `leave` itself would take it away, not the end of the page. */
  isKept?: boolean;
  /** The question where the usual words don't say all. */
  warning?: string;
}

interface LeaveQuestion {
  /** Leaves at once where nothing would be lost. */
  requestLeave(): void;
  question: ReactNode;
}

/** Asks before a form is left with changes that aren't saved, also when the whole window is about to leave it. */
export function useLeaveQuestion({
  leave,
  isKept = false,
  warning,
  ...work
}: LeaveQuestionOptions): LeaveQuestion {
  useUnsavedWork({ ...work, hasChanges: () => !isKept && work.hasChanges() });
  const inLocale = useInLocale();
  const usualWarning = inLocale({
    zh: '填写的内容尚未保存，离开后将丢失。',
    en: 'What you have entered isn’t saved. It will be lost if you leave.',
  });
  const { request, question } = useDiscardQuestion(work.hasChanges);
  return { requestLeave: () => request(leave, warning ?? usualWarning), question };
}

/** The same for all that the window itself would take away, in one question. */
export function UnsavedWorkDialog() {
  const t = useMessages();
  const inLocale = useInLocale();
  const asked = useStore(unsavedWork.question);
  const last = useRef(asked);
  if (asked) last.current = asked;
  const { names = [], endsWork = false, areDownloads = false } = last.current ?? {};
  const words = () => {
    if (areDownloads)
      return {
        title: inLocale({ zh: '仍有文件在下载', en: 'Files are still being downloaded' }),
        question: inLocale({
          zh: '现在结束，以下文件不会保存：',
          en: 'If you end now, these won’t be saved:',
        }),
        action: inLocale({ zh: '仍要结束', en: 'End anyway' }),
        dismissal: inLocale({ zh: '继续下载', en: 'Go on downloading' }),
      };
    if (names.length > 0)
      return {
        title: t('settings.space.unsavedProviderTitle'),
        question: inLocale({
          zh: '以下内容尚未保存，离开后将丢失：',
          en: 'This isn’t saved and will be lost if you leave:',
        }),
        action: t('settings.space.unsavedProviderDiscard'),
        dismissal: t('settings.space.unsavedProviderStay'),
      };
    return {
      title: inLocale({ zh: '智能体仍在工作', en: 'Agents are still at work' }),
      question: inLocale({
        zh: '现在结束会中断它们正在做的事。',
        en: 'Ending now cuts off what they are doing.',
      }),
      action: inLocale({ zh: '仍要结束', en: 'End anyway' }),
      dismissal: inLocale({ zh: '让它们继续', en: 'Let them finish' }),
    };
  };
  return (
    <ConfirmDialog
      open={asked !== null}
      {...words()}
      testids={{ dialog: 'unsaved-work', confirm: 'btn-discard-work', cancel: 'btn-keep-work' }}
      onConfirm={() => asked?.answer(true)}
      onClose={() => asked?.answer(false)}
    >
      {names.length > 0 && (
        <ul className="flex max-h-empty-sm list-disc flex-col gap-stack overflow-y-auto break-words pl-section text-sm">
          {names.map((name) => (
            <li key={name}>{name}</li>
          ))}
          {endsWork && (
            <li>{inLocale({ zh: '智能体正在进行的工作', en: 'What agents are working on now' })}</li>
          )}
        </ul>
      )}
    </ConfirmDialog>
  );
}
