/*
 * Shows an action's result in a coloured box; the role "alert" makes screen readers announce a
 * failure at once, while "status" waits its turn.
 */
import { mergeClasses } from '../design/merge_classes';

/** How an action ended. */
export function ExtensionOutcomeLine({ isFailure, text }: { isFailure: boolean; text: string }) {
  return (
    <p
      role={isFailure ? 'alert' : 'status'}
      className={mergeClasses(
        'select-text break-words rounded-lg border px-card-compact py-card-pad-sm text-sm',
        isFailure
          ? 'border-destructive/dim bg-destructive/wash text-destructive-text'
          : 'border-success/dim bg-success/wash text-success-foreground-aa',
      )}
    >
      {text}
    </p>
  );
}
