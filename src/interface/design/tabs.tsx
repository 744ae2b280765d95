/*
 * Draws tabs on the Radix kit, which keeps the chosen value and handles the keys; the code here
 * adds looks, slot names and test ids. The look travels by attributes and not by props: `Tabs`
 * names the group `tabs`, `TabsList` names the group `tabs-list` and writes its `data-variant`,
 * and the classes of a trigger read both from above. So a trigger needs both around it to be drawn
 * right. A caller's class is merged last.
 */
import { cva, type VariantProps } from 'class-variance-authority';
import { Tabs as Kit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { mergeClasses } from './merge_classes';
import type { TestIdProps } from './test_id';

export { Activity as ActivityIcon, CircleCheck as CircleCheckIcon, Cpu as CpuIcon } from 'lucide-react';

/**
 * The group name `tabs-list` must stay the same as in the classes of `TabsTrigger`, or the
 * triggers lose the look of their variant.
 */
const tabsListVariants = cva(
  `group/tabs-list inline-flex w-fit items-center justify-center text-muted-foreground
   group-data-[orientation=horizontal]/tabs:h-control-sm group-data-[orientation=vertical]/tabs:h-fit
   group-data-[orientation=vertical]/tabs:flex-col`,
  {
    variants: {
      variant: {
        default: 'rounded-lg border border-border-subtle bg-muted/subtle p-micro',
        line: 'gap-item-gap border-border-subtle border-b',
      },
    },
    defaultVariants: { variant: 'default' },
  },
);

/**
 * `value`, `defaultValue` and `orientation` reach the kit through `rest`. The kit writes the
 * orientation, horizontal when left out, as `data-orientation`, on which the list and the triggers
 * depend.
 */
export function Tabs({
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: ComponentProps<typeof Kit.Root> & TestIdProps) {
  // `data-testid` wins over `testid`, and an empty one becomes undefined, so that no empty
  // attribute is written.
  return (
    <Kit.Root
      data-slot="tabs"
      data-testid={testId || undefined}
      className={mergeClasses(
        'group/tabs flex gap-item-gap data-[orientation=horizontal]:flex-col',
        className,
      )}
      {...rest}
    />
  );
}

/**
 * A `variant` of null isn't replaced by the default: `cva` then adds the classes of neither
 * variant, and no `data-variant` is written for the triggers.
 */
export function TabsList({
  variant = 'default',
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: ComponentProps<typeof Kit.List> & VariantProps<typeof tabsListVariants> & TestIdProps) {
  return (
    <Kit.List
      data-slot="tabs-list"
      data-variant={variant}
      data-testid={testId || undefined}
      className={mergeClasses(tabsListVariants({ variant }), className)}
      {...rest}
    />
  );
}

export function TabsTrigger({
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: ComponentProps<typeof Kit.Trigger> & TestIdProps) {
  // The transparent border holds the place of the coloured one, so a tab doesn't shift when it
  // becomes active. In a `line` list the margin of minus one pixel lays the trigger's lower border
  // over that of the list.
  return (
    <Kit.Trigger
      data-slot="tabs-trigger"
      data-testid={testId || undefined}
      className={mergeClasses(
        `relative inline-flex h-full flex-1 items-center justify-center gap-item-gap-xs whitespace-nowrap rounded-md
         border border-transparent px-panel py-micro font-medium text-muted-foreground text-sm outline-none
         transition-all hover:text-foreground focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring
         disabled:pointer-events-none disabled:opacity-half has-data-[icon=inline-end]:pr-micro
         has-data-[icon=inline-start]:pl-micro group-data-[orientation=vertical]/tabs:w-full
         group-data-[orientation=vertical]/tabs:justify-start [&_svg]:pointer-events-none [&_svg]:shrink-0
         [&_svg:not([class*='size-'])]:size-icon-xs`,
        `data-[state=active]:text-foreground
         group-data-[variant=default]/tabs-list:data-[state=active]:border-border-subtle
         group-data-[variant=default]/tabs-list:data-[state=active]:bg-raised
         group-data-[variant=default]/tabs-list:data-[state=active]:shadow-sm
         dark:group-data-[variant=default]/tabs-list:data-[state=active]:border-border/shade`,
        `group-data-[variant=line]/tabs-list:-mb-px group-data-[variant=line]/tabs-list:rounded-none
         group-data-[variant=line]/tabs-list:border-b-2
         group-data-[variant=line]/tabs-list:data-[state=active]:border-b-foreground`,
        className,
      )}
      {...rest}
    />
  );
}

/**
 * The kit draws the children only while their tab is chosen, unless `forceMount` is passed; state
 * kept inside them is lost on a change of tab.
 */
export function TabsContent({
  className,
  testid,
  'data-testid': testId = testid,
  ...rest
}: ComponentProps<typeof Kit.Content> & TestIdProps) {
  return (
    <Kit.Content
      data-slot="tabs-content"
      data-testid={testId || undefined}
      className={mergeClasses(
        'flex-1 rounded-md text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring/half',
        className,
      )}
      {...rest}
    />
  );
}
