/*
 * Opens and closes a block in place, with the open state owned by the caller. `Collapsible` shares
 * that state, a way to ask for its change and the content's id through a context; the trigger asks
 * for the opposite state, and the content shows or hides. Closing with animation takes two steps:
 * the content turns inert at once, and is hidden when its animations have ended.
 */
import { createContext, type ReactNode, use, useId, useLayoutEffect, useRef, useState } from 'react';
import { mergeClasses } from '../merge_classes';
import type { RenderTrigger, TriggerProps } from '../trigger_slot';
import './collapsible.css';

interface CollapsibleContext {
  isOpen: boolean;
  changeOpen(open: boolean): void;
  contentId: string;
}

/**
 * Null stands for "no collapsible around", which `useCollapsible` turns into an error.
 */
const Context = createContext<CollapsibleContext | null>(null);

function useCollapsible(): CollapsibleContext {
  const context = use(Context);
  if (!context) throw new Error('This part of a collapsible stands outside one.');
  return context;
}

interface CollapsibleProps {
  open?: boolean;
  onOpenChange?: (open: boolean) => void;
  children?: ReactNode;
}

/** Something that opens and closes in place. */
export function Collapsible({ open = false, onOpenChange, children }: CollapsibleProps) {
  // Ties the trigger's `aria-controls` to the content, also with several collapsibles on a page.
  const contentId = `${useId()}-content`;
  return (
    <Context value={{ isOpen: open, changeOpen: (next) => onOpenChange?.(next), contentId }}>
      <div data-slot="collapsible" className="contents">
        {children}
      </div>
    </Context>
  );
}

interface CollapsibleTriggerProps {
  /** Draws the trigger's element; without it, a button holds the children. */
  child?: RenderTrigger;
  children?: ReactNode;
}

export function CollapsibleTrigger({ child, children }: CollapsibleTriggerProps) {
  const { isOpen, changeOpen, contentId } = useCollapsible();
  const props: TriggerProps & Record<`data-${string}`, string> = {
    type: 'button',
    'data-slot': 'collapsible-trigger',
    'data-state': isOpen ? 'open' : 'closed',
    'aria-expanded': isOpen,
    'aria-controls': contentId,
    onClick: () => changeOpen(!isOpen),
  };
  return child ? child({ props }) : <button {...props}>{children}</button>;
}

interface CollapsibleContentProps {
  /** Without animation. */
  instant?: boolean;
  className?: string;
  children?: ReactNode;
}

export function CollapsibleContent({ instant = false, className, children }: CollapsibleContentProps) {
  const { isOpen, contentId } = useCollapsible();
  const element = useRef<HTMLDivElement>(null);
  // Content that starts closed counts as settled, so it is hidden from the first render.
  const [isSettled, setSettled] = useState(!isOpen);
  const style = instant ? 'kyt-collapse-instant' : 'kyt-grid-collapse';

  // Opening sets settled back to false; otherwise the next close would hide the content before its
  // animation could be seen.
  useLayoutEffect(() => {
    if (isOpen || instant) {
      setSettled(!isOpen);
      return;
    }
    // Cleared by the cleanup, so a close that was interrupted can't settle a later state.
    let isCurrent = true;
    const animations = element.current?.getAnimations() ?? [];
    // A cancelled animation rejects `finished`, hence `allSettled`. With no animations the list is
    // empty and the content hides right away.
    Promise.allSettled(animations.map(({ finished }) => finished)).then(() => isCurrent && setSettled(true));
    return () => {
      isCurrent = false;
    };
  }, [isOpen, instant]);

  return (
    <div
      ref={element}
      id={contentId}
      data-slot="collapsible-content"
      data-state={isOpen ? 'open' : 'closed'}
      data-collapse-instant={instant ? '' : undefined}
      className={mergeClasses(style, className)}
      inert={!isOpen}
      hidden={!isOpen && (instant || isSettled)}
    >
      <div className={`${style}-inner`}>{children}</div>
    </div>
  );
}
