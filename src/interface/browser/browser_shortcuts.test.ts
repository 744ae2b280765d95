/*
 * Checks `findBrowserShortcut` with a table of key presses, asking for each one both off and on a
 * Mac.
 */
import { expect, it } from 'vitest';
import { findBrowserShortcut } from './browser_shortcuts';

/**
 * A row overrides only the fields it names, so one without `code` and `keyCode` rests on `key`
 * alone.
 */
const none = { code: '', keyCode: 0, altKey: false, ctrlKey: false, metaKey: false, shiftKey: false };

// Each row holds the key, its changed fields, the answer elsewhere and the answer on a Mac. W with
// Meta closes a tab only on a Mac, since elsewhere Meta is the modifier that rules a shortcut out.
it.each([
  ['l', { ctrlKey: true }, 'address', undefined],
  ['д', { ctrlKey: true, code: 'KeyL', keyCode: 76 }, 'address', undefined],
  // Hebrew.
  ["'", { ctrlKey: true, code: 'KeyW', keyCode: 87 }, 'close-tab', undefined],
  // Dvorak.
  [',', { ctrlKey: true, code: 'KeyW', keyCode: 188 }, undefined, undefined],
  ['х', { ctrlKey: true, code: 'BracketLeft', keyCode: 219 }, 'back', undefined],
  // German.
  ['ü', { ctrlKey: true, code: 'BracketLeft', keyCode: 186 }, undefined, undefined],
  ['W', { metaKey: true, keyCode: 87 }, undefined, 'close-tab'],
  ['ArrowLeft', { altKey: true }, 'back', undefined],
  ['r', { ctrlKey: true, shiftKey: true }, undefined, undefined],
  ['l', { ctrlKey: true, altKey: true }, undefined, undefined],
  ['F5', {}, 'reload', 'reload'],
  ['t', {}, undefined, undefined],
])('%s with %o', (key, modifiers, elsewhere, onMac) => {
  const pressed = { ...none, ...modifiers, key };
  expect([findBrowserShortcut(pressed, false), findBrowserShortcut(pressed, true)]).toEqual([
    elsewhere,
    onMac,
  ]);
});
