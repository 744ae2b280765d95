/*
 * Renders the picker beside two text fields and notes who has the focus at three moments: after
 * mounting, after an act, and after unmounting. `follow` builds the body anew on each call, so
 * that no run finds the fields of another.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { userEvent } from 'vitest/browser';
import { PickerField } from './picker_field';

const picker = {
  id: 1,
  area: { x: 200, y: 200, width: 99, height: 20 },
  type: 'time',
  value: '',
  attributes: {},
  options: [],
};
const findField = (id: string) => document.querySelector<HTMLElement>(`#${id}`);

/** Which field has the focus while the list is there, after something was done, and once the list has gone. */
async function follow(start: string, act: () => void): Promise<(string | undefined)[]> {
  document.body.innerHTML = '<textarea id="chat"></textarea><textarea id="page"></textarea><div></div>';
  const root = createRoot(document.body.lastElementChild ?? document.body);
  // The click gives the field its focus and also the user activation without which `showPicker`
  // throws.
  await userEvent.click(findField(start) ?? document.body);
  const field = (
    <PickerField
      picker={picker}
      pageField={{ current: findField('page') }}
      onPick={() => root.render(null)}
      onKey={() => {}}
    />
  );
  const focused: (string | undefined)[] = [];
  for (const step of [
    () => flushSync(() => root.render(field)),
    act,
    () => flushSync(() => root.render(null)),
  ]) {
    step();
    // The picker has no id, so it shows up by its tag name, `input`.
    focused.push(document.activeElement?.id || document.activeElement?.localName);
  }
  return focused;
}

it('gives the keyboard to the list of a page, and back, while the user is in that page', async () => {
  expect(await follow('page', () => {})).toEqual(['input', 'input', 'page']);
  // With the focus in the chat, the picker answers null at once and doesn't take the keyboard.
  expect(await follow('chat', () => {})).toEqual(['chat', 'chat', 'chat']);
});

it('leaves the keyboard to the field that was pressed, also where the open list hid the press', async () => {
  expect(await follow('page', () => findField('chat')?.focus())).toEqual(['input', 'chat', 'chat']);
  const release = () => {
    const { x: clientX = 0, y: clientY = 0 } = findField('chat')?.getBoundingClientRect() ?? {};
    // A release without its press, 5 pixels inside the chat field: the picker finds the field by
    // these coordinates, as the event's target is the window.
    window.dispatchEvent(new PointerEvent('pointerup', { clientX: clientX + 5, clientY: clientY + 5 }));
  };
  expect(await follow('page', release)).toEqual(['input', 'chat', 'chat']);
});
