/*
 * Turns a variant, a size and a radius into one class string for a button. The shared classes come
 * first, then one entry from each group in that order. With { size: 'sm' } the result holds the
 * shared classes, the default colours, the small height and rounded-md. The string can hold
 * rivals: radius 'full' adds rounded-full while the shared rounded-md is still there, so Button
 * passes the result through mergeClasses.
 */
import { cva } from 'class-variance-authority';

/**
 * Disabled buttons take no pointer events, so their hover looks do not show. The ghost variant
 * repeats its disabled look for aria-disabled, which also works on elements without a disabled
 * attribute, such as links. An icon gets its size from here only if its own class lacks 'size-';
 * the xs, 2xs and icon-xs sizes make that default smaller. The has-[>svg] paddings apply only when
 * an icon is a direct child, not when it sits inside a wrapper.
 */
export const buttonVariants = cva(
  `inline-flex shrink-0 items-center justify-center gap-item-gap whitespace-nowrap rounded-md font-medium
   outline-none transition-all focus-visible:border-ring focus-visible:ring-2 focus-visible:ring-ring
   disabled:pointer-events-none aria-invalid:border-destructive-text aria-invalid:ring-0
   [&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*='size-'])]:size-icon-sm`,
  {
    variants: {
      variant: {
        default: `bg-foreground text-background shadow-sm hover:bg-foreground/dense active:bg-foreground
          disabled:bg-primary-disabled disabled:text-primary-disabled-foreground`,
        destructive: `bg-destructive text-destructive-foreground hover:bg-destructive/dense active:bg-destructive
          disabled:bg-disabled disabled:text-disabled-foreground`,
        outline: `border border-border/shade bg-card text-foreground shadow-sm hover:border-accent-border
          hover:bg-muted/subtle hover:text-foreground active:bg-muted disabled:border-border-subtle
          disabled:bg-disabled disabled:text-disabled-foreground`,
        secondary: `border border-border-subtle bg-muted/half text-foreground hover:border-border/shade
          hover:bg-muted active:bg-muted/strong disabled:bg-disabled disabled:text-disabled-foreground`,
        ghost: `hover:bg-muted/emphasis hover:text-foreground disabled:text-disabled-foreground
          disabled:opacity-half aria-disabled:pointer-events-none aria-disabled:text-disabled-foreground
          aria-disabled:opacity-half`,
        'destructive-ghost': `text-destructive-text hover:bg-muted/strong hover:text-destructive-text
          disabled:text-disabled-foreground disabled:opacity-half`,
        'destructive-outline': `border border-destructive/half bg-destructive/wash text-destructive-text shadow-sm
          hover:border-destructive hover:bg-destructive/veil disabled:border-border-subtle disabled:bg-disabled
          disabled:text-disabled-foreground`,
        link: `text-foreground underline-offset-4 hover:underline disabled:text-disabled-foreground
          disabled:opacity-half`,
      },
      size: {
        default: 'h-control-md px-panel py-card-pad-sm text-sm has-[>svg]:px-card-compact',
        xs: `h-icon-container-sm gap-stack px-card-pad-sm text-xs has-[>svg]:px-control-tight
          [&_svg:not([class*='size-'])]:size-icon-2xs`,
        '2xs': `h-icon-container-sm gap-stack px-card-pad-sm text-2xs has-[>svg]:px-control-tight
          [&_svg:not([class*='size-'])]:size-icon-2xs`,
        sm: 'h-control-sm gap-control-tight px-card-compact text-sm has-[>svg]:px-badge-inset',
        lg: 'h-control-lg px-section text-sm has-[>svg]:px-panel',
        icon: 'size-control-md text-sm',
        'icon-xs': `size-icon-lg text-sm [&_svg:not([class*='size-'])]:size-icon-2xs`,
        'icon-sm': 'size-icon-xl text-sm',
        'icon-lg': 'size-control-lg text-sm',
      },
      radius: {
        md: 'rounded-md',
        sm: 'rounded-sm',
        lg: 'rounded-lg',
        xl: 'rounded-xl',
        full: 'rounded-full',
        none: 'rounded-none',
      },
    },
    defaultVariants: { variant: 'default', size: 'default', radius: 'md' },
  },
);
