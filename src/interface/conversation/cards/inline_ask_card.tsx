/*
 * Shows a question with its options as buttons and, where the question allows it, a field for an
 * answer in the user's own words. Both ways end in `submit`, which keeps the answer under the
 * call's id and announces it as an event on `window`; nothing in the card sends a message itself.
 * The kept answer comes back as `chosen` and marks the option whose label equals it.
 */
import type { KeyboardEvent } from 'react';
import { Badge } from '../../design/badge';
import { useKeptText } from '../../design/collapsible/kept_state';
import { Input } from '../../design/input';
import { useReadingTime } from '../../design/reading_time';
import type { InlineAsk } from '../../messages/tools/inline_ask';
import { ShownText } from '../../rich_content/shown_text';
import { useUnsavedText } from '../../stores/unsaved_texts';
import { useInLocale } from '../../texts/bilingual_text';
import { foldBlankLines, showControls, showName } from '../../texts/visible_controls';
import './inline_ask.css';

/**
 * A listener has to wait for this very name on `window`; the answer, the question and the session
 * are in the event's `detail`.
 */
export const ASK_ANSWER_EVENT = 'tessarin:inline-ask-submit';

interface InlineAskCardProps {
  /** The call's that asks. */
  id: string;
  ask: InlineAsk;
  sessionId?: string;
}

/**
 * For display alone: the event carries the question as it came.
 */
const showQuestion = (text: string): string => foldBlankLines(showControls(text));
/** An answer is sent as the user's own words: all that is in it shows. */
const showAnswer = (text: string): string => showName(foldBlankLines(text));

/** A question of the agent. The screen sends the answer on as the user's next message. */
export function InlineAskCard({ id, ask, sessionId }: InlineAskCardProps) {
  const inLocale = useInLocale();
  // The answer given and the draft still being typed share a key but live in different stores, so
  // neither overwrites the other.
  const [chosen, setChosen] = useKeptText(`answer:${id}`, undefined);
  const [written, setWritten] = useUnsavedText(`answer:${id}`, '');
  const { question, options, allowCustom } = ask;
  // Options stay disabled until `isReadable`, and a press that `isHasty` reports is dropped
  // without an answer.
  const { isReadable, isHasty, area } = useReadingTime();
  const submit = (answer: string) => {
    // Marked first, because `dispatchEvent` runs its listeners before it returns. A typed answer
    // that equals no label marks no option.
    setChosen(answer);
    const detail = { answer, question, sessionId };
    window.dispatchEvent(new CustomEvent(ASK_ANSWER_EVENT, { detail, cancelable: true }));
  };
  const submitText = (event: KeyboardEvent<HTMLInputElement>) => {
    const answer = written.trim();
    // While an input method composes, Enter confirms its characters and must not send them. A text
    // of spaces trims to '' and stays in the field.
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || answer === '') return;
    // Without this the kept draft would fill the field again, and a second Enter would repeat the
    // answer.
    setWritten('');
    submit(answer);
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no part of a form.
    <div role="group" className="inline-ask" data-testid="inline-ask-card" aria-label={question} {...area}>
      <header>
        <Badge size="2xs" variant="info">
          {inLocale({ zh: '待确认', en: 'Question' })}
        </Badge>
        <span>
          <ShownText text={question} show={showQuestion} />
        </span>
      </header>
      {options.map(({ label, description }, index) => (
        <button
          key={`${index}:${label}`}
          type="button"
          data-testid={`inline-ask-option-${index}`}
          aria-pressed={label === chosen}
          disabled={!isReadable}
          onClick={(event) => isHasty(event) || submit(label)}
        >
          <span>
            <ShownText text={label} show={showAnswer} />
            {label === chosen && inLocale({ zh: ' ✓ 已选', en: ' ✓ Chosen' })}
          </span>
          {description && (
            <small>
              <ShownText text={description} show={showAnswer} />
            </small>
          )}
        </button>
      ))}
      {allowCustom && (
        <Input
          size="xs"
          data-testid="inline-ask-custom-input"
          aria-label={inLocale({ zh: '输入自定义要求', en: 'Your own answer' })}
          placeholder={inLocale({
            zh: '或输入自定义要求，按 Enter 发送…',
            en: 'Or write your own answer and press Enter…',
          })}
          value={written}
          onValueChange={setWritten}
          onKeyDown={submitText}
        />
      )}
    </div>
  );
}
