/*
 * Lays a magnifier over the left edge of an `Input` of type `search`. The icon ignores the
 * pointer, so a press on it lands in the field.
 */
import { Search } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Input } from './input';
import { mergeClasses } from './merge_classes';

type SearchFieldProps = Omit<ComponentProps<typeof Input>, 'type' | 'size'> & { size?: 'default' | 'xs' };

/** A text field with a magnifier; `className` places the whole. */
export function SearchField({ className, size = 'default', ...input }: SearchFieldProps) {
  // Icon size and left padding are chosen by the same flag, so that the text starts clear of the
  // icon.
  const isSmall = size === 'xs';
  return (
    <div className={mergeClasses('relative', className)}>
      <Search
        aria-hidden
        className={mergeClasses(
          'pointer-events-none absolute inset-y-0 left-badge-inset my-auto text-muted-foreground',
          isSmall ? 'size-icon-2xs' : 'size-icon-xs',
        )}
      />
      <Input {...input} type="search" size={size} className={isSmall ? 'pl-7' : 'pl-hero'} />
    </div>
  );
}
