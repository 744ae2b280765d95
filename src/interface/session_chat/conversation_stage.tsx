import { ArrowDown } from 'lucide-react';
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { IconButton } from '../design/icon_button';
import { useMessages } from '../texts/message_formatter';
import './conversation_stage.css';

export interface StageRoom {
  scrollElement: HTMLElement | null;
  /** What the composer covers at the lower edge, in pixels. */
  bottomPadding: number;
}

interface ConversationStageProps {
  /** Nothing for a conversation that one can only read. */
  composer?: ReactNode;
  /** Leads back to the end; absent while that is in view. */
  onJumpToEnd?: (() => void) | null;
  scrollerTestId: string;
  composerTestId: string;
  jumpTestId: string;
  children: (room: StageRoom) => ReactNode;
}

/** The place of a conversation: its messages scroll behind the composer, which floats over their end. */
export function ConversationStage(props: ConversationStageProps) {
  const { composer, onJumpToEnd, children } = props;
  const t = useMessages();
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);
  const [bottomPadding, setBottomPadding] = useState(0);
  const composerElement = useRef<HTMLDivElement>(null);
  const hasComposer = Boolean(composer);

  useLayoutEffect(() => {
    const element = composerElement.current;
    if (!element || !hasComposer) {
      setBottomPadding(0);
      return;
    }
    const measure = () => {
      // A screen that is out of sight has no height, and its composer will be as high as before.
      if (element.offsetHeight > 0) setBottomPadding(element.offsetHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, [hasComposer]);

  return (
    <div className="conversation-stage">
      <div ref={setScrollElement} className="conversation-scroller" data-testid={props.scrollerTestId}>
        {children({ scrollElement, bottomPadding })}
      </div>
      {composer && (
        <div ref={composerElement} className="conversation-composer" data-testid={props.composerTestId}>
          {composer}
        </div>
      )}
      {onJumpToEnd && (
        <div className="conversation-jump" style={{ bottom: bottomPadding }}>
          <IconButton
            label={t('chat.scrollToBottom')}
            tip={t('chat.scrollToBottom')}
            variant="outline"
            size="icon-sm"
            radius="full"
            data-testid={props.jumpTestId}
            onClick={onJumpToEnd}
          >
            <ArrowDown aria-hidden />
          </IconButton>
        </div>
      )}
    </div>
  );
}
