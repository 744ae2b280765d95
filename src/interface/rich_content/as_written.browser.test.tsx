/*
 * Checks in a real browser that `AsWritten` leaves a selection alone while its text grows.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { AsWritten } from './as_written';

test('what is selected in a text stays so while more is written', () => {
  const place = document.createElement('pre');
  document.body.append(place);
  const root = createRoot(place);
  const write = (text: string) => flushSync(() => root.render(<AsWritten text={text} isGrowing />));
  write('one\ntwo\nth');
  const line = document.createTreeWalker(place, NodeFilter.SHOW_TEXT, (node) =>
    node.textContent === 'two\n' ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP,
  );
  // `nextNode` moves the walker to the 'two' line, so `currentNode`, evaluated after it, is that
  // same text node.
  getSelection()?.setBaseAndExtent(line.nextNode() ?? place, 0, line.currentNode, 3);
  // The second step brings 30000 characters at once.
  for (const more of ['ree\n', 'four\n'.repeat(6000)]) {
    write(`one\ntwo\nth${more}`);
    expect(String(getSelection())).toBe('two');
  }
});
