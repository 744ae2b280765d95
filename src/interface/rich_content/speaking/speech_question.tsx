/*
 * Shows the open question of `speaking` as a dialog and passes the user's decision back. The
 * answer settles the promise that `speakForUser` waits for, which then clears the question and so
 * closes the dialog.
 */
import { useStore } from '@nanostores/react';
import { useRef } from 'react';
import { ConfirmDialog } from '../../design/confirm_dialog';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { foldBlankLines, showControls } from '../../texts/visible_controls';
import { ShownText } from '../shown_text';
import { speaking } from './speak_for_user';

/**
 * Defined outside the component so that it stays the same function between renders; otherwise the
 * memo of `ShownText` would look through the text again each time.
 */
const showWords = (text: string): string => foldBlankLines(showControls(text));

/** Asks before anything but the user says something in the user's name. */
export function SpeechQuestion() {
  const t = useMessages();
  const inLocale = useInLocale();
  // Closing counts as a no. If a close follows a confirmation, its answer changes nothing, since a
  // promise settles once.
  const asked = useStore(speaking.question);
  // Keeps the last question after the store has gone back to null, so the paragraph still has its
  // words when `open` turns false.
  const last = useRef(asked);
  if (asked) last.current = asked;
  return (
    <ConfirmDialog
      open={asked !== null}
      title={inLocale({ zh: '以你的名义发送这段话？', en: 'Say this in your name?' })}
      question={inLocale({
        zh: '这不是你写的。它会作为你的消息发送到当前会话，其中的 @ 可能附上文件。',
        en: 'You didn’t write it. It goes into this conversation as your message, and an @ in it can attach a file.',
      })}
      action={t('chat.send')}
      isUncalled
      isDestructive={false}
      testids={{ dialog: 'speech-question', confirm: 'speech-send', cancel: 'speech-refuse' }}
      onConfirm={() => asked?.answer(true)}
      onClose={() => asked?.answer(false)}
    >
      <p
        // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no pointer scrolls through it, too.
        tabIndex={0}
        data-testid="speech-text"
        className="max-h-empty select-text overflow-y-auto whitespace-pre-wrap break-words rounded-md border border-border-subtle p-card-pad-sm text-sm"
      >
        <ShownText text={last.current?.text ?? ''} show={showWords} />
      </p>
    </ConfirmDialog>
  );
}
