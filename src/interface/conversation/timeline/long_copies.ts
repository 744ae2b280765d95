/*
 * Steps in when a selection covers messages whose rows aren't on the page. If all of them are, the
 * browser copies as usual. Otherwise the text is put together from the records, with the partly
 * selected ends read from their rows. A selection that starts at the container itself while
 * history is missing waits until all of it is read.
 */
import { useEffect, useRef } from 'react';
import { writeClipboardText } from '../../data/clipboard_operations';
import { parseAgentMailBlocks } from '../../messages/agent_mail';
import type { ChatMessage } from '../../messages/records/chat_message';
import { copyContent } from '../../rich_content/copying/copied_content';
import { withInnerLinesInText } from '../../rich_content/copying/copied_formulas';
import { readAsText } from '../../rich_content/copying/copied_text';
import { selectedPart } from '../../rich_content/copying/selected_part';
import { copyTextOf } from '../messages/message_items';
import type { ChatVirtualizer } from './chat_virtualizer';

/**
 * Where the parts contain agent mail, only the bodies of the mails are copied.
 */
function textOf({ parts }: ChatMessage): string {
  const mails = parseAgentMailBlocks(parts);
  const text = mails.length > 0 ? mails.map(({ cleanBody }) => cleanBody).join('\n\n') : copyTextOf(parts);
  return withInnerLinesInText(text);
}

/**
 * Messages without text leave no gap: `'a\n'`, `''` and `'b'` become `a`, one blank line and `b`.
 */
const joinTexts = (texts: readonly string[]) => texts.flatMap((text) => text.trimEnd() || []).join('\n\n');

interface CopiedList {
  container: HTMLElement | null;
  virtualizer: ChatVirtualizer<ChatMessage>;
  messages: readonly ChatMessage[];
  /** Some of it is still to be read. */
  hasMore: boolean;
}

/** Copies a selection as it was written where the page doesn't hold all of it. */
export function useLongCopies(list: CopiedList): void {
  const { container } = list;
  const latest = useRef(list);
  // Set with each drawing, so that the listeners see the current list without being attached anew.
  latest.current = list;

  useEffect(() => {
    if (!container) return;
    let newest: Event | undefined;
    const note = (event: Event) => {
      newest = event;
    };
    const copy = (event: ClipboardEvent) => {
      const { virtualizer, messages, hasMore } = latest.current;
      const selected = virtualizer.selectedRows;
      const selection = getSelection();
      if (!selected || !selection?.rangeCount || event.defaultPrevented) return;
      const range = selection.getRangeAt(0);
      if (hasMore && range.startContainer === container) {
        // The clipboard is written after the reading ends, when this event is long over, so the
        // browser's own copy has to be stopped now.
        event.preventDefault();
        virtualizer.readAll(() => {
          // The user may have copied something else meanwhile.
          if (newest === event) void writeClipboardText(joinTexts(latest.current.messages.map(textOf)));
        });
        return;
      }
      const copied = messages.slice(selected.first, selected.last + 1);
      const rows = new Map(
        [...container.querySelectorAll('[data-message-id]')].map((row) => [
          row.getAttribute('data-message-id'),
          row,
        ]),
      );
      // Has to come before anything is prevented, since the browser's copy keeps the formatting.
      if (copied.every(({ id }) => rows.has(id))) return;
      const ends = [copied.at(0), copied.at(-1)];
      const texts = copied.map((message) => {
        // Only the first and last message can be selected in part. An end whose row isn't on the
        // page is copied whole.
        const row = ends.includes(message) && rows.get(message.id);
        return row ? readAsText(copyContent(selectedPart(row, range))) : textOf(message);
      });
      event.clipboardData?.setData('text/plain', joinTexts(texts));
      // Without this the browser would copy its own selection instead of the text set above.
      event.preventDefault();
    };
    container.addEventListener('copy', copy);
    // Capturing at the document runs before `copy` does, so `newest` is already this event there,
    // and a later copy or cut elsewhere on the page replaces it.
    document.addEventListener('copy', note, true);
    document.addEventListener('cut', note, true);
    return () => {
      container.removeEventListener('copy', copy);
      document.removeEventListener('copy', note, true);
      document.removeEventListener('cut', note, true);
    };
  }, [container]);
}
