/*
 * Drives the long text area in a real browser, inside a form dialog, with real keys, input method
 * events and made-up paste events. The form copies its state into a variable at each render, and
 * the tests compare that copy with what the keys should have produced. Every test first waits for
 * the field to have focus, because the keys go to whatever is focused.
 */
import { useState } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import '../../design/design.css';
import { DialogContent, DialogTitle } from '../../design/dialog';
import { FormDialog } from '../../design/form_dialog';
import { FormField } from '../../design/form_field';
import { LongTextarea } from './long_textarea';

/**
 * About 120,000 characters, well over the 50,000 at which the field changes its kind.
 */
const lines = Array.from({ length: 12_000 }, (_, index) => `line ${index}\n`).join('');
/**
 * Looked up anew at each use: a long paste replaces the text area by another element with the same
 * label.
 */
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
        <FormField label="Label">
          <LongTextarea
            autoFocus
            aria-label="Text"
            placeholder="Hint"
            value={value}
            onValueChange={setValue}
          />
        </FormField>
        <button type="button" onClick={() => setValue('other')}>
          Elsewhere
        </button>
      </DialogContent>
    </FormDialog>
  );
}

/**
 * The browser inserts nothing for an event made by a script, so any change of the text comes from
 * the paste handlers.
 */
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
  // Three steps back give 'begin end' with the caret where the paste began, so Y lands after
  // 'begin'.
  await userEvent.keyboard('{Control>}zzz{/Control}Y');
  expect(text).toBe('beginY end');
  // A value set from outside starts a new editor, and a short one brings the plain text area back.
  await userEvent.click(page.getByText('Elsewhere'));
  await expect.element(field()).toHaveValue('other');
});

it('takes back what was typed before a long text was pasted, and the words of an input method one by one', async () => {
  root.render(<Form start="one two" />);
  await expect.element(field()).toHaveFocus();
  await userEvent.keyboard('{Control>}{End}{Backspace}{/Control}');
  for (const word of ['你', '好']) {
    // The two letters are only composed and must not become an undo step; the word that replaces
    // them does.
    await cdp().send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
    await cdp().send('Input.insertText', { text: word });
  }
  paste(lines);
  const texts = [];
  // The fifth undo finds nothing left and must change nothing; the two redos then start from 'one
  // two'.
  for (const key of ['z', 'z', 'z', 'z', 'z', 'y', 'y']) {
    await userEvent.keyboard(`{Control>}${key}{/Control}`);
    texts.push(text);
  }
  expect(texts).toEqual(['one 你好', 'one 你', 'one ', 'one two', 'one two', 'one ', 'one 你']);
  // Ctrl+Shift+Z on a Russian keyboard.
  const russian = { key: 'Я', code: 'KeyZ', windowsVirtualKeyCode: 90, modifiers: 2 + 8 };
  // The key's letter is not a Latin z, so the redo has to be recognized by its key code.
  await cdp().send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...russian });
  await expect.poll(() => text).toBe('one 你好');
});

it('keeps what is selected when a picture without a text is pasted', async () => {
  const short = lines.slice(0, 49_999);
  root.render(<Form start={short} />);
  await expect.element(field()).toHaveFocus();
  // Typing brings the text to 50,002 characters, yet the plain text area stays, since only a paste
  // or an outside value switches it.
  await userEvent.keyboard('{Control>}{End}{/Control}xxx{Control>}a{/Control}');
  // With no check for an empty paste, 50,002 + 0 would count as too long and the selected text
  // would be replaced by nothing.
  paste('');
  await userEvent.keyboard('{ArrowRight}!');
  expect(text).toBe(`${short}xxx!`);
});

it('is found by its label, and says what belongs there once a long text is gone', async () => {
  root.render(<Form start={lines} />);
  await expect.element(field()).toHaveFocus();
  const shownHint = () =>
    getComputedStyle(field().element().firstElementChild ?? document.body, '::before').content;
  expect(shownHint()).toBe('""');
  await userEvent.keyboard('{Control>}a{/Control}{Delete}');
  expect(shownHint()).toBe('"Hint"');
  await userEvent.click(page.getByText('Form'));
  await expect.element(field()).not.toHaveFocus();
  // A label does not focus an editable div by itself, so this relies on the click listener that
  // the field adds.
  await userEvent.click(page.getByText('Label'));
  await expect.element(field()).toHaveFocus();
});

it('opens with a long text, and a dialog asks before it drops what was changed there', async () => {
  root.render(<Form start={lines} />);
  await expect.element(field()).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  // The line feed at the very end shows that the field opens with its caret behind the text.
  expect(text).toBe(`${lines}\n`);
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTestId('btn-discard-changes')).toBeVisible();
  expect(close.mock.calls).toEqual([]);
});
