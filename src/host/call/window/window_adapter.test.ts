import { expect, it } from 'vitest';
import type { MenuItem } from '../../../platform/app_port';
import { FakeWindow, FakeWindows } from '../../../platform/testing/fake_window';
import type { WindowPort } from '../../../platform/window_port';
import { WindowAdapter } from './window_adapter';

const label = (item: MenuItem): unknown => {
  if (item.kind === 'separator') return '-';
  if (item.kind === 'submenu') return { [item.label]: item.items.map(label) };
  return item.kind === 'action' && item.accelerator ? `${item.label} ${item.accelerator}` : item.label;
};

it('the menu speaks one language, lists the spaces and acts on the window that it is used in', () => {
  let menu: MenuItem[] = [];
  const chosen: unknown[] = [];
  const windows = new FakeWindows();
  const app = {
    getName: () => 'tessarin',
    setMenu(items: MenuItem[]) {
      menu = items;
    },
    useMenuItem: (item: MenuItem, window: WindowPort) => void chosen.push([label(item), window]),
  };
  const adapter = new WindowAdapter(app, windows, 'linux');
  const opened: string[] = [];
  adapter.buildApplicationMenu('zh-CN', { onOpenSpace: (id) => opened.push(id) });
  expect(menu.map(label)[1]).toEqual({ 文件: ['新建窗口 Ctrl+N'] });
  adapter.buildApplicationMenu('zh-CN', {
    spaces: ['Default space', ''].map((name) => ({ id: name, name })),
  });
  expect(menu.map(label)[1]).toEqual({ 文件: ['新建窗口 Ctrl+N', '-', '默认空间', '未命名'] });
  adapter.buildApplicationMenu('en-US');
  expect(menu.map(label)[1]).toEqual({ File: ['New Window Ctrl+N', '-', 'Default space', 'Untitled'] });

  adapter.buildApplicationMenu('en-US', { spaces: [{ id: 's1', name: 'Home' }] });
  expect(menu.map(label)).toEqual([
    { tessarin: ['About tessarin', '-', 'Quit tessarin'] },
    { File: ['New Window Ctrl+N', '-', 'Home'] },
    { Edit: ['Undo', 'Redo', '-', 'Cut', 'Copy', 'Paste', 'Select All'] },
    {
      View: [
        'Reload',
        'Force Reload',
        'Toggle Developer Tools Ctrl+Shift+I',
        '-',
        'Actual Size',
        'Zoom In',
        'Zoom Out',
      ],
    },
    { Window: ['Minimize', 'Zoom', 'Close Window'] },
  ]);

  // The menu as a window shows it, whose entry may be another one by the time at which it is chosen.
  const window = new FakeWindow();
  expect(adapter.describeApplicationMenu()[1]).toEqual({
    kind: 'submenu',
    label: 'File',
    items: [
      { kind: 'item', label: 'New Window', keys: 'Ctrl+N' },
      { kind: 'separator' },
      { kind: 'item', label: 'Home' },
    ],
  });
  expect(adapter.useMenuItem({ path: [1, 2], label: 'Home' }, window)).toBe(true);
  expect(adapter.useMenuItem({ path: [1, 2], label: 'Office' }, window)).toBe(false);
  expect(chosen).toEqual([['Home', window]]);

  const use = (name: string, window?: FakeWindow) => {
    const items = menu.flatMap((item) => (item.kind === 'submenu' ? item.items : []));
    const item = items.find((candidate) => candidate.kind === 'action' && candidate.label === name);
    if (item?.kind === 'action') item.run(window);
  };
  use('Home');
  expect(opened).toEqual(['s1']);
  use('Toggle Developer Tools', window);
  expect(window.page.areDeveloperToolsOpen()).toBe(true);
  use('Toggle Developer Tools', window);
  expect(window.page.areDeveloperToolsOpen()).toBe(false);
});
