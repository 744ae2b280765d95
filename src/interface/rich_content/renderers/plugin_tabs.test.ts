/*
 * Checks how drawer tabs are opened, reused, closed, maximized and moved into windows, and how a
 * tab gets its title. Each tab test builds its own tabs over a catalog with a single renderer for
 * `.md` files, so no state passes between them. It compares a compact picture of the state after a
 * run of calls, whose order matters.
 */
import { expect, it } from 'vitest';
import type { RendererTarget } from '../../../shared/api/window_records';
import { createRendererCatalog, normalizeRendererSpec } from '../../stores/renderer_catalog';
import { createPluginTabs } from './plugin_tabs';
import { titleOfTarget } from './tab_title';

function openTabs({ opensWindows = true } = {}) {
  const { setRendererCatalog, resolveRenderer } = createRendererCatalog();
  setRendererCatalog([
    {
      id: '@a.b:text',
      placements: ['drawer-tab', 'window'],
      match: { extensions: ['md'] },
      icon: 'file-text',
    },
  ]);
  const windows: unknown[] = [];
  const tabs = createPluginTabs({
    resolveRenderer,
    getLocale: () => 'zh-CN',
    nameConversationOnShow: () => undefined,
    // `push` returns the new length, at least 1, so the payload is recorded in either case and the
    // result is `opensWindows`.
    openWindow: async (payload) => windows.push(payload) > 0 && opensWindows,
  });
  /** The paths of the tabs, the active one in brackets. */
  const shown = () => {
    const { tabs: list, activeTabId, open, maximized } = tabs.state.get();
    const names = list.map(({ id, target }) => (id === activeTabId ? `[${target.path}]` : target.path));
    return [names.join(' '), open, maximized];
  };
  return { tabs, windows, shown };
}

it('shows the same thing in the same tab, and what no renderer takes in none', () => {
  const { tabs, shown } = openTabs();
  const first = tabs.openTab({ path: 'a.md', title: 'A', mime: 'x' });
  tabs.openTab({ path: 'b.md' });
  // The blank title leaves the tab's title at 'A', while the target is merged member by member:
  // `mime` stays from the first call and `content` is added.
  const again = tabs.openTab({ path: 'a.md', title: ' ', content: 'new' });
  expect(again).toEqual({
    ...first,
    target: { path: 'a.md', title: ' ', mime: 'x', content: 'new', rendererId: '@a.b:text' },
  });
  // No renderer matches `.exe`, and the one for `.md` does not offer the sidebar; neither call may
  // change the tabs.
  expect([tabs.openTab({ path: 'a.exe' }), tabs.openTab({ path: 'a.md' }, { placement: 'sidebar' })]).toEqual(
    [null, null],
  );
  expect(shown()).toEqual(['[a.md] b.md', true, false]);
});

it('activates the neighbour of a closed tab, and closes with the last', () => {
  const { tabs, shown } = openTabs();
  const [a, b, c] = ['a.md', 'b.md', 'c.md'].map((path) => tabs.openTab({ path })?.id ?? '');
  tabs.activateTab(b ?? '');
  tabs.toggleMaximize();
  // Closing index 1 of a, b, c leaves a, c, and index 1 is now c, which becomes active.
  tabs.closeTab(b ?? '');
  expect(shown()).toEqual(['a.md [c.md]', true, true]);
  // Nothing follows c, so the last tab left takes over; an unknown id changes nothing.
  tabs.closeTab(c ?? '');
  tabs.closeTab('gone');
  expect(shown()).toEqual(['[a.md]', true, true]);
  tabs.closeTab(a ?? '');
  // Closing the last tab has reset `maximized`, and a closed drawer cannot be maximized again.
  tabs.toggleMaximize();
  expect(shown()).toEqual(['', false, false]);
});

it('moves a tab into a window, but keeps it when there is none', async () => {
  const { tabs, windows, shown } = openTabs();
  const tab = tabs.openTab({ path: 'a.md' });
  // Goes straight to `openWindow` and makes no tab, so b.md is recorded before a.md.
  tabs.openTab({ path: 'b.md' }, { placement: 'window' });
  expect(await tabs.popOutTab(tab?.id ?? '')).toBe(true);
  const common = { rendererId: '@a.b:text', pluginId: '@a.b' };
  expect(windows).toEqual([
    { ...common, title: 'b.md', target: { path: 'b.md', rendererId: '@a.b:text' } },
    { ...common, title: 'a.md', target: { path: 'a.md', rendererId: '@a.b:text' } },
  ]);
  expect(shown()).toEqual(['', false, false]);

  const stuck = openTabs({ opensWindows: false });
  const kept = stuck.tabs.openTab({ path: 'a.md' });
  expect(await stuck.tabs.popOutTab(kept?.id ?? '')).toBe(false);
  expect(stuck.shown()).toEqual(['[a.md]', true, false]);
});

it.each<[RendererTarget, string]>([
  [{ title: ' Plan ', path: 'a.md' }, 'Plan'],
  [{ uri: 'https://docs.test/files/%E8%AE%A1%E5%88%92.pdf?x#y' }, 'docs.test/计划.pdf'],
  [{ uri: 'HTTP://docs.test/' }, 'docs.test'],
  [{ path: 'C:\\work\\notes.md' }, 'notes.md'],
  [{ uri: 'attachment://abc' }, 'abc'],
  [{ entityType: 'goal' }, '目标'],
])('titles %j', (target, title) => {
  const renderer = normalizeRendererSpec({ id: 'goals', title: 'Goals', titleZh: '目标' });
  expect(titleOfTarget(target, renderer, 'zh-CN')).toBe(title);
});
