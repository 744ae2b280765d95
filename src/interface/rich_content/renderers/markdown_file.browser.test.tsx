/*
 * Mounts the real renderer host in a browser and follows a Markdown file from the scripted bridge
 * to the screen. A test scripts the bridge before it renders, because a target without text of its
 * own is read as soon as it is mounted. The root and a catalog with one text renderer are set up
 * anew before a test and removed after it.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { RendererTarget } from '../../../shared/api/window_records';
import { TEXT_RENDERER_ID } from '../../../shared/core_extension';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { setRendererCatalog } from '../../stores/renderer_catalog';
import PluginRendererHost from './plugin_renderer_host';

let root: Root;

beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
  const match = { extensions: ['.md', '.txt'] };
  setRendererCatalog([{ id: TEXT_RENDERER_ID, entry: 'text.html', placements: ['drawer-tab'], match }]);
});

afterEach(() => {
  root.unmount();
  removeBridge();
  setRendererCatalog([]);
  document.body.replaceChildren();
});

/**
 * Rendering again into the same root updates the mounted host, so successive calls act like a
 * target that changes under an open view.
 */
const show = (target: RendererTarget) =>
  root.render(<PluginRendererHost target={{ projectId: 'p', ...target }} placement="drawer-tab" />);

test('shows a Markdown file as answers read, and leaves other texts to their page', async () => {
  const { calls } = scriptBridge({
    readProjectResource: async ({ path }) => {
      if (path === 'gone.md') throw new Error('No such file');
      return {
        ok: true,
        mime: 'text/markdown',
        etag: '',
        bytes: new TextEncoder().encode('vector<std::string> $x$'),
      };
    },
    loadPluginRendererAsset: async (ids) => ({ ...ids, mime: 'text/html', html: '<p>Frame</p>' }),
  });
  show({ path: 'docs/a.md' });
  await expect.element(page.getByText('vector<std::string>')).toBeVisible();
  await expect.poll(() => document.querySelector('.katex'), { timeout: 15_000 }).not.toBeNull();
  // In Markdown, <std::string> has the form of an autolink with the scheme "std", so an anchor
  // here would mean that the type was taken for an address.
  expect(document.querySelector('.markdown a')).toBeNull();

  show({ path: 'docs/a.md', content: '**Changed**' });
  await expect.element(page.getByText('Changed')).toBeVisible();
  show({ path: 'gone.md' });
  await expect.element(page.getByRole('alert')).toHaveTextContent('No such file');
  // This has to stand before the .txt target below, which does load the renderer's page.
  expect(calls.map(([name]) => name)).not.toContain('loadPluginRendererAsset');

  show({ path: 'a.txt', content: '**a**' });
  await expect.element(page.getByTestId('plugin-renderer-iframe')).toBeVisible();
});

test('a file that an agent changes is read again, and the user goes on at the same words', async () => {
  // The scripted read encodes whatever this variable holds at that moment, so a new value acts as
  // a change on disk.
  let lines = Array.from({ length: 200 }, (_, number) => `Line ${number}`);
  const bridge = scriptBridge({
    readProjectResource: async () => {
      const bytes = new TextEncoder().encode(lines.join('\n\n'));
      return { ok: true, mime: 'text/markdown', etag: '', bytes };
    },
  });
  const place = document.body.firstElementChild;
  place?.setAttribute('style', 'display: flex; flex-direction: column; height: 300px');
  show({ path: 'notes.md', content: lines.join('\n\n') });
  const line = page.getByText('Line 90', { exact: true });
  await expect.element(line).toBeInTheDocument();
  line.element().scrollIntoView({ block: 'center' });
  getSelection()?.selectAllChildren(line.element());
  const look = () => [Math.round(line.element().getBoundingClientRect().top), String(getSelection())];
  const before = look();

  lines = ['New', ...lines.with(150, 'Changed')];
  const event = { eventType: 'tool_result', toolName: 'file.write', sessionId: 's' };
  // The target came with its text, so nothing has been read yet; this event sets off the first
  // read.
  bridge.push('onChatStreamEvent', { requestId: 'r', sessionId: 's', type: 'event', event });
  await expect.element(page.getByText('Changed')).toBeInTheDocument();
  expect(look()).toEqual(before);
});
