/*
 * Draws a list item whose head holds a toggle button, with the body shown only while it is open.
 * The open state lives in each instance, starts closed and isn't reported to the parent, so
 * entries open independently of each other. The remaining props go to the list item itself, which
 * is how a caller attaches test ids, drag handlers or a drag-over mark.
 */
import { ChevronRight } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId, useState } from 'react';

/**
 * The native title attribute takes only a string, so it is left out to let the title be any node.
 */
interface FoldoutProps extends Omit<ComponentProps<'li'>, 'title'> {
  title: ReactNode;
  /** Before and after the part of the head that opens and closes. */
  before?: ReactNode;
  /**
   * Sits beside the toggle button, not inside it, so a switch here can be used without opening the
   * entry.
   */
  after: ReactNode;
  triggerTestId: string;
}

/** An entry of a list that opens on the spot. */
export function Foldout({ title, before, after, triggerTestId, children, ...rest }: FoldoutProps) {
  const [isOpen, setOpen] = useState(false);
  // Differs for each instance, so several entries on a page don't share a body id. The button
  // refers to it only while the body exists.
  const bodyId = useId();
  return (
    <li
      className="rounded-lg border border-border-subtle bg-card transition-colors data-[dragover=true]:border-primary data-[dragover=true]:bg-accent/half"
      {...rest}
    >
      <div className="flex items-center gap-item-gap-xs pr-card-compact pl-card-pad-sm">
        {before}
        <button
          type="button"
          data-testid={triggerTestId}
          aria-expanded={isOpen}
          aria-controls={isOpen ? bodyId : undefined}
          onClick={() => setOpen(!isOpen)}
          className="group flex h-control-xl min-w-none flex-1 items-center gap-item-gap rounded-md px-stack text-left text-sm outline-none focus-visible:ring-2 focus-visible:ring-ring"
        >
          {title}
          <ChevronRight
            aria-hidden
            className="ml-auto size-icon-xs shrink-0 text-muted-foreground transition-transform group-aria-expanded:rotate-90"
          />
        </button>
        {after}
      </div>
      {isOpen && (
        <div id={bodyId} className="flex flex-col gap-card-gap border-border-subtle border-t p-card-compact">
          {children}
        </div>
      )}
    </li>
  );
}
