import type { HTMLAttributes, ReactNode, RefCallback } from 'react';

/** The attributes and handlers that a part of the kit puts on an element of the caller. */
export interface TriggerProps extends HTMLAttributes<HTMLElement> {
  ref?: RefCallback<Element>;
  type?: 'button';
  disabled?: boolean;
}

export type RenderTrigger = (slot: { props: TriggerProps }) => ReactNode;

/** The one child of an `asChild` part: it passes on to the caller what the part gives it. */
export function TriggerSlot({ child, ...props }: { child: RenderTrigger } & TriggerProps) {
  return child({ props });
}
