import { shortcutKeyOf } from '../../shared/shortcut_key';
import { getDesktopPlatform } from '../data/bridge_access';

export type BrowserShortcut = 'address' | 'reload' | 'back' | 'forward' | 'new-tab' | 'close-tab';

export type ShortcutKey = Pick<
  KeyboardEvent,
  'key' | 'code' | 'keyCode' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey'
>;

const COMMANDS: Readonly<Record<string, BrowserShortcut>> = {
  l: 'address',
  r: 'reload',
  t: 'new-tab',
  w: 'close-tab',
  '[': 'back',
  ']': 'forward',
};
const PLAIN: Readonly<Record<string, BrowserShortcut>> = { F5: 'reload', F6: 'address' };
/** On a Mac these move the cursor by a word. */
const WITH_ALT: Readonly<Record<string, BrowserShortcut>> = { ArrowLeft: 'back', ArrowRight: 'forward' };

/** The keys that browsers keep for themselves, whatever page has the focus. */
export function findBrowserShortcut(pressed: ShortcutKey, isMac: boolean): BrowserShortcut | undefined {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = pressed;
  if (shiftKey) return undefined;
  const [isCommand, hasOther] = isMac ? [metaKey, ctrlKey] : [ctrlKey, metaKey];
  if (hasOther) return undefined;
  if (isCommand) return altKey ? undefined : COMMANDS[shortcutKeyOf(pressed)];
  if (altKey) return isMac ? undefined : WITH_ALT[key];
  return PLAIN[key];
}

const LAYER = '[role="dialog"], [role="menu"], [role="listbox"]';

/** `run` answers whether there was anything to do; else the key goes on to where it was pressed. */
export function installBrowserShortcuts(run: (shortcut: BrowserShortcut) => boolean): () => void {
  function handleKey(event: KeyboardEvent): void {
    const { target } = event;
    if (target instanceof Element && target.closest(LAYER)) return;
    const shortcut = findBrowserShortcut(event, getDesktopPlatform() === 'macos');
    if (!shortcut || !run(shortcut)) return;
    event.preventDefault();
    event.stopPropagation();
  }
  // Before the page gets it, which takes every key.
  window.addEventListener('keydown', handleKey, true);
  return () => window.removeEventListener('keydown', handleKey, true);
}
