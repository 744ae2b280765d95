import { isEditableTarget } from '../design/editable_target';
import { isDebugModeEnabled } from '../stores/debug_mode';
import { closeDebugInspector, openDebugInspector } from './debug_inspector_store';

const DEBUG_INSPECT_TARGETS: readonly string[] = ['turn-context'];

/** The element that an Alt+click in debug mode asks to inspect: the nearest marked one. */
function findInspected({ altKey, target }: MouseEvent): { target: string; label: string | null } | null {
  if (!altKey || !(target instanceof Element) || !isDebugModeEnabled()) return null;
  const marked = target.closest('[data-debug-inspect]');
  const inspected = marked?.getAttribute('data-debug-inspect');
  if (!marked || !inspected || !DEBUG_INSPECT_TARGETS.includes(inspected)) return null;
  if (marked !== target && isEditableTarget(target)) return null;
  return { target: inspected, label: marked.getAttribute('data-debug-inspect-label') };
}

/** Takes such clicks before the element sees them, until the returned function is called. */
export function installDebugInspectClick(): () => void {
  if (typeof window === 'undefined') return () => {};
  const listeners = new AbortController();
  const { signal } = listeners;

  function takeClick(event: MouseEvent): void {
    const inspected = findInspected(event);
    if (!inspected) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.type === 'click') openDebugInspector(inspected);
  }

  // Menus open, fields take the focus and texts are selected before a click is one.
  for (const name of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const) {
    window.addEventListener(name, takeClick, { capture: true, signal });
  }
  window.addEventListener(
    'keydown',
    (event) => {
      if (event.key === 'Escape') closeDebugInspector();
    },
    { signal },
  );
  return () => listeners.abort();
}
