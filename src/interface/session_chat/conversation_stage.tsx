import { ArrowDown } from 'lucide-react';
import { type ReactNode, type Ref, type SyntheticEvent, useEffect, useLayoutEffect, useState } from 'react';
import type { MessageFlowHandle } from '../conversation/timeline/conversation_message_flow';
import { IconButton } from '../design/icon_button';
import { allowPassingFocus } from '../design/passing_focus';
import { ImagePreviewDialog } from '../resources/images/image_preview_dialog';
import { useMessages } from '../texts/message_formatter';
import { useConversationKeys } from './conversation_keys';
import './conversation_stage.css';

/** Of the stage's list of messages, which takes all of it. */
export interface StageRoom {
  ref: Ref<MessageFlowHandle>;
  onAtBottomChange(isAtBottom: boolean): void;
  scrollElement: HTMLElement | null;
  /** Height that the composer covers at the lower edge, in pixels. */
  bottomPadding: number;
}

interface ConversationStageProps {
  /** Nothing for a conversation that one can only read. */
  composer?: ReactNode;
  /** Told to assistive technology. */
  label?: string;
  scrollerTestId: string;
  composerTestId: string;
  jumpTestId: string;
  children: (room: StageRoom) => ReactNode;
}

/** Back in sight, the list stands at its end again if it did before: what came meanwhile is below that. */
function useReturnToEnd(scroller: HTMLElement | null, list: MessageFlowHandle | null): void {
  useEffect(() => {
    if (!scroller || !list) return;
    let wasHidden = scroller.offsetHeight === 0;
    const observer = new ResizeObserver(() => {
      const isHidden = scroller.offsetHeight === 0;
      if (wasHidden && !isHidden && list.isAtBottom) list.scrollToBottom();
      wasHidden = isHidden;
    });
    observer.observe(scroller);
    return () => observer.disconnect();
  }, [scroller, list]);
}

/** The composer lets the pointer through while the user selects messages, but not while something is dropped on it. */
const noteDrag = ({ type, currentTarget }: SyntheticEvent<HTMLElement>) =>
  currentTarget.toggleAttribute('data-dragged', type === 'dragstart');

/** The place of a conversation: its messages scroll behind the composer, which floats over their end. */
export function ConversationStage(props: ConversationStageProps) {
  const { composer, children } = props;
  const t = useMessages();
  const [stage, setStage] = useState<HTMLElement | null>(null);
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);
  const [bottomPadding, setBottomPadding] = useState(0);
  const [list, setList] = useState<MessageFlowHandle | null>(null);
  const [isAtBottom, setIsAtBottom] = useState(true);
  useReturnToEnd(scrollElement, list);
  // While something in it is selected, and where nobody can write, the keys that scroll mean it.
  useEffect(() => allowPassingFocus(scrollElement), [scrollElement]);
  const [composerElement, setComposerElement] = useState<HTMLElement | null>(null);
  useConversationKeys(stage, scrollElement, { composer: composerElement, list });

  useLayoutEffect(() => {
    if (!composerElement) {
      setBottomPadding(0);
      return;
    }
    const measure = () => {
      // A screen that is out of sight has no height, and its composer will be as high as before.
      if (composerElement.offsetHeight > 0) setBottomPadding(composerElement.offsetHeight);
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(composerElement);
    return () => observer.disconnect();
  }, [composerElement]);

  return (
    <div
      ref={setStage}
      className="conversation-stage"
      // For the messages: what gets the focus comes out from behind the composer.
      style={{ scrollPaddingBottom: bottomPadding }}
    >
      <section
        ref={setScrollElement}
        aria-label={props.label}
        className="conversation-scroller"
        onPointerDown={noteDrag}
        onDragStart={noteDrag}
        data-testid={props.scrollerTestId}
      >
        <ImagePreviewDialog>
          {children({ ref: setList, onAtBottomChange: setIsAtBottom, scrollElement, bottomPadding })}
        </ImagePreviewDialog>
      </section>
      {composer && (
        <div ref={setComposerElement} className="conversation-composer" data-testid={props.composerTestId}>
          {composer}
        </div>
      )}
      {list && !isAtBottom && (
        <div className="conversation-jump" style={{ bottom: bottomPadding }}>
          <IconButton
            tip={t('chat.scrollToBottom')}
            variant="outline"
            size="icon-sm"
            radius="full"
            data-testid={props.jumpTestId}
            onClick={() => list.scrollToBottom(true)}
          >
            <ArrowDown aria-hidden />
          </IconButton>
        </div>
      )}
    </div>
  );
}
