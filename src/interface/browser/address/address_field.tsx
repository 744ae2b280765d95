/*
 * Renders the address input and ties it to the address bar's store: the text comes from there, and
 * typing, focus and keys go back to its methods. When the store says that a selection is due, a
 * shared hook lets the bar focus the field, which also withdraws the request.
 */
import { useStore } from '@nanostores/react';
import { useLayoutEffect, useRef } from 'react';
import { Input } from '../../design/input';
import type { BrowserScreen } from '../browser_screen';
import { useBrowserTexts } from '../browser_texts';

interface AddressFieldProps {
  screen: BrowserScreen;
  /** The user has entered an address. */
  onLeave(): void;
}

/** For the field that stands for the address now. */
export function useAddressFocus(addressBar: BrowserScreen['addressBar']) {
  const { isSelectionDue } = useStore(addressBar.state);
  const field = useRef<HTMLInputElement>(null);
  // Runs once the ref is set and before the browser paints. giveFocus sets isSelectionDue back to
  // false, so the next request is a change again and triggers the effect anew.
  useLayoutEffect(() => {
    if (isSelectionDue) addressBar.giveFocus(field.current);
  }, [isSelectionDue, addressBar]);
  return field;
}

/** The address of the active tab; Enter leads elsewhere, Escape back. */
export function BrowserAddressArea({ screen, onLeave }: AddressFieldProps) {
  const texts = useBrowserTexts();
  const { addressBar } = screen;
  const { text } = useStore(addressBar.state);
  const field = useAddressFocus(addressBar);

  return (
    <form
      data-testid="inapp-browser-address-form"
      className="min-w-none flex-1"
      onSubmit={(event) => {
        event.preventDefault();
        // An empty or refused address keeps the keyboard in the field for correction;
        // submitAddress is called either way.
        if (text.trim() !== '' && !addressBar.isRefused()) onLeave();
        void screen.submitAddress();
      }}
    >
      <Input
        ref={field}
        testid="inapp-browser-address-bar"
        size="xs"
        className="font-mono"
        aria-label={texts.addressBar}
        placeholder={texts.addressPlaceholder}
        spellCheck={false}
        autoComplete="off"
        value={text}
        onValueChange={addressBar.type}
        onFocus={() => addressBar.setEditing(true)}
        onMouseDown={(event) => {
          // In a field that already has the focus, a click places the cursor as usual.
          if (document.activeElement === event.currentTarget) return;
          event.preventDefault(); // It would put the cursor between the characters.
          // The prevented press no longer focuses the field by itself, so the bar has to do it.
          addressBar.select();
        }}
        onBlur={() => addressBar.setEditing(false)}
        onKeyDown={(event) => {
          // During composition Escape belongs to the input method and must not discard the text.
          if (event.key === 'Escape' && !event.nativeEvent.isComposing) addressBar.reset();
        }}
      />
    </form>
  );
}
