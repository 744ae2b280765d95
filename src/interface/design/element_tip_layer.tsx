/*
 * Draws one tooltip for whichever element `followElementTips` reports last. An empty, fixed span
 * is laid over the measured place, and the tooltip hangs on that span instead of on the element
 * itself.
 */
import { useEffect, useState } from 'react';
import { type ElementTip, followElementTips } from './element_tips';
import { Tooltip, TooltipContent, TooltipTrigger } from './tooltip';

/** The tooltips of all elements that have theirs from `tipOf`. */
export function ElementTipLayer() {
  const [tip, setTip] = useState<ElementTip | null>(null);
  // `setTip` never changes, so the listeners are attached once per mount; the returned function
  // removes them.
  useEffect(() => followElementTips(document, setTip), []);
  if (!tip) return null;
  const { left, top, width, height } = tip.place;
  return (
    <Tooltip open onOpenChange={(isOpen) => !isOpen && setTip(null)}>
      <TooltipTrigger
        child={({ props }) => (
          <span
            {...props}
            aria-hidden
            tabIndex={-1}
            className="pointer-events-none fixed"
            style={{ left, top, width, height }}
          />
        )}
      />
      <TooltipContent side={tip.side} sideOffset={tip.side === 'right' ? 6 : 0}>
        {tip.text}
      </TooltipContent>
    </Tooltip>
  );
}
