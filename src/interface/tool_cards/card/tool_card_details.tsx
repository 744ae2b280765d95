/*
 * Draws the body of an opened tool card: the output, the error, the input or, when there is none
 * of these, a short placeholder. ToolCardDetails has readToolDetails turn the part into these
 * values and then only lays them out, so what to show and what to fold is settled there. Plain
 * output and input both go through Text, while an output with a diff goes to ToolDiffView instead.
 * Whether a folded input is open is state of the caller, which hears of changes through
 * onInputOpenChange.
 */
import { useStore } from '@nanostores/react';
import { ChevronDown } from 'lucide-react';
import { type ReactNode, useMemo } from 'react';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { mergeClasses } from '../../design/merge_classes';
import { ScrollBox } from '../../design/scroll_box';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { Markdown } from '../../rich_content/markdown/markdown';
import { appLocale } from '../../texts/active_locale';
import { useInLocale } from '../../texts/bilingual_text';
import { useMessages } from '../../texts/message_formatter';
import { isRequest } from '../description/tool_call_description';
import { ToolDiffView } from '../diff/tool_diff_view';
import { SearchSourceList } from '../search/search_source_list';
import { readToolDetails } from './tool_details';

interface ToolCardDetailsProps {
  part: ToolUiPart;
  /**
   * Counts only for a folded input; one shown in full has no toggle and ignores it.
   */
  isInputOpen: boolean;
  onInputOpenChange: (open: boolean) => void;
}

/** The input of a call and its result. Everything here is foreign text. */
export function ToolCardDetails({ part, isInputOpen, onInputOpenChange }: ToolCardDetailsProps) {
  const inLocale = useInLocale();
  const translate = useMessages();
  // The subscription redraws the card when the language changes, and as a dependency of the memo
  // below it makes readToolDetails run again for the same part. Without it, text worked out in the
  // former language would stay on screen.
  const locale = useStore(appLocale);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a command without output says so in the user's language
  const { output, errorText, input, placeholder } = useMemo(() => readToolDetails(part), [part, locale]);
  const inputCaption = translate('chat.toolInput');
  // Shared by the folded and the unfolded layout, of which at most one is drawn. The folded one
  // mounts it only while open, so a closed input costs no rendering. A null input leaves this
  // null.
  const inputText = input && <Text {...input} testId="tool-input-truncated" />;
  return (
    <div className="flex flex-col gap-item-gap rounded-lg border border-border-subtle bg-code-background p-card-pad-sm">
      {output && (
        <div className="flex flex-col gap-stack">
          <SearchSourceList sources={output.sources} />
          <Caption>{translate('chat.toolOutput')}</Caption>
          {output.diff ? (
            <ToolDiffView callId={part.toolCallId || part.id} model={output.diff} />
          ) : (
            <Text {...output} isAnswer={isRequest(part.type)} testId="tool-output-truncated" />
          )}
        </div>
      )}
      {errorText && (
        <ScrollBox
          className="whitespace-pre-wrap rounded-md bg-destructive/tint px-card-pad-sm py-control-tight font-sans text-destructive-text text-xs [overflow-wrap:anywhere]"
          data-testid="tool-error-alert"
        >
          {errorText}
        </ScrollBox>
      )}
      {input?.isFolded && (
        <Collapsible open={isInputOpen} onOpenChange={onInputOpenChange}>
          <CollapsibleTrigger
            child={({ props }) => (
              <button
                {...props}
                type="button"
                aria-label={inputCaption}
                className="flex items-center gap-stack self-start rounded-sm text-2xs text-muted-foreground hover:text-foreground"
                data-testid="tool-input-toggle"
              >
                {inputCaption}
                <ChevronDown
                  aria-hidden
                  className={mergeClasses('size-icon-2xs', isInputOpen && 'rotate-180')}
                />
              </button>
            )}
          />
          <CollapsibleContent instant>{isInputOpen && inputText}</CollapsibleContent>
        </Collapsible>
      )}
      {input && !input.isFolded && (
        <div className="flex flex-col gap-stack">
          <Caption>{inputCaption}</Caption>
          {inputText}
        </div>
      )}
      {placeholder && (
        <span className="text-2xs text-muted-foreground">
          {placeholder === 'running'
            ? inLocale({ zh: '正在执行中…', en: 'Running…' })
            : inLocale({ zh: '(无输出内容)', en: '(No output)' })}
        </span>
      )}
    </div>
  );
}

const Caption = ({ children }: { children: ReactNode }) => (
  <span className="text-2xs text-muted-foreground">{children}</span>
);

interface TextProps {
  text: string;
  /**
   * Says that the text was cut before it came here; Text itself only adds the note.
   */
  truncated: boolean;
  /** Written by an agent, not by a program. */
  isAnswer?: boolean;
  /**
   * Goes on the truncation note, not on the text, so nothing carries it when the text is whole.
   */
  testId: string;
}

/**
 * An agent's answer is rendered as Markdown with normal line wrapping, other text as it stands.
 */
function Text({ text, truncated, isAnswer, testId }: TextProps) {
  const translate = useMessages();
  return (
    <>
      {isAnswer ? (
        <ScrollBox className="whitespace-normal font-sans text-sm">
          <Markdown source={text} />
        </ScrollBox>
      ) : (
        <ScrollBox>{text}</ScrollBox>
      )}
      {truncated && (
        <span className="text-2xs text-muted-foreground" data-testid={testId}>
          … ({translate('chat.toolOutputTruncated')})
        </span>
      )}
    </>
  );
}
