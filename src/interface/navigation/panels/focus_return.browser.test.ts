/*
 * Runs the focus return in a real browser, on a fieldset whose disabling also disables the button
 * inside it. The focus is lost twice: the first time it stays on the body, the second time it has
 * moved to an input.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { returnFocusToEnabled } from './focus_return';

const place = document.createElement('fieldset');
let stop: () => void;

beforeEach(() => {
  place.innerHTML = '<button>Save</button>';
  document.body.append(place);
  document.body.insertAdjacentHTML('beforeend', '<input>');
  stop = returnFocusToEnabled();
});
afterEach(() => {
  stop();
  document.body.replaceChildren();
});

it('gives the focus back to what was switched off for a while, unless it has moved on', async () => {
  const button = place.querySelector('button');
  button?.focus();
  place.disabled = true;
  await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
  place.disabled = false;
  await vi.waitFor(() => expect(document.activeElement).toBe(button));

  place.disabled = true;
  await vi.waitFor(() => expect(document.activeElement).toBe(document.body));
  const field = document.querySelector('input');
  field?.focus();
  place.disabled = false;
  // Mutation observers report in a microtask, so by the next frame the change has been handled and
  // an unmoved focus proves something.
  await new Promise(requestAnimationFrame);
  expect(document.activeElement).toBe(field);
});
