import { type RefObject, useEffect, useRef } from 'react';
import { isEditableTarget } from '../design/editable_target';

/** Elements in which keys have another meaning: a question, a menu, or tabs that the arrows go through. */
const BUSY_PLACES =
  '[role="dialog"], [role="alertdialog"], [role="menu"][data-state="open"], [role="tab"]:focus-visible';

function isBusyElsewhere(): boolean {
  const focused = document.activeElement;
  // A field that has just been hidden keeps the focus for a moment.
  if (!focused?.checkVisibility()) return false;
  return isEditableTarget(focused) || focused.closest(BUSY_PLACES) !== null;
}

interface OpenConversation {
  projectId?: string;
  sessionId?: string | null;
}

/** Whoever opens a conversation most likely wants to write, unless he is busy elsewhere. */
export function useOpeningFocus(
  composer: RefObject<HTMLElement | null>,
  focus: () => void,
  { projectId, sessionId }: OpenConversation,
): void {
  const latest = useRef(() => {});
  latest.current = () => {
    if (!isBusyElsewhere()) focus();
  };

  // Screens stay mounted while others show.
  useEffect(() => {
    const element = composer.current;
    if (!element) return;
    let isShown = false;
    const observer = new ResizeObserver(() => {
      const wasShown = isShown;
      isShown = element.offsetHeight > 0;
      if (isShown && !wasShown) latest.current();
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [composer]);

  const open = useRef<OpenConversation>({});
  useEffect(() => {
    const { projectId: lastProject, sessionId: lastSession } = open.current;
    open.current = { projectId, sessionId };
    // A conversation that only now is found, or gets its session, is no other one.
    const isOtherProject = lastProject && projectId && lastProject !== projectId;
    // A new conversation has no session yet.
    const isOtherSession = lastSession && lastSession !== sessionId;
    // The user may have begun it in another window, and finds this one as he has left it.
    if ((isOtherProject || isOtherSession) && document.hasFocus()) latest.current();
  }, [projectId, sessionId]);
}
