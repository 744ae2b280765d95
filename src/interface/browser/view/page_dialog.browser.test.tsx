/*
 * Mounts the dialog beside two text fields, one for the page and one for a chat, and checks when
 * its buttons answer and who has the focus. `ask` renders synchronously, so the dialog's layout
 * effects have run when it returns. The tests about focus set it before they ask, since the dialog
 * decides by the focus that it finds.
 */
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BrowserViewDialog } from '../../../shared/api/browser_view';
import { PageDialog } from './page_dialog';

const onAnswer = vi.fn();
let root: Root;
let container: HTMLElement;

function ask(type: BrowserViewDialog['type']): void {
  const dialog = { id: 1, type, site: 'example.com', message: 'Sure?', defaultText: '' };
  const pageField = { current: container.querySelector<HTMLElement>('#page') };
  flushSync(() => root.render(<PageDialog dialog={dialog} pageField={pageField} onAnswer={onAnswer} />));
}

beforeEach(() => {
  onAnswer.mockReset();
  container = document.body.appendChild(document.createElement('div'));
  container.innerHTML = '<textarea id="page"></textarea><textarea id="chat"></textarea><div></div>';
  // The dialog gets the last, empty div, so both fields outlive its rendering.
  root = createRoot(container.lastElementChild ?? container);
});

afterEach(() => {
  root.unmount();
  container.remove();
});

const focus = (id: string) => container.querySelector<HTMLElement>(id)?.focus();

const buttons = () => [...container.querySelectorAll('button')];
const isReadable = () => buttons().every((button) => button.ariaDisabled === 'false');

it.each(['prompt', 'download', 'beforeunload', 'resend'] as const)(
  'takes no answer to a %s that was meant for what stood there before',
  async (type) => {
    ask(type);
    // The dialog marks its buttons by aria-disabled alone, so these clicks reach the handlers and
    // must be turned down there.
    for (const button of buttons()) button.click();
    expect(onAnswer).not.toHaveBeenCalled();
    await expect.poll(isReadable).toBe(true);
    buttons().at(-1)?.click();
    expect(onAnswer.mock.calls).toEqual([[true, '']]);
  },
);

it('takes no key of a text that is being written for leaving the page', async () => {
  focus('#page');
  ask('beforeunload');
  await expect.element(page.getByRole('button').first()).toHaveFocus();
  await expect.poll(isReadable).toBe(true);
  // The refusing button has the focus: the letters do nothing, while the space and Enter each
  // press it. That makes two refusals and no leaving.
  await userEvent.keyboard('a b{Enter}');
  expect(onAnswer.mock.calls).toEqual([
    [false, ''],
    [false, ''],
  ]);
});

it('leaves the focus to what is written elsewhere', async () => {
  focus('#chat');
  ask('prompt');
  await userEvent.keyboard('secret');
  expect(container.querySelector<HTMLTextAreaElement>('#chat')?.value).toBe('secret');
});

it('lets a text go on where an answer by mouse has broken it off', async () => {
  focus('#chat');
  ask('alert');
  await expect.poll(isReadable).toBe(true);
  await userEvent.click(page.getByRole('button'));
  // The click moved the focus from the chat into the form, which noted where it came from;
  // unmounting gives it back there.
  flushSync(() => root.render(null));
  expect(document.activeElement?.id).toBe('chat');
});
