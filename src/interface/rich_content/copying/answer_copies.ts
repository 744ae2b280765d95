import { drawWholeBlocks } from '../markdown/growing_rows';
import { copyContent } from './copied_content';
import { readAsText } from './copied_text';
import { selectedPart } from './selected_part';

/** Answers, and documents that are written like them. */
const CONTENT = '.markdown, .message-list';
const FIELD = 'input, textarea, [contenteditable]';

/** The part of a selection that lies in the answers: it may end on the text field below them. */
function findSelected(range: Range): Range | null {
  const { commonAncestorContainer: place } = range;
  if ((place instanceof Element ? place : place.parentElement)?.closest(CONTENT)) return range;
  const [list, ...others] = [...document.querySelectorAll('.message-list')].filter(
    (one) => one.checkVisibility() && range.intersectsNode(one),
  );
  if (!list || others.length > 0) return null;
  return selectedPart(list, range);
}

/** The page may still be drawing what is selected. */
function drawSelection(): void {
  const selection = getSelection();
  const isSelected = (part: Element) => selection?.containsNode(part, true) === true;
  if ([...document.querySelectorAll('[data-undrawn-rows]')].some(isSelected)) drawWholeBlocks();
}

/** Gives other programs what was written, where the browser would copy how the page shows it. */
function copySelection(event: ClipboardEvent): void {
  const { clipboardData, target } = event;
  const selection = getSelection();
  if (event.defaultPrevented || !clipboardData || !selection || selection.isCollapsed) return;
  if (target instanceof Element && target.closest(FIELD)) return;
  const range = findSelected(selection.getRangeAt(0));
  if (!range) return;
  const content = copyContent(range);
  clipboardData.setData('text/html', content.innerHTML);
  clipboardData.setData('text/plain', readAsText(content).replaceAll('\u00a0', ' '));
  event.preventDefault();
}

export function installAnswerCopies(): () => void {
  // The list of messages hears of the copy, too.
  document.addEventListener('copy', drawSelection, true);
  document.addEventListener('copy', copySelection);
  return () => {
    document.removeEventListener('copy', drawSelection, true);
    document.removeEventListener('copy', copySelection);
  };
}
