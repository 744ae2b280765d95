import { type RefObject, useEffect } from 'react';
import { getDesktopPlatform } from '../data/bridge_access';
import { isDialogOpen, isLayerOpen } from '../design/open_layers';
import type { DraftEditor } from './draft/draft_editor';

/** Where letters have another meaning, or none. */
export const OWN_LETTERS = `input, select, textarea, iframe, [contenteditable], [role="dialog"], [role="alertdialog"], [role="menu"],
  [role="listbox"], [role="tree"], [role="grid"]`;

type PressedKey = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'altKey' | 'getModifierState'>;

/** A letter, digit or sign, or what pastes. */
export function isWritingKey(event: PressedKey, isMac: boolean): boolean {
  const { key, code, ctrlKey, metaKey, altKey } = event;
  // On some keyboards it is how one writes "@".
  const isSignKey = event.getModifierState('AltGraph') || (isMac && altKey && !ctrlKey && !metaKey);
  if (isSignKey || !(ctrlKey || metaKey || altKey)) return [...key].length === 1;
  // Other alphabets paste with the same key.
  const letter = /^[a-z]$/i.test(key) ? key : code.replace('Key', '');
  return letter.toLowerCase() === 'v' && !altKey && (isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey);
}

/** Neither on another screen nor behind a drawer that fills the page. */
function isOnShow(element: HTMLElement): boolean {
  const { left, top, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(left + width / 2, top + height / 2));
}

/** A blank presses buttons, and turns the pages of what stands beside the conversation. */
const takesBlank = (focused: Element | null, composer: HTMLElement | null) =>
  !!composer?.closest('[data-conversation]')?.contains(focused) &&
  !focused?.closest('button, summary, [role="button"], audio, video');

/** Who has just pressed a button or selected a text goes on writing without a way back into the field. */
export function useFirstLetter(composer: RefObject<HTMLElement | null>, { draft, focus }: DraftEditor): void {
  useEffect(() => {
    const lead = (event: KeyboardEvent) => {
      if (event.defaultPrevented || event.isComposing) return;
      if (!isWritingKey(event, getDesktopPlatform() === 'macos')) return;
      const { activeElement } = document;
      if (activeElement?.closest(OWN_LETTERS) || isDialogOpen() || isLayerOpen()) return;
      // It begins no text.
      if (event.key === ' ' && !(draft.get().length > 0 && takesBlank(activeElement, composer.current)))
        return;
      if (composer.current && isOnShow(composer.current)) focus();
    };
    window.addEventListener('keydown', lead);
    return () => window.removeEventListener('keydown', lead);
  }, [composer, draft, focus]);
}
