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
  await expect.poll(state).toEqual(['a', false]);
  document.querySelector('a')?.remove();
  area?.setAttribute('style', 'height: 40px; overflow: auto; padding-bottom: 400px');
  button?.focus();
  await userEvent.tab({ shift: true });
  expect(state()).toEqual(['body', false]);
  document.body.replaceChildren();
});
