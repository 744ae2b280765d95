import { expect, it } from 'vitest';
import { findBrowserShortcut } from './browser_shortcuts';

const none = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false };

it.each([
  ['l', { ctrlKey: true }, 'address', undefined],
  ['W', { metaKey: true }, undefined, 'close-tab'],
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
