/*
 * Checks that a dialog which comes up by itself can't be answered by accident. It tries clicks
 * before the buttons are enabled, then stray keys, then a burst of clicks, and at last one
 * deliberate click, which has to count. The order matters, as the same dialog stays open
 * throughout.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { ConfirmDialog } from './confirm_dialog';

it('takes no answer to a question that has come up by itself until it can have been read', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const [onConfirm, onClose] = [vi.fn(), vi.fn()];
  const testids = { dialog: 'question', confirm: 'yes', cancel: 'no' };
  const texts = { title: 'It wants to open a page', question: 'May it?', action: 'Open the page' };
  // Drawn synchronously, so that the clicks in the loop below meet the buttons while they are
  // still disabled.
  flushSync(() => root.render(<ConfirmDialog isUncalled {...{ ...texts, testids, onConfirm, onClose }} />));
  const confirm = page.getByTestId('yes');
  for (const button of document.querySelectorAll('button')) button.click();
  expect([onConfirm.mock.calls, onClose.mock.calls]).toEqual([[], []]);
  await expect.element(confirm).toBeEnabled();
  // A key of the sentence that was being written.
  await userEvent.keyboard(' {Enter}');
  expect([onConfirm.mock.calls, onClose.mock.calls]).toEqual([[], []]);
  // Somebody clicks away in a game below; some desktops count no further than three.
  for (const detail of [3, 1, 2, 3, 1]) {
    confirm.element().dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    confirm.element().dispatchEvent(new MouseEvent('click', { bubbles: true, detail }));
  }
  expect(onConfirm).not.toHaveBeenCalled();
  // The refused clicks must not have made the question unanswerable.
  await confirm.click();
  expect(onConfirm).toHaveBeenCalledOnce();
  root.unmount();
});
