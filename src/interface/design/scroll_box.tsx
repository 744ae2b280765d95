import type { ComponentProps } from 'react';
import { mergeClasses } from './merge_classes';

/** Foreign text in a box of its own. */
export function ScrollBox({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard has to reach what scrolls.
      tabIndex={0}
      className={mergeClasses(
        `max-h-tool-output overflow-auto whitespace-pre font-mono text-2xs leading-relaxed outline-none
         focus-visible:ring-2 focus-visible:ring-ring`,
        className,
      )}
      {...rest}
    />
  );
}
