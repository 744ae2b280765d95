/*
 * Runs extension pages in real frames and judges them by what they report. A test puts a script
 * under the entry of a renderer, the scripted bridge wraps it into a page, and the page calls run
 * once it has been handed its port. A report travels as a tool call through the host to the
 * bridge, which adds it to one shared list. Since frames work at their own pace, the tests poll
 * that list, and they must set their scripts before anything is rendered.
 */
import axe from 'axe-core';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { JsonRecord } from '../../../shared/api/json_record';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import '../../design/design.css';
import { setRendererCatalog } from '../../stores/renderer_catalog';
import { activeLocale } from '../../texts/active_locale';
import { sidePanels } from '../side_panels';
import { SpeechQuestion } from '../speaking/speech_question';
import PluginRendererHost from './plugin_renderer_host';
import { pluginTabs } from './plugin_tabs';

/** Frames take their time on a busy machine. */
const eventually = (check: () => void) => vi.waitFor(check, 10_000);

/**
 * A renderer that reports with its tool, the only way on which anything can leave it. The head in its comment is a trap
 * for whoever looks for the place of the policy.
 */
const rendererPage = (script: string) => `<!-- <head> --><script>
  let port, ports = 0;
  const waiting = new Map();
  const ask = (method, payload) => new Promise((resolve) => {
    const id = waiting.size;
    waiting.set(id, resolve);
    port.postMessage({ id, method, payload });
  });
  const report = (value) => ask('tool.invoke', { toolName: 'report', arguments: { value } });
  addEventListener('message', ({ data }) => {
    if (data.type !== 'tessarin-renderer-port') return;
    ports += 1;
    port = data.port;
    port.onmessage = ({ data: { id, result, error, event, payload } }) => {
      if (event) return void report([event, payload.mode ?? payload.placement ?? payload]);
      waiting.get(id)?.(result ?? error);
    };
    run(data);
  });
  parent.postMessage({ type: 'tessarin-renderer-ready' }, '*');
  ${script}
</script>`;

/** Everything that the renderer has reported. */
let reports: unknown[];
/**
 * Page scripts by entry, looked up when a frame loads its asset; a change after that has no effect
 * on a running page.
 */
let scripts: Record<string, string>;
let root: Root;

beforeEach(() => {
  // Fixed because the test of messages compares Chinese texts.
  activeLocale.set('zh-CN');
  reports = [];
  scripts = {};
  scriptBridge({
    loadPluginRendererAsset: async ({ entry, ...ids }) => ({
      ...ids,
      mime: 'text/html',
      html: rendererPage(scripts[entry] ?? ''),
    }),
    async invokePluginRendererTool(input) {
      const { value } = input.arguments as JsonRecord;
      reports.push(value);
      // Just the value "saved" is answered with this event in its output, which the host has to
      // pass on to the page as renderer.updated. Other reports get no output and so set off no
      // event.
      const event = { type: 'plugin.renderer.updated', revision: 2 };
      return { success: true, output: value === 'saved' ? JSON.stringify({ event }) : null };
    },
    readProjectResource: async ({ path }) => ({
      ok: true,
      mime: 'text/markdown',
      etag: '',
      bytes: new TextEncoder().encode(`text of ${path}`),
    }),
  });
  // Reading is permitted and sending messages is not, which the first test relies on for its
  // second refusal.
  const common = { allowedTools: ['report'], permissions: ['host.readResource'] };
  // The two renderers differ in id and entry, so going from an .md to a .txt file gives the host
  // another key and thus a new frame.
  setRendererCatalog([
    { id: '@a.b:md', entry: 'md.html', placements: ['drawer-tab'], match: { extensions: ['md'] }, ...common },
    {
      id: '@a.b:txt',
      entry: 'txt.html',
      placements: ['drawer-tab'],
      match: { extensions: ['txt'] },
      ...common,
    },
  ]);
  const element = document.createElement('div');
  element.style.cssText = 'display: flex; height: 500px';
  root = createRoot(document.body.appendChild(element));
});

afterEach(() => {
  root.unmount();
  removeBridge();
  // The class sits on the root element, which emptying the body doesn't touch; left there, the
  // next test would start in the dark theme.
  document.documentElement.classList.remove('dark');
  document.body.replaceChildren();
  localStorage.clear();
});

/**
 * Goes into the same root each time, so two .md files in a row share one mounted frame.
 */
const show = (path: string) =>
  root.render(<PluginRendererHost target={{ path, projectId: 'p1' }} placement="drawer-tab" />);

test('a renderer shows a file, runs its tool and no other, and hears of changes', async () => {
  scripts['md.html'] = `
    async function run({ apiVersion, init }) {
      const { text } = await ask('host.readResource', {});
      await report([apiVersion, init.target.path, init.theme.mode, text]);
      await report(await ask('tool.invoke', { toolName: 'delete' }));
      await report(await ask('host.sendMessage', { text: 'Hi' }));
      await report('saved');
      await report('answered');
    }`;
  // The delay leaves time for a second port to arrive, so that the count of ports would show it.
  scripts['txt.html'] =
    `function run({ init }) { setTimeout(() => report([init.target.path, ports]), 100); }`;
  show('a.md');
  const denied = (reason: string) => `[PERMISSION_DENIED] ${reason}`;
  // The page awaits one answer before its next step, so the order counts too: the update has to
  // reach the page before the answer to "saved" lets it go on to "answered".
  await eventually(() =>
    expect(reports).toEqual([
      [1, 'a.md', 'light', 'text of a.md'],
      denied("tool 'delete' is not allowlisted for renderer '@a.b:md'"),
      denied("renderer '@a.b:md' lacks 'host.sendMessage' permission"),
      'saved',
      ['renderer.updated', { type: 'plugin.renderer.updated', revision: 2 }],
      'answered',
    ]),
  );

  reports = [];
  // The renderer stays the same, so its page lives on and hears of the new target. Had it been
  // loaded again, run would have reported its start values instead.
  show('b.md');
  await eventually(() => expect(reports).toEqual([['context.updated', 'drawer-tab']]));
  document.documentElement.classList.add('dark');
  await eventually(() => expect(reports.at(-1)).toEqual(['theme.updated', 'dark']));
  show('c.txt');
  await eventually(() => expect(reports.at(-1)).toEqual(['c.txt', 1]));
  // One report each for the context, the theme and the new page: nothing was started or told
  // twice.
  expect(reports).toHaveLength(3);
});

test('a page among messages speaks in their conversation alone, after the user’s yes', async () => {
  scripts['md.html'] = `
    async function run() {
      for (const text of ['Hi', 'Anybody?']) await report(await ask('host.sendMessage', { text }));
    }`;
  const permissions = ['host.sendMessage'];
  // Without any match this renderer is found by the id that the target names. The part of that id
  // before the colon shows up again in the message said.
  setRendererCatalog([{ id: '@tessarin.core:md', entry: 'md.html', permissions, allowedTools: ['report'] }]);
  const said: unknown[] = [];
  const hear = (event: Event) => {
    event.preventDefault();
    if (event instanceof CustomEvent) said.push([event.detail.sessionId, event.detail.params.message]);
  };
  // The listener is gone after one event, so the second message finds no conversation and the page
  // gets a refusal as its answer, although the user agreed to send it.
  window.addEventListener('tessarin:openui-action', hear, { once: true });
  root.render(
    <>
      <SpeechQuestion />
      <PluginRendererHost
        target={{ rendererId: '@tessarin.core:md', sessionId: 's1' }}
        placement="message-block"
      />
    </>,
  );
  // Waits for the expected text before it presses the button, so that a yes can't go to the
  // question of another message.
  const sendWhenAsked = (text: string) =>
    eventually(async () => {
      await expect.element(page.getByTestId('speech-text')).toHaveTextContent(text);
      await page.getByTestId('speech-send').click();
    });
  await sendWhenAsked('Hi');
  await eventually(() => expect(reports).toEqual([{ ok: true }]));
  expect(said).toEqual([['s1', '来自插件 @tessarin.core：\n\nHi']]);
  await sendWhenAsked('Anybody?');
  await eventually(() => expect(reports.at(-1)).toBe('这里没有可以接收它的会话。'));
});

test('a renderer reaches neither the network nor the page around it nor any storage', async () => {
  // With an entry, a storage that can be read has the length 1 and counts as reached. An empty one
  // would be rejected just like a blocked one and prove nothing.
  localStorage.setItem('secret', 'text');
  // An attempt counts as reached when it neither throws nor rejects. The no-cors mode keeps a
  // missing CORS header from failing the request, so a failure has another cause. For the frame,
  // whichever comes first decides: its load or the report of a policy violation. The last entry
  // has to succeed, which shows that the loop and the report themselves work.
  scripts['md.html'] = `
    const reach = {
      network: () => fetch('${location.origin}', { mode: 'no-cors' }),
      frame: () => new Promise((resolve, reject) => {
        addEventListener('securitypolicyviolation', reject);
        document.documentElement.append(Object.assign(document.createElement('iframe'), { src: '${location.origin}', onload: resolve }));
      }),
      storage: () => localStorage.length || Promise.reject(),
      cookies: () => document.cookie,
      database: () => indexedDB.open('x').onsuccess,
      parent: () => parent.document.title,
      bridge: () => parent.reraviziVesktop.log,
      leaveTop: () => { top.location.href = 'about:blank'; },
      control: () => 'reached',
    };
    async function run() {
      const reached = [];
      for (const [name, attempt] of Object.entries(reach)) {
        await Promise.resolve().then(attempt).then(() => reached.push(name), () => {});
      }
      report(reached);
    }`;
  show('a.md');
  await eventually(() => expect(reports).toEqual([['control']]));
});

test('tabs keep their renderers alive, also behind a closed drawer, and work by keyboard', async () => {
  scripts['md.html'] = `function run({ init }) { report('start ' + init.target.path); }`;
  // Only the drawers are rendered; the tabs reach them through the shared store.
  root.render(<sidePanels.Drawers />);
  for (const path of ['a.md', 'b.md', 'c.md']) pluginTabs.openTab({ path, projectId: 'p1' });
  const tab = (name: string) => page.getByRole('tab', { name });
  // All three pages start although one tab at a time is on show.
  await eventually(() => expect(reports).toHaveLength(3));
  // The rule that is switched off wants axe to be loaded inside the frames too, and these pages
  // don't load it.
  const { violations } = await axe.run('[data-testid="plugin-tab-drawer"]', {
    rules: { 'frame-tested': { enabled: false } },
  });
  expect(violations.map(({ id, nodes }) => [id, nodes.map(({ html }) => html)])).toEqual([]);

  await tab('c.md').click();
  await expect.element(tab('c.md')).toHaveFocus();
  // The last tab is active, so a step to the right wraps round to the first. Deleting that one
  // then moves the focus to its neighbour.
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(tab('a.md')).toHaveFocus();
  await userEvent.keyboard('{Delete}');
  await expect.element(tab('b.md')).toHaveFocus();
  await page.getByTestId('plugin-drawer-close').click();
  await expect.element(page.getByTestId('plugin-tab-drawer')).not.toBeVisible();
  // The same target again has to select the tab that is there and open the drawer, not add another
  // tab.
  pluginTabs.openTab({ path: 'c.md', projectId: 'p1' });
  await expect.element(tab('c.md')).toHaveAttribute('aria-selected', 'true');
  await expect.element(page.getByTestId('plugin-tab-drawer')).toBeVisible();
  // Sorted because frames may load in any order. Three starts in all mean that neither hiding,
  // switching nor opening again has reloaded a page.
  expect(reports.toSorted()).toEqual(['start a.md', 'start b.md', 'start c.md']);
});
