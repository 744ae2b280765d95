import { createRoot } from 'react-dom/client';
import { afterEach, expect, it } from 'vitest';
import { ScriptedFrame } from './scripted_frame';

const place = document.createElement('div');
const root = createRoot(place);
afterEach(() => root.unmount());

it('shows a page again that loads itself anew', async () => {
  document.body.append(place);
  const said: unknown[] = [];
  window.addEventListener('message', ({ data }) => ['first', 'second'].includes(data) && said.push(data));
  const html = `<script>
    parent.postMessage(name || 'first', '*');
    if (!name) addEventListener('load', () => setTimeout(() => { name = 'second'; location.reload(); }));
  </script>`;
  root.render(<ScriptedFrame title="Page" html={html} />);
  await expect.poll(() => said).toEqual(['first', 'second']);
});
