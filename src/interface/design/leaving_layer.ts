import { type Ref, useCallback, useRef } from 'react';

/** Within this time a second click belongs to the first one. */
const DOUBLE_CLICK_MS = 500;

/** The second click of a double click was meant for the layer, not for what comes to light under it. */
function ignoreSecondClick(): void {
  const types = ['mousedown', 'mouseup', 'click', 'dblclick'] as const;
  const ignore = (event: MouseEvent) => {
    if (event.detail < 2) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const type of types) window.addEventListener(type, ignore, true);
  setTimeout(() => {
    for (const type of types) window.removeEventListener(type, ignore, true);
  }, DOUBLE_CLICK_MS);
}

function pass<Value>(ref: Ref<Value> | undefined, value: Value | null): void {
  if (typeof ref === 'function') ref(value);
  else if (ref) ref.current = value;
}

interface LeavingLayer {
  /** Decides where the focus goes; unless it prevents the event, that is what had it when the layer opened. */
  onCloseAutoFocus(event: Event): void;
  ref?: Ref<HTMLDivElement>;
}

/**
 * A layer that fades takes no more input: clicks go to what lies under it, and the focus leaves it at once instead of
 * after the animation, so that nothing is lost of what the user types meanwhile.
 */
export function useLeavingLayer({ onCloseAutoFocus, ref }: LeavingLayer): Required<LeavingLayer> {
  const latest = useRef({ onCloseAutoFocus, ref });
  latest.current = { onCloseAutoFocus, ref };
  const hasSettled = useRef(false);

  const watch = useCallback((layer: HTMLDivElement | null) => {
    pass(latest.current.ref, layer);
    if (!layer) return;
    const opener = document.activeElement;

    function leave(element: HTMLDivElement): void {
      const focused = document.activeElement;
      const hadFocus = element.contains(focused);
      element.inert = true;
      ignoreSecondClick();
      if (!hadFocus || !(focused instanceof HTMLElement)) return;
      focused.blur();
      const event = new Event('focusreturn', { cancelable: true });
      latest.current.onCloseAutoFocus(event);
      if (!event.defaultPrevented && opener instanceof HTMLElement) opener.focus();
      // Where nothing had the focus, the kit gives it to the layer's button.
      hasSettled.current = event.defaultPrevented || document.activeElement !== document.body;
    }

    const observer = new MutationObserver(() => {
      const isLeaving = layer.dataset.state === 'closed';
      if (isLeaving === layer.inert) return;
      if (isLeaving) leave(layer);
      else layer.inert = false;
    });
    observer.observe(layer, { attributeFilter: ['data-state'] });
    return () => {
      observer.disconnect();
      pass(latest.current.ref, null);
    };
  }, []);

  return {
    ref: watch,
    onCloseAutoFocus(event) {
      if (hasSettled.current) event.preventDefault();
      else latest.current.onCloseAutoFocus(event);
      hasSettled.current = false;
    },
  };
}

/**
 * For layers from which one chooses something while writing: after the choice the user writes on, rather than to have
 * the next blank press the layer's button again.
 */
export function useWritingOn(writeOn?: () => void) {
  const hasChosen = useRef(false);
  return {
    noteChoice(): void {
      hasChosen.current = true;
    },
    onCloseAutoFocus(event: Event): void {
      if (!hasChosen.current || !writeOn) return;
      hasChosen.current = false;
      event.preventDefault();
      writeOn();
    },
  };
}
