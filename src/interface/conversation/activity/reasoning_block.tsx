/*
 * Shows one thought as a collapsible block whose label tells whether it is still being written or
 * how long it took. Whether it is open follows the stream until the user toggles it; from then on
 * the kept choice decides. The text is rendered in a scroller of its own, which follows the newest
 * lines during the stream unless the reader has scrolled up.
 */
import { ChevronDown, Lightbulb } from 'lucide-react';
import { useLayoutEffect, useRef, useState } from 'react';
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from '../../design/collapsible/collapsible';
import { useKeptFlag } from '../../design/collapsible/kept_state';
import { toggleWithScrollAnchor } from '../../design/collapsible/scroll_anchor';
import { mergeClasses } from '../../design/merge_classes';
import { useMessages } from '../../texts/message_formatter';
import './activity.css';

/** Scrolled up this far, the reader wants to stay there. */
const AWAY_DISTANCE = 16;

interface ReasoningBlockProps {
  /** The part's. */
  id: string;
  text: string;
  isStreaming: boolean;
  durationMs?: number;
}

/**
 * At least one second, so 400 ms reads as 1 and 2600 ms as 3.
 */
const toSeconds = (durationMs: number) => Math.max(1, Math.round(durationMs / 1000));

/** The agent's thoughts: open while they are being written, until the user decides. */
export function ReasoningBlock({ id, text, isStreaming, durationMs = 0 }: ReasoningBlockProps) {
  const translate = useMessages();
  const block = useRef<HTMLDivElement>(null);
  const [choice, setChoice] = useKeptFlag(`thought:${id}`, undefined);
  // An undefined choice means the user hasn't decided; a stored false keeps the block closed even
  // during the stream.
  const isOpen = choice ?? isStreaming;
  const [wasOpen, setWasOpen] = useState(isOpen);
  // Set during rendering, which React repeats at once; the check on wasOpen prevents a loop. It
  // never goes back to false, so the text stays mounted after closing, while a block that was
  // never open doesn't render it.
  if (isOpen && !wasOpen) setWasOpen(true);

  const label = () => {
    if (isStreaming) return translate('chat.reasoningStreaming');
    return durationMs > 0
      ? translate('chat.reasoningDuration', { seconds: toSeconds(durationMs) })
      : translate('chat.reasoning');
  };
  return (
    <div ref={block} data-testid="assistant-reasoning-block" data-state={isOpen ? 'open' : 'closed'}>
      <Collapsible
        open={isOpen}
        onOpenChange={(open) => toggleWithScrollAnchor(block.current, () => setChoice(open))}
      >
        <CollapsibleTrigger
          child={({ props }) => (
            <button {...props} type="button" className="activity-trigger" data-testid="reasoning-trigger">
              <Lightbulb aria-hidden />
              <span
                className={mergeClasses(isStreaming && 'stream-text-shimmer')}
                data-testid="reasoning-trigger-label"
              >
                {label()}
              </span>
              <ChevronDown aria-hidden />
            </button>
          )}
        />
        <CollapsibleContent>
          {wasOpen && <ReasoningText text={text} isStreaming={isStreaming} />}
        </CollapsibleContent>
      </Collapsible>
    </div>
  );
}

/** While it grows, a low window on its last lines. */
function ReasoningText({ text, isStreaming }: { text: string; isStreaming: boolean }) {
  const scroller = useRef<HTMLDivElement>(null);
  // A ref, since scrolling needs no new rendering and the effect reads it only when the text
  // changes.
  const isAway = useRef(false);

  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the text.
  useLayoutEffect(() => {
    if (isStreaming && !isAway.current) scroller.current?.scrollTo({ top: scroller.current.scrollHeight });
  }, [text, isStreaming]);

  return (
    <div
      ref={scroller}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to reach what scrolls.
      tabIndex={0}
      className="reasoning-window"
      data-testid="reasoning-scroll"
      data-compact={isStreaming || undefined}
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) => {
        // With a height of 500, a window of 100 and a top of 380, 20 pixels remain below, so
        // following stops; at 390 it is 10, and following goes on. Scrolling back down therefore
        // resumes it.
        isAway.current = scrollHeight - scrollTop - clientHeight > AWAY_DISTANCE;
      }}
    >
      {text}
    </div>
  );
}
