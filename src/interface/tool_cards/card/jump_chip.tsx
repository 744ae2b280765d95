/*
 * Draws a round button that asks the navigation to open one entity by kind and id; its content and
 * other button attributes come from the caller.
 */
import type { ComponentProps, MouseEvent } from 'react';
import { mergeClasses } from '../../design/merge_classes';
import { openEntity } from '../../navigation/open_requests';

interface JumpChipProps extends ComponentProps<'button'> {
  kind: 'agent' | 'task' | 'execution-task';
  entityId: string;
}

/** Opens what a call names, without opening the call's card. */
export function JumpChip({ kind, entityId, className, ...rest }: JumpChipProps) {
  const open = (event: MouseEvent) => {
    // The chip sits inside the card's clickable row, where a bubbling click would toggle the card
    // too.
    event.stopPropagation();
    openEntity(kind, entityId);
  };
  return (
    <button
      type="button"
      className={mergeClasses(
        `flex min-w-none items-center gap-stack rounded-full bg-muted/emphasis px-card-pad-sm text-2xs text-foreground
         transition-colors hover:bg-accent [&_svg]:size-icon-2xs [&_svg]:shrink-0`,
        className,
      )}
      onClick={open}
      {...rest}
    />
  );
}
