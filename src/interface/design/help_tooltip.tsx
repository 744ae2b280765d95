/*
 * Shows a question mark button whose tooltip holds the help. Its open state lives here, so that
 * both the kit, through `onOpenChange`, and a tap of a finger can set it.
 */
import { CircleQuestionMark } from 'lucide-react';
import { type ComponentProps, type ReactNode, useState } from 'react';
import { mergeClasses } from './merge_classes';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip';

interface HelpTooltipProps extends Pick<ComponentProps<typeof TooltipContent>, 'side' | 'align'> {
  /**
   * Only a plain string also becomes the button's description; for other nodes none is passed.
   */
  content?: ReactNode;
  /** The thing that it explains, for those who don't see where it stands. */
  about?: string;
  className?: string;
}

export function HelpTooltip({ content, about, side, align, className }: HelpTooltipProps) {
  const [isOpen, setOpen] = useState(false);
  // Must come after `useState`, since hooks have to run in every render, also while there is
  // nothing to explain.
  if (!content) return null;
  return (
    <Tooltip open={isOpen} onOpenChange={setOpen}>
      <TooltipTrigger
        // To the kit a click is the end of a tooltip, and a finger can do nothing else.
        onClick={(event) => {
          const { nativeEvent } = event;
          // Clicks by mouse or keyboard end here and are left to the kit; a keyboard's click has
          // an empty `pointerType`.
          if (!(nativeEvent instanceof PointerEvent) || nativeEvent.pointerType !== 'touch') return;
          event.preventDefault();
          // A tap opens and doesn't toggle: a second one leaves the help open.
          setOpen(true);
        }}
        aria-label={about ? `Help: ${about}` : 'Help'}
        description={typeof content === 'string' ? content : undefined}
        className={mergeClasses(
          `inline-flex items-center justify-center rounded-full text-muted-foreground/emphasis outline-none
           transition-colors hover:text-foreground focus-visible:ring-2 focus-visible:ring-ring`,
          className,
        )}
      >
        <CircleQuestionMark aria-hidden className="size-icon-2xs" />
      </TooltipTrigger>
      <TooltipContent
        side={side}
        align={align}
        sideOffset={6}
        className="max-w-prose rounded-xl border border-border/emphasis bg-popover p-card-compact text-2xs text-popover-foreground leading-relaxed shadow-md"
      >
        {content}
      </TooltipContent>
    </Tooltip>
  );
}
