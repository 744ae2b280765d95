/*
 * Turns key presses in the window into one of three actions. `findShortcut` decides from plain
 * values alone, so it can be tested without a page. `installShortcuts` gathers those values afresh
 * at each press, runs the action found and answers the function that stops listening.
 */
import { shortcutKeyOf } from '../../shared/shortcut_key';
import { isEditableTarget } from '../design/editable_target';
import { isDialogOpen, isLayerOpen } from '../design/open_layers';
import { isFullscreenRoute } from '../navigation/routes';

type ShortcutAction = 'stop-turn' | 'back' | 'forward';

export interface ShortcutKey
  extends Pick<KeyboardEvent, 'key' | 'altKey' | 'ctrlKey' | 'metaKey' | 'defaultPrevented'> {
  /** The key belongs to a text that the user writes. */
  isEditing: boolean;
}

export interface ShortcutContext {
  routeId: string;
  isDialogOpen: boolean;
  /** A menu, a list or a popover. */
  isLayerOpen: boolean;
}

/** These screens have an Escape of their own, as those that fill the window do. */
const OWN_ESCAPE: readonly string[] = ['browser', 'work'];

export function findShortcut(pressed: ShortcutKey, context: ShortcutContext): ShortcutAction | null {
  const { key, altKey, ctrlKey, metaKey, defaultPrevented, isEditing } = pressed;
  // These rule out every shortcut. An open layer is weighed only for Escape below, so Ctrl+[ still
  // goes back over a menu.
  if (defaultPrevented || isEditing || context.isDialogOpen) return null;
  if (key === 'Escape') {
    const isTaken = OWN_ESCAPE.includes(context.routeId) || isFullscreenRoute(context.routeId);
    return context.isLayerOpen || isTaken ? null : 'stop-turn';
  }
  // Either key will do on any platform, and further modifiers aren't looked at.
  const isCommand = metaKey || ctrlKey;
  if ((isCommand && key === '[') || (altKey && key === 'ArrowLeft')) return 'back';
  if ((isCommand && key === ']') || (altKey && key === 'ArrowRight')) return 'forward';
  return null;
}

export function installShortcuts(
  getRouteId: () => string,
  actions: Readonly<Record<ShortcutAction, () => void>>,
): () => void {
  function handleKey(event: KeyboardEvent): void {
    const { altKey, ctrlKey, metaKey, defaultPrevented, target } = event;
    const key = shortcutKeyOf(event);
    const action = findShortcut(
      { key, altKey, ctrlKey, metaKey, defaultPrevented, isEditing: isEditableTarget(target) },
      {
        routeId: getRouteId(),
        isDialogOpen: isDialogOpen(),
        isLayerOpen: isLayerOpen(),
      },
    );
    if (!action) return;
    // Only a key that has an action loses its default; the others keep what the browser does with
    // them.
    event.preventDefault();
    actions[action]();
  }
  // The window hears a bubbling key last, so an element in the page can claim it first with
  // `preventDefault`.
  window.addEventListener('keydown', handleKey);
  return () => window.removeEventListener('keydown', handleKey);
}
