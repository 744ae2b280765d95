/*
 * Draws what takes the place of a list: a busy placeholder while it is read, or a panel with a
 * retry button when reading failed. Neither keeps state of its own, so the caller decides which
 * one shows and supplies the texts, apart from the label of the retry button.
 */
import { CircleAlert, LoaderCircle, RotateCw } from 'lucide-react';
import { Button } from '../design/button';
import { useMessages } from '../texts/message_formatter';

/** In place of a list that is being read. */
export function LoadingPlaceholder({ message }: { message: string }) {
  // The message has the status role, so screen readers can announce it; the four pulsing bars are
  // decoration and don't tell how many entries will come.
  return (
    <div aria-busy="true" className="flex flex-col gap-item-gap">
      <p role="status" className="flex items-center gap-item-gap text-muted-foreground text-sm">
        <LoaderCircle aria-hidden className="size-icon-xs animate-spin" />
        {message}
      </p>
      {[1, 2, 3, 4].map((row) => (
        <div key={row} className="h-control-lg animate-pulse rounded-lg bg-muted/half" />
      ))}
    </div>
  );
}

interface LoadErrorPanelProps {
  title: string;
  message: string;
  /**
   * Called on a click; the panel neither hides itself nor disables the button, so the caller has
   * to replace it.
   */
  onRetry(): void;
}

/** In place of a list that couldn't be read. */
export function LoadErrorPanel({ title, message, onRetry }: LoadErrorPanelProps) {
  const t = useMessages();
  return (
    <div
      role="alert"
      className="flex flex-wrap items-start gap-card-gap rounded-lg border border-destructive/dim bg-destructive/wash p-card-compact"
    >
      <CircleAlert aria-hidden className="mt-micro size-icon-sm shrink-0 text-destructive-text" />
      <div className="flex min-w-none flex-1 flex-col gap-stack">
        <p className="font-medium text-destructive-text text-sm">{title}</p>
        <p className="select-text break-words text-muted-foreground text-xs">{message}</p>
      </div>
      <Button variant="destructive-outline" size="sm" onClick={onRetry}>
        <RotateCw aria-hidden />
        {t('common.retry')}
      </Button>
    </div>
  );
}
