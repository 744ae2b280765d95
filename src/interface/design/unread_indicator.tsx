/*
 * Draws either a plain dot or a badge with a number, and says the same in words to screen readers.
 * The number is made into a text first, and that one text is both shown and put into the spoken
 * label, so the two can't differ.
 */
import { createScreenTexts } from '../texts/screen_texts';
import { joinClasses } from './join_classes';

const { useTexts } = createScreenTexts({
  'zh-CN': {
    newReply: '有新回复',
    // The count comes as a string because it may be capped, as in "99+".
    unread: (count: string) => `${count} 条未读`,
    labelled: (label: string, count: string) => `${label} (${count})`,
  },
  'en-US': {
    newReply: 'New reply',
    unread: (count: string) => `${count} unread`,
    labelled: (label: string, count: string) => `${label} (${count})`,
  },
});

interface UnreadIndicatorProps {
  show?: boolean;
  variant?: 'dot' | 'badge';
  /** The number in the badge; one when left out, and no badge for none. */
  count?: number;
  /** The dot's width in pixels. */
  size?: number;
  badgeSize?: 'xs' | '2xs';
  label?: string;
  className?: string;
  testId?: string;
}

/** A small mark on something that holds an answer the user hasn't seen. */
export function UnreadIndicator({
  show = true,
  variant = 'dot',
  count,
  size = 7,
  badgeSize = 'xs',
  label,
  className,
  testId,
}: UnreadIndicatorProps) {
  // Stands before the early returns, since hooks must run in the same order on every render.
  const { newReply, unread, labelled } = useTexts();
  if (!show) return null;
  // The dot ignores `count`: even with 0 it is hidden only by `show`.
  if (variant === 'dot') {
    return (
      <span
        role="status"
        aria-label={label ?? newReply}
        data-testid={testId}
        style={{ width: size, height: size }}
        className={joinClasses('inline-block shrink-0 rounded-full bg-destructive', className)}
      />
    );
  }
  if (count !== undefined && count <= 0) return null;
  // Left out gives "1", 99 stays "99" and 100 becomes "99+". A text of one character gets no side
  // padding, which keeps the badge round.
  const text = count === undefined ? '1' : count > 99 ? '99+' : String(count);
  return (
    <span
      role="status"
      aria-label={label ? labelled(label, text) : unread(text)}
      data-testid={testId}
      className={joinClasses(
        `pointer-events-none inline-flex shrink-0 items-center justify-center rounded-full bg-destructive font-semibold
         text-2xs text-destructive-foreground tabular-nums leading-none`,
        badgeSize === 'xs' ? 'h-icon-xs min-w-icon-xs' : 'h-icon-2xs min-w-icon-2xs',
        text.length > 1 && 'px-stack',
        className,
      )}
    >
      {text}
    </span>
  );
}
