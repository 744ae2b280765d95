interface UnreadIndicatorProps {
  show?: boolean;
  testId?: string;
}

/** A small badge on something that holds an answer the user hasn't seen. */
export function UnreadIndicator({ show = true, testId }: UnreadIndicatorProps) {
  if (!show) return null;
  return (
    <span
      data-testid={testId}
      className="pointer-events-none flex size-icon-xs items-center justify-center rounded-full bg-destructive font-semibold text-2xs text-destructive-foreground tabular-nums leading-none"
    >
      1
    </span>
  );
}
