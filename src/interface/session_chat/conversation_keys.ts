import { useEffect } from 'react';
import { isComposingKey } from '../composer/draft/text_fields';
import { isCommandKey, OWN_LETTERS } from '../composer/first_letter';
import { readSelected } from '../conversation/timeline/chat_virtualizer';
import type { MessageFlowHandle } from '../conversation/timeline/conversation_message_flow';
import { isEditableTarget } from '../design/editable_target';

const MESSAGE_FIELD = '[data-message-field]';
const BUTTON = 'button, summary, [role="button"]';
/** Elements whose clicks have a purpose of their own, and don't lead to the message field. */
const PURPOSE = `a, audio, label, video, ${BUTTON}, ${OWN_LETTERS}`;
/** Pixels that one press of an arrow scrolls. */
const LINE = 40;

interface Parts {
  composer: HTMLElement | null;
  list: MessageFlowHandle | null;
}

const canScroll = (element: Element, axis: 'overflow' | 'overflowY') =>
  /auto|scroll/.test(getComputedStyle(element)[axis]);

/** Fields and boxes within the messages that scroll by themselves. */
const hasOwnKeys = (target: EventTarget) =>
  target instanceof Element &&
  (target.matches(OWN_LETTERS) ||
    (target.scrollHeight > target.clientHeight && canScroll(target, 'overflowY')));

function isScrollbar({ target, offsetX, offsetY }: MouseEvent): boolean {
  if (!(target instanceof Element) || !canScroll(target, 'overflow')) return false;
  return offsetX >= target.clientWidth || offsetY >= target.clientHeight;
}

/**
 * Who has clicked into a conversation writes his next message, and an input method needs the field before the first
 * letter comes. So the field has the focus, and what its text has no use for goes to the conversation.
 */
function watchKeys(stage: HTMLElement, scroller: HTMLElement, { composer, list }: Parts): () => void {
  let selectedAtPress = readSelected();
  /** A click into the conversation was the last that the user did about the field. */
  let isFieldPassedOver = false;
  /** The clicked box that scrolls sideways, if any: the arrows move it. */
  let wideBox: Element | undefined;

  function press(event: MouseEvent): void {
    selectedAtPress = readSelected();
    const { target, button } = event;
    const focused = document.activeElement;
    if (!(target instanceof Element) || !isEditableTarget(focused) || !stage.contains(focused)) return;
    // Draggable elements can't be dragged without their press.
    const isButton = target.closest(BUTTON) && !target.closest('img, a, [draggable="true"]');
    const opensMenu = button === 2 && scroller.contains(target) && !target.closest(OWN_LETTERS);
    // An input method may be in the middle of a word.
    if (isButton || opensMenu || isScrollbar(event)) event.preventDefault();
  }

  const isOwnPlace = (event: Event) => {
    const path = event.composedPath();
    return path.slice(0, path.indexOf(scroller)).some(hasOwnKeys);
  };

  function leadToField(event: MouseEvent): void {
    if (!(event.target instanceof Element) || event.target.closest(PURPOSE) || isOwnPlace(event)) return;
    // A click into the selection ends it only after this event.
    const isEnding =
      event.detail === 1 &&
      !event.shiftKey &&
      readSelected().every((end, index) => end === selectedAtPress[index]);
    if (!isEnding && getSelection()?.isCollapsed === false) return;
    wideBox = event
      .composedPath()
      .filter((box) => box instanceof Element)
      .find((box) => box.scrollWidth > box.clientWidth && canScroll(box, 'overflow'));
    const field = composer?.querySelector<HTMLElement>(MESSAGE_FIELD);
    // A selection in the field would give way to the next letter, and keep a double click from selecting a word.
    if (field instanceof HTMLTextAreaElement) field.selectionStart = field.selectionEnd;
    field?.focus();
    isFieldPassedOver = true;
  }

  /** Whether the text that is being written has no use for the key. */
  function isLeft(key: string, field: Element): boolean {
    if (field instanceof HTMLTextAreaElement && field.value === '') return true;
    return key.startsWith('Page') && field.scrollHeight <= field.clientHeight;
  }

  function pressKey(event: KeyboardEvent): void {
    const { key, target, shiftKey, ctrlKey, altKey, metaKey } = event;
    if (event.defaultPrevented || isComposingKey(event) || !(target instanceof Element)) return;
    const isInField = target.matches(MESSAGE_FIELD);
    const isInConversation = scroller.contains(target) && !isOwnPlace(event);
    if (isCommandKey(event, 'a')) {
      if (!list || !(isInField ? isFieldPassedOver : isInConversation)) return;
      event.preventDefault();
      scroller.focus();
      list.selectAll();
      return;
    }
    if (altKey || metaKey || (ctrlKey && key === ' ') || (shiftKey && key !== ' ')) return;
    if (!isInConversation && !(isInField && isLeft(key, target))) return;
    if (key === 'End' && list) {
      // To the browser the end is where it was: answers grow, and diagrams on the way turn out higher.
      event.preventDefault();
      list.scrollToBottom(true);
      return;
    }
    if (/^(?:ArrowUp|PageUp|Home)$/.test(key) || (key === ' ' && shiftKey)) list?.leaveWayToEnd();
    // What has the focus in the conversation scrolls by itself.
    if (!isInField) return;
    // In a low window the composer may cover all of it.
    const page = 0.85 * Math.max(60, scroller.clientHeight - (composer?.offsetHeight ?? 0));
    const distances: Record<string, [number, number]> = {
      ArrowLeft: [-LINE, 0],
      ArrowRight: [LINE, 0],
      ArrowUp: [0, -LINE],
      ArrowDown: [0, LINE],
      PageUp: [0, -page],
      PageDown: [0, page],
      ' ': [0, shiftKey ? -page : page],
      Home: [0, -scroller.scrollHeight],
    };
    const distance = distances[key];
    if (!distance) return;
    event.preventDefault();
    wideBox?.scrollBy(distance[0], 0);
    scroller.scrollBy(0, distance[1]);
  }

  const stop = new AbortController();
  const options = { signal: stop.signal };
  const noteWriting = () => {
    isFieldPassedOver = false;
  };
  window.addEventListener('pointerdown', noteWriting, { ...options, capture: true });
  stage.addEventListener('input', noteWriting, options);
  stage.addEventListener('mousedown', press, options);
  scroller.addEventListener('click', leadToField, options);
  stage.addEventListener('keydown', pressKey, options);
  return () => stop.abort();
}

export function useConversationKeys(
  stage: HTMLElement | null,
  scroller: HTMLElement | null,
  { composer, list }: Parts,
): void {
  useEffect(
    () => (stage && scroller ? watchKeys(stage, scroller, { composer, list }) : undefined),
    [stage, scroller, composer, list],
  );
}
