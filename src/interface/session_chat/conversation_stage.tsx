import { ArrowDown } from 'lucide-react';
import {
  type KeyboardEvent,
  type MouseEvent,
  type ReactNode,
  type Ref,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useState,
} from 'react';
import { OWN_LETTERS } from '../composer/first_letter';
import type { MessageFlowHandle } from '../conversation/timeline/conversation_message_flow';
import { isEditableTarget } from '../design/editable_target';
import { IconButton } from '../design/icon_button';
import { ImagePreviewDialog } from '../resources/images/image_preview_dialog';
import { useMessages } from '../texts/message_formatter';
import './conversation_stage.css';

/** Of the stage's list of messages, which takes all of it. */
export interface StageRoom {
  ref: Ref<MessageFlowHandle>;
  onAtBottomChange(isAtBottom: boolean): void;
  scrollElement: HTMLElement | null;
  /** What the composer covers at the lower edge, in pixels. */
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

const isEmptyField = (target: EventTarget | null) =>
  target instanceof HTMLTextAreaElement ? target.value === '' : false;

/** In a field without a text to go through, the keys that turn pages mean the conversation. */
function useConversationKeys(composer: HTMLElement | null, scroller: HTMLElement | null): void {
  useEffect(() => {
    if (!composer || !scroller) return;
    const turnPage = (event: globalThis.KeyboardEvent) => {
      const direction = { PageUp: -1, PageDown: 1 }[event.key];
      if (!direction || event.defaultPrevented || !isEmptyField(event.target)) return;
      event.preventDefault();
      // In a low window the composer may cover all of it.
      const shown = Math.max(60, scroller.clientHeight - composer.offsetHeight);
      scroller.scrollBy({ top: direction * 0.85 * shown });
    };
    composer.addEventListener('keydown', turnPage);
    return () => composer.removeEventListener('keydown', turnPage);
  }, [composer, scroller]);
}

/** Fields and boxes within the messages that scroll by themselves. */
const keepsEnd = (target: EventTarget) =>
  target instanceof HTMLElement &&
  (target.matches(OWN_LETTERS) ||
    (target.scrollHeight > target.clientHeight && /auto|scroll/.test(getComputedStyle(target).overflowY)));

/** To the browser the end is where it was: answers grow, and diagrams on the way turn out higher. */
function isWayToEnd(event: KeyboardEvent<HTMLElement>): boolean {
  if (event.key !== 'End' || event.shiftKey || event.defaultPrevented) return false;
  const path = event.nativeEvent.composedPath();
  const place = path.indexOf(event.currentTarget);
  return place >= 0 && !path.slice(0, place).some(keepsEnd);
}

/**
 * A button or scrollbar that is pressed in mid-sentence leaves the focus in the text: an input method may be in the
 * middle of a word. What can be dragged needs its press.
 */
function keepWriting(event: MouseEvent<HTMLElement>): void {
  const { target, currentTarget: stage } = event;
  const focused = document.activeElement;
  if (!(target instanceof Element) || !isEditableTarget(focused) || !stage.contains(focused)) return;
  // What lies above the page, such as a menu, is a child only to React.
  if (!stage.contains(target)) return;
  const isButton = target.closest('button, summary') && !target.closest('img, a, [draggable="true"]');
  const { offsetX, offsetY } = event.nativeEvent;
  const { clientWidth, clientHeight } = target;
  const canScroll = /auto|scroll/.test(getComputedStyle(target).overflow);
  const isScrollbar = canScroll && (offsetX >= clientWidth || offsetY >= clientHeight);
  // Without a text the keys that scroll go on in what was scrolled.
  if (isButton || (isScrollbar && !isEmptyField(focused))) event.preventDefault();
}

/** What is dragged can be dropped on the composer, which lets through what is selected. */
const noteDrag = ({ type, currentTarget }: SyntheticEvent<HTMLElement>) =>
  currentTarget.toggleAttribute('data-dragged', type === 'dragstart');

/** The place of a conversation: its messages scroll behind the composer, which floats over their end. */
export function ConversationStage(props: ConversationStageProps) {
  const { composer, children } = props;
  const t = useMessages();
  const [scrollElement, setScrollElement] = useState<HTMLElement | null>(null);
  const [bottomPadding, setBottomPadding] = useState(0);
  const [list, setList] = useState<MessageFlowHandle | null>(null);
  const [isAtBottom, setIsAtBottom] = useState(true);
  useReturnToEnd(scrollElement, list);
  const [composerElement, setComposerElement] = useState<HTMLElement | null>(null);
  useConversationKeys(composerElement, scrollElement);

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
    // biome-ignore lint/a11y/noStaticElementInteractions: it is the buttons in it that are pressed
    <div
      data-conversation
      className="conversation-stage"
      // For the messages: what gets the focus comes out from behind the composer.
      style={{ scrollPaddingBottom: bottomPadding }}
      onMouseDown={keepWriting}
    >
      <section
        ref={setScrollElement}
        // After a click into the conversation, the keys that scroll mean it.
        tabIndex={-1}
        aria-label={props.label}
        className="conversation-scroller"
        onPointerDown={noteDrag}
        onDragStart={noteDrag}
        onKeyDown={(event) => {
          if (!list || !isWayToEnd(event)) return;
          event.preventDefault();
          list.scrollToBottom(true);
        }}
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
