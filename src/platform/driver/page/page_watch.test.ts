import { expect, it } from 'vitest';
import { nameKey } from './page_watch';

it('calls the comma as the menu does, and takes it for no letter that other keyboards have in its place', () => {
  expect(nameKey({ key: ',', code: 'Comma', keyCode: 188 })).toBe(',');
  // On Dvorak, where Ctrl+W would close the window.
  expect(nameKey({ key: ',', code: 'KeyW', keyCode: 188 })).toBe(',');
});
