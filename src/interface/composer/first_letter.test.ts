/*
 * Checks which key presses count as writing, on a Mac and elsewhere, by filtering lists of
 * written-out keys.
 */
import { expect, it } from 'vitest';
import { isWritingKey } from './first_letter';

/**
 * The last name is the key, and each name counts as held: "Ctrl+Alt+AltGraph+@" gives "@" with all
 * three modifiers. The Cyrillic letter gets the key code of "v", as both share a key.
 */
const press = (keys: string, isMac: boolean) => {
  const names = keys.split('+');
  const has = (name: string) => names.includes(name);
  return isWritingKey(
    {
      key: names.at(-1) ?? '',
      code: '',
      keyCode: has('v') || has('м') ? 86 : 0,
      ctrlKey: has('Ctrl'),
      metaKey: has('Meta'),
      altKey: has('Alt'),
      getModifierState: (name) => has(name),
    },
    isMac,
  );
};

it('tells letters, digits, signs, pasting and deleting from all other keys', () => {
  const keys = ['a', 'é', '字', '7', '/', 'Backspace', 'Ctrl+v', 'Ctrl+м', 'Ctrl+Alt+AltGraph+@'];
  const macKeys = ['a', 'Meta+v', 'Alt+@'];
  expect([keys.filter((key) => press(key, false)), macKeys.filter((key) => press(key, true))]).toEqual([
    keys,
    macKeys,
  ]);
  const others = [' ', 'Enter', 'Escape', 'ArrowUp', 'F5', 'Ctrl+c', 'Alt+f', 'Meta+v', 'Ctrl+Alt+v'];
  expect(others.filter((key) => press(key, false))).toEqual([]);
  expect(['Ctrl+v', 'Meta+c', 'Meta+Alt+v'].filter((key) => press(key, true))).toEqual([]);
});
