import { expect, it } from 'vitest';
import { nameKey } from './page_watch';

it('takes no sign for the letter that other keyboards have in its place', () => {
  // “,” on Dvorak, where Ctrl+W would close the window.
  expect(nameKey({ key: ',', code: 'KeyW', keyCode: 188 })).not.toBe('w');
});
