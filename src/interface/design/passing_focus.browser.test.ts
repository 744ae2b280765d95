/*
 * Moves the focus between an area, a link and a button in a real browser. Each state pairs the
 * focused element with whether the area has a `tabindex`, which it may have only while it holds
 * the focus.
 */
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { allowPassingFocus } from './passing_focus';

it('can have the focus only by a press and from whoever gives it, also when it comes back from a menu', async () => {
  document.body.innerHTML = '<section>Words <a href="#there">and a link</a></section><button>Menu</button>';
  const [area, button] = [document.querySelector('section'), document.querySelector('button')];
  allowPassingFocus(area);
  const state = () => [document.activeElement?.localName, area?.hasAttribute('tabindex')];
  const atRest = ['button', false];

  button?.focus();
  expect(state()).toEqual(atRest);
  await userEvent.click(page.elementLocator(document.body).getByText('Words'), { position: { x: 5, y: 5 } });
  expect(state()).toEqual(['section', true]);
  button?.focus();
  expect(state()).toEqual(atRest);
  area?.focus();
  expect(state()).toEqual(['section', true]);
  await userEvent.click(page.getByText('and a link'));
  // Polled, since the press sets the attribute again and its check for removal runs in a timeout.
  await expect.poll(state).toEqual(['a', false]);
  // By keyboard one passes it by, also when it scrolls.
  document.body.innerHTML =
    '<button>Menu</button><section style="height: 40px; overflow: auto"><p>Words</p></section>';
  const [scroller, menu] = [document.querySelector('section'), document.querySelector('button')];
  // A text of 400 pixels in a box of 40 makes the box scroll, which can make it a Tab stop without
  // any `tabindex`.
  document.querySelector('p')?.setAttribute('style', 'height: 400px');
  allowPassingFocus(scroller);
  menu?.focus();
  await userEvent.tab();
  expect(document.activeElement).not.toBe(scroller);
  document.body.replaceChildren();
});
