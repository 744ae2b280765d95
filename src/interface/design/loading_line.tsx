/*
 * Renders a status line with a spinning icon ahead of the given children. The icon is hidden from
 * screen readers, so that they get the children alone, and the caller's classes come last, so that
 * they win over the built-in ones.
 */
import { LoaderCircle } from 'lucide-react';
import type { ReactNode } from 'react';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

interface LoadingLineProps extends Pick<TestIdProps, 'testid'> {
  className?: string;
  children: ReactNode;
}

/** Stands in for what is being read, once that takes longer than a blink. */
export const LoadingLine = ({ testid, className, children }: LoadingLineProps) => (
  <p
    role="status"
    data-testid={testid}
    className={mergeClasses(
      'appear-late m-auto flex items-center justify-center gap-item-gap p-panel text-muted-foreground text-sm',
      className,
    )}
  >
    <LoaderCircle aria-hidden className="size-icon-2xs shrink-0 animate-spin" />
    {children}
  </p>
);
