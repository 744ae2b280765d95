import { mergeClasses } from '../design/merge_classes';

/** How an action ended. */
export function ExtensionOutcomeLine({ isFailure, text }: { isFailure: boolean; text: string }) {
  return (
    <p
      role={isFailure ? 'alert' : 'status'}
      className={mergeClasses(
        'select-text rounded-lg border px-card-compact py-card-pad-sm text-sm shadow-sm',
        isFailure
          ? 'border-destructive/dim bg-card text-destructive-text'
          : 'border-success/dim bg-card text-success-foreground-aa',
      )}
    >
      {text}
    </p>
  );
}
