import { Check, CircleAlert, CircleCheck } from 'lucide-react';
import type { ReactNode } from 'react';
import { useMessages } from '../texts/message_formatter';
import { Button } from './button';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

interface MessageLineProps extends Pick<TestIdProps, 'testid'> {
  className?: string;
  children: ReactNode;
}

const lineClass =
  'flex items-start gap-item-gap rounded-lg border px-card-compact py-card-pad-sm text-xs leading-relaxed';

/** Why something failed. */
export function ErrorLine({ testid, className, children }: MessageLineProps) {
  return (
    <div
      role="alert"
      data-testid={testid}
      className={mergeClasses(
        lineClass,
        'border-destructive/veil bg-destructive/wash text-destructive-text',
        className,
      )}
    >
      <CircleAlert aria-hidden className="mt-micro size-icon-xs shrink-0" />
      <div className="flex min-w-none flex-1 select-text flex-wrap items-center gap-item-gap break-words">
        {children}
      </div>
    </div>
  );
}

interface RetryLineProps extends Omit<MessageLineProps, 'children'> {
  message: string;
  onRetry(): void;
}

/** Something couldn't be read. What was known before stands below it; where nothing was, it takes its place. */
export function RetryLine({ message, onRetry, ...line }: RetryLineProps) {
  const t = useMessages();
  return (
    <ErrorLine {...line}>
      <span className="min-w-none flex-1">{message}</span>
      <Button variant="outline" size="xs" onClick={onRetry}>
        {t('common.retry')}
      </Button>
    </ErrorLine>
  );
}

/** Beside what was saved; a toast says it only where that place is gone. */
export function SavedMark({ testid, className, children }: MessageLineProps) {
  return (
    <span
      role="status"
      data-testid={testid}
      className={mergeClasses('flex items-center gap-stack text-success-foreground-aa text-xs', className)}
    >
      <Check aria-hidden className="size-icon-2xs shrink-0" />
      {children}
    </span>
  );
}

/** A line on something that has just been done. */
export function NoticeLine({ testid, className, children }: MessageLineProps) {
  return (
    <div
      role="status"
      data-testid={testid}
      className={mergeClasses(
        lineClass,
        'border-success/veil bg-success/wash text-success-foreground-aa',
        className,
      )}
    >
      <CircleCheck aria-hidden className="mt-micro size-icon-xs shrink-0" />
      <span className="min-w-none flex-1 break-words">{children}</span>
    </div>
  );
}

/** For a header or footer that stays in sight: what is long scrolls by itself there, so that it never covers the page below. */
export const StayingMessages = ({ children }: { children: ReactNode }) => (
  <div className="flex max-h-[15dvh] w-full flex-col gap-item-gap overflow-y-auto *:shrink-0 empty:hidden">
    {children}
  </div>
);
