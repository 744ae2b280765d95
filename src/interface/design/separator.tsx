/*
 * Draws a hairline rule, with the caller's classes merged over its own.
 */
import { mergeClasses } from './merge_classes';

export function Separator({ className }: { className?: string }) {
  return (
    <hr
      data-slot="separator"
      className={mergeClasses('m-0 h-hairline border-0 bg-border-subtle', className)}
    />
  );
}
