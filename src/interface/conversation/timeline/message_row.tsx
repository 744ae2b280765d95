import { memo, type ReactNode, useMemo } from 'react';
import { ChatMessageItem } from '../messages/chat_message_item';
import type { ChatMessageItemProps, MessageRun } from '../messages/message_props';

interface MessageRowProps extends Omit<ChatMessageItemProps, 'run'>, MessageRun {
  index: number;
  /** The row's place in the list; the latest message has none. */
  start?: number;
  /** Marks the beginning of a turn. */
  hasSeparator: boolean;
  measure: (element: HTMLElement | null) => void;
  children?: ReactNode;
}

/** Stays the same element when a newer message makes a row of the latest one. */
export const MessageRow = memo(function MessageRow({
  index,
  start,
  hasSeparator,
  measure,
  isPrevTool,
  isNextTool,
  suppressStreamingIndicator,
  children,
  ...item
}: MessageRowProps) {
  const run = useMemo(
    () => ({ isPrevTool, isNextTool, suppressStreamingIndicator }),
    [isPrevTool, isNextTool, suppressStreamingIndicator],
  );
  const { id, status } = item.message;
  const isTail = start === undefined;
  return (
    <div
      ref={measure}
      className="message-row"
      data-index={index}
      data-message-id={id}
      data-live-tail={isTail ? '' : undefined}
      data-testid={isTail ? 'live-tail-message' : undefined}
      data-streaming={isTail ? status === 'streaming' : undefined}
      style={isTail ? undefined : { position: 'absolute', top: start }}
    >
      {hasSeparator && <hr className="turn-separator" data-testid="assistant-message-separator" />}
      <ChatMessageItem {...item} run={run} />
      {children}
    </div>
  );
});
