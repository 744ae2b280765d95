import { useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import '../../design/design.css';
import { DialogContent, DialogTitle } from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { LongTextarea } from './long_textarea';

const lines = Array.from({ length: 12_000 }, (_, index) => `line ${index}\n`).join('');
const field = () => page.getByLabelText('Text');
const close = vi.fn();
let root: Root;
let text = '';

function Form({ start }: { start: string }) {
  const [value, setValue] = useState(start);
  text = value;
  return (
    <FormDialog onClose={close}>
      <DialogContent>
        <DialogTitle>Form</DialogTitle>
        <LongTextarea autoFocus aria-label="Text" value={value} onValueChange={setValue} />
        <button type="button" onClick={() => setValue('other')}>
          Elsewhere
        </button>
      </DialogContent>
    </FormDialog>
  );
}

function paste(pasted: string): void {
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', pasted);
  field()
    .element()
    .dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }));
}

beforeEach(() => {
  const place = document.createElement('div');
  document.body.replaceChildren(place);
  root = createRoot(place);
});
afterEach(() => root.unmount());

it('goes on in paragraphs when a long text is pasted, also for undo', async () => {
  root.render(<Form start="begin end" />);
  await expect.element(field()).toHaveFocus();
  await userEvent.keyboard('{Control>}{Home}{/Control}{ArrowRight>5/}');
  paste(lines.replaceAll('\n', '\r\n'));
  await userEvent.keyboard('X{Enter}');
  expect(text).toBe(`begin${lines}X\n end`);
  await userEvent.keyboard('{Control>}zzz{/Control}Y');
  expect(text).toBe('beginY end');
  await userEvent.click(page.getByText('Elsewhere'));
  await expect.element(field()).toHaveValue('other');
});

it('opens with a long text, and a dialog asks before it drops what was changed there', async () => {
  root.render(<Form start={lines} />);
  await expect.element(field()).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(text).toBe(`${lines}\n`);
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTestId('btn-discard-changes')).toBeVisible();
  expect(close.mock.calls).toEqual([]);
});
