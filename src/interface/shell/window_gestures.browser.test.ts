/*
 * Checks in a real page where dropped files end up: with the composer of the conversation, with
 * `refuseFiles`, or nowhere when the drag began in the page itself.
 */
import { afterEach, expect, it } from 'vitest';
import { installWindowGestures } from './window_gestures';

afterEach(() => document.body.replaceChildren());

it('hands files to the text field of the conversation that they are dropped on, and refuses others', () => {
  document.body.innerHTML = `
    <div class="conversation-stage"><p>Words</p><div data-testid="chat-composer"></div></div>
    <div class="conversation-stage"><p>Only to be read</p></div>`;
  // Collects both outcomes in one list, so their order is checked, too.
  const taken: string[] = [];
  document.querySelector('[data-testid="chat-composer"]')?.addEventListener('drop', (event) => {
    taken.push(...[...((event as DragEvent).dataTransfer?.files ?? [])].map(({ name }) => name));
    event.preventDefault();
  });
  const uninstall = installWindowGestures({
    toggleMaximized: () => {},
    refuseFiles: () => taken.push('refused'),
  });
  const drop = (place: Element, name: string) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['a'], name));
    place.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }));
  };
  // The first paragraph shares its conversation with a composer, the second has none.
  const [talk, record] = document.querySelectorAll('p');
  if (!talk || !record) throw new Error('The places are missing.');
  // A picture of the conversation that was only moved a little.
  talk.dispatchEvent(new DragEvent('dragstart', { bubbles: true }));
  // Falls between 'dragstart' and 'dragend', so it is neither passed on nor refused and leaves no
  // trace in `taken`.
  drop(talk, 'own.png');
  talk.dispatchEvent(new DragEvent('dragend', { bubbles: true }));
  drop(talk, 'a.txt');
  drop(record, 'b.txt');
  uninstall();
  expect(taken).toEqual(['a.txt', 'refused']);
});
