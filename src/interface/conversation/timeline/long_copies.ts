import { useEffect, useRef, useState } from 'react';
import { writeClipboardText } from '../../data/clipboard_operations';
import { parseAgentMailBlocks } from '../../messages/agent_mail';
import type { ChatMessage } from '../../messages/records/chat_message';
import { copyContent } from '../../rich_content/copying/copied_content';
import { readAsText } from '../../rich_content/copying/copied_text';
import { copyTextOf } from '../messages/message_items';
import { type ChatVirtualizer, MOST_SELECTED } from './chat_virtualizer';

function textOf({ parts }: ChatMessage): string {
  const mails = parseAgentMailBlocks(parts);
  return mails.length > 0 ? mails.map(({ cleanBody }) => cleanBody).join('\n\n') : copyTextOf(parts);
}

const joinTexts = (texts: readonly string[]) => texts.flatMap((text) => text.trimEnd() || []).join('\n\n');

/** What is selected of a message at either end of the selection. */
function selectedText(row: Element, { startContainer, startOffset, endContainer, endOffset }: Range): string {
  const part = document.createRange();
  part.selectNodeContents(row);
  if (row.contains(startContainer)) part.setStart(startContainer, startOffset);
  if (row.contains(endContainer)) part.setEnd(endContainer, endOffset);
  return readAsText(copyContent(part));
}

interface CopiedList {
  container: HTMLElement | null;
  virtualizer: ChatVirtualizer<ChatMessage>;
  messages: readonly ChatMessage[];
  /** Some of it is still to be read. */
  hasMore: boolean;
}

/** A selection of more messages than the page holds is copied as they were written. */
export function useLongCopies(list: CopiedList): void {
  const { container, hasMore } = list;
  const latest = useRef(list);
  latest.current = list;
  /** All was copied before all was read. */
  const [isWaiting, setWaiting] = useState(false);

  useEffect(() => {
    if (!container) return;
    const copy = (event: ClipboardEvent) => {
      const { virtualizer, messages, hasMore } = latest.current;
      const { first, last } = virtualizer.selectedRows ?? { first: 0, last: 0 };
      const range = getSelection()?.getRangeAt(0);
      if (!range || event.defaultPrevented) return;
      if (hasMore && range.startContainer === container) {
        virtualizer.readAll();
        setWaiting(true);
      } else if (last - first < MOST_SELECTED) return;
      else {
        const rowOf = ({ id }: ChatMessage) =>
          container.querySelector(`[data-message-id="${CSS.escape(id)}"]`);
        const texts = messages.slice(first, last + 1).map((message, index) => {
          const row = index === 0 || index === last - first ? rowOf(message) : null;
          return row ? selectedText(row, range) : textOf(message);
        });
        event.clipboardData?.setData('text/plain', joinTexts(texts));
      }
      event.preventDefault();
    };
    container.addEventListener('copy', copy);
    return () => container.removeEventListener('copy', copy);
  }, [container]);

  useEffect(() => {
    if (!isWaiting) return;
    const stop = () => setWaiting(false);
    if (!hasMore) {
      stop();
      void writeClipboardText(joinTexts(latest.current.messages.map(textOf)));
    }
    // The user copies something else meanwhile.
    document.addEventListener('copy', stop, true);
    document.addEventListener('cut', stop, true);
    return () => {
      document.removeEventListener('copy', stop, true);
      document.removeEventListener('cut', stop, true);
    };
  }, [isWaiting, hasMore]);
}
