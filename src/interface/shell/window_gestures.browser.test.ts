import { afterEach, expect, it } from 'vitest';
import { installWindowGestures } from './window_gestures';

afterEach(() => document.body.replaceChildren());

it('hands files to the text field of the conversation that they are dropped on, and refuses others', () => {
  document.body.innerHTML = `
    <div class="conversation-stage"><p>Words</p><div data-testid="chat-composer"></div></div>
    <div class="conversation-stage"><p>Only to be read</p></div>`;
  const taken: string[] = [];
  document.querySelector('[data-testid="chat-composer"]')?.addEventListener('drop', (event) => {
    taken.push(...[...((event as DragEvent).dataTransfer?.files ?? [])].map(({ name }) => name));
    event.preventDefault();
  });
  const uninstall = installWindowGestures({
    toggleMaximized: () => {},
    refuseFiles: () => taken.push('refused'),
  });
  for (const place of document.querySelectorAll('p')) {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File(['a'], 'a.txt'));
    place.dispatchEvent(new DragEvent('drop', { bubbles: true, cancelable: true, dataTransfer }));
  }
  uninstall();
  expect(taken).toEqual(['a.txt', 'refused']);
});
