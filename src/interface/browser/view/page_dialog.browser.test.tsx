import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { PageDialog } from './page_dialog';

it('takes no key of a text that is being written for leaving the page', async () => {
  const container = document.body.appendChild(document.createElement('div'));
  const root = createRoot(container);
  const onAnswer = vi.fn();
  const dialog = { type: 'beforeunload', site: 'example.com', message: '', defaultText: '' } as const;
  root.render(<PageDialog dialog={dialog} onAnswer={onAnswer} />);
  await expect.element(page.getByRole('button').first()).toHaveFocus();
  await userEvent.keyboard('a b{Enter}');
  expect(onAnswer.mock.calls.map(([isAccepted]) => isAccepted)).toEqual([false, false]);
  root.unmount();
  container.remove();
});
