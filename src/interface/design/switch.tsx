/*
 * Wraps the Radix switch and puts a spinner in its thumb while a change is being saved. A toggle
 * goes through `useFormEdit` to the caller's `onCheckedChange`, and what that returns goes to
 * `follow`. A promise keeps `isSaving` true until it is fulfilled or rejected; meanwhile the
 * switch is marked busy but can still be toggled.
 */
import { cva } from 'class-variance-authority';
import { LoaderCircle } from 'lucide-react';
import { Switch as Kit } from 'radix-ui';
import type { ComponentProps } from 'react';
import { useFormEdit } from './form_edits';
import { mergeClasses } from './merge_classes';
import { useSaving } from './saving';
import type { TestIdProps } from './test_id';

const trackVariants = cva(
  `relative inline-flex shrink-0 cursor-pointer items-center rounded-full border-2 border-transparent outline-none
   transition-colors focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring
   disabled:cursor-not-allowed disabled:opacity-half data-[state=checked]:bg-foreground
   data-[state=unchecked]:bg-input data-[state=checked]:hover:bg-primary-hover
   data-[state=unchecked]:hover:bg-accent-hover`,
  { variants: { size: { default: 'h-switch w-switch', sm: 'h-switch-sm w-switch-sm' } } },
);

/**
 * The kit sets `data-state` on the thumb as well as on the track, and that alone moves it. Each
 * offset belongs to the track of the same size, so the two size tables have to change together.
 */
const thumbVariants = cva(
  `pointer-events-none block shrink-0 rounded-full bg-card shadow-sm transition-transform duration-200 ease-standard
   data-[state=unchecked]:translate-x-0`,
  {
    variants: {
      size: {
        default: 'size-switch-thumb data-[state=checked]:translate-x-switch-thumb-offset',
        sm: 'size-switch-thumb-sm data-[state=checked]:translate-x-switch-thumb-offset-sm',
      },
    },
  },
);

interface SwitchProps
  extends Omit<ComponentProps<typeof Kit.Root>, 'asChild' | 'children' | 'onCheckedChange'>,
    TestIdProps {
  size?: 'default' | 'sm';
  /**
   * The answer is `unknown` so that handlers with and without a promise both fit; `follow` ignores
   * whatever isn't a `Promise`.
   */
  onCheckedChange?(checked: boolean): unknown;
}

/** Where `onCheckedChange` answers a promise, the switch shows that its change is on its way. */
export function Switch({
  size = 'default',
  className,
  onCheckedChange,
  testid,
  'data-testid': testId = testid,
  ...rest
}: SwitchProps) {
  // Saves are counted: after two quick toggles the spinner stays until both promises have settled.
  const [isSaving, follow] = useSaving();
  const change = useFormEdit((checked: boolean) => follow(onCheckedChange?.(checked)));
  return (
    <Kit.Root
      data-slot="switch"
      data-switch-root=""
      data-size={size}
      data-testid={testId || undefined}
      aria-busy={isSaving || undefined}
      className={mergeClasses(trackVariants({ size }), className)}
      onCheckedChange={change}
      {...rest}
    >
      <Kit.Thumb data-slot="switch-thumb" className={thumbVariants({ size })}>
        {isSaving && <LoaderCircle aria-hidden className="size-full animate-spin text-muted-foreground" />}
      </Kit.Thumb>
    </Kit.Root>
  );
}
