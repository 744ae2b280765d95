/*
 * Plays short sequences of key steps into the menu keys and counts how often the menu opens.
 */
import { expect, it } from 'vitest';
import { createMenuKeys } from './menu_keys';

it.each([
  ['Alt alone', ['+Alt', '-Alt'], 1],
  ['F10', ['+F10', '-F10'], 1],
  ['Alt with a letter', ['+Alt', '+f', '-f', '-Alt'], 0],
  ['Alt with the mouse', ['+Alt', 'forget', '-Alt'], 0],
  ['Alt after Control', ['+Control', '+Alt', '-Alt', '-Control'], 0],
])('%s', (_name, steps, opened) => {
  let count = 0;
  const keys = createMenuKeys(() => {
    count += 1;
  }, false);
  const held = new Set<string>();
  for (const step of steps) {
    const key = step.slice(1);
    if (step === 'forget') keys.forget();
    else {
      if (step.startsWith('+')) held.add(key);
      else held.delete(key);
      // The modifiers are those that hold after the step, so letting go of Alt comes with altKey
      // false, as in a browser, and '-Alt' under Control still has ctrlKey true.
      const event = {
        key,
        repeat: false,
        altKey: held.has('Alt'),
        ctrlKey: held.has('Control'),
        metaKey: false,
        shiftKey: false,
        preventDefault() {},
      };
      if (step.startsWith('+')) keys.press(event);
      else keys.release(event);
    }
  }
  expect(count).toBe(opened);
});
