import { type RefObject, useEffect } from 'react';
import { shortcutKeyOf } from '../../shared/shortcut_key';
import { getDesktopPlatform } from '../data/bridge_access';
import { isDialogOpen, isLayerOpen } from '../design/open_layers';
import type { DraftEditor } from './draft/draft_editor';

/** Elements in which letters have another meaning, or none. */
export const OWN_LETTERS = `input, select, textarea, iframe, [contenteditable], [role="dialog"], [role="alertdialog"], [role="menu"],
  [role="listbox"], [role="tree"], [role="grid"]`;

type PressedKey = Pick<
  KeyboardEvent,
  'key' | 'code' | 'keyCode' | 'ctrlKey' | 'metaKey' | 'altKey' | 'getModifierState'
>;

/** Such as Ctrl+V, on a Mac with the other key. Other alphabets have the same keys for them. */
export function isCommandKey(
  event: PressedKey,
  letter: string,
  isMac = getDesktopPlatform() === 'macos',
): boolean {
  const { ctrlKey, metaKey, altKey } = event;
  const isCommand = isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey;
  return isCommand && !altKey && shortcutKeyOf(event) === letter;
}

/** A letter, digit or sign, or what pastes or deletes. A blank turns pages and presses buttons. */
export function isWritingKey(event: PressedKey, isMac = getDesktopPlatform() === 'macos'): boolean {
  const { key, ctrlKey, metaKey, altKey } = event;
  // On some keyboards it is how one writes "@".
  const isSignKey = event.getModifierState('AltGraph') || (isMac && altKey && !ctrlKey && !metaKey);
  if (!isSignKey && (ctrlKey || metaKey || altKey)) return isCommandKey(event, 'v', isMac);
  return key === 'Backspace' || (key !== ' ' && [...key].length === 1);
}

/** Neither on another screen nor behind a drawer that fills the page. */
function isOnShow(element: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/** Who has just pressed a button or selected a text goes on writing without a way back into the field. */
export function useFirstLetter(composer: RefObject<HTMLElement | null>, { focus }: DraftEditor): void {
  useEffect(() => {
    const lead = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.isComposing || !isWritingKey(event)) return;
      if (document.activeElement?.closest(OWN_LETTERS) || isDialogOpen() || isLayerOpen()) return;
      if (composer.current && isOnShow(composer.current)) focus();
    };
    window.addEventListener('keydown', lead);
    return () => window.removeEventListener('keydown', lead);
  }, [composer, focus]);
}
