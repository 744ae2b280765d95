/*
 * Checks how panel sizes are read from storage and written to it. The storage is a plain record,
 * so a test can fill it beforehand, look into it afterwards and open it again as a reload would.
 */
import { expect, it } from 'vitest';
import { createPageStorage } from '../../stores/page_storage';
import { createPanelSizes } from './panel_sizes';

function openSizes(stored: Record<string, string>) {
  const sizes = createPanelSizes({
    read: (key) => stored[key] ?? null,
    write: (key, text) => {
      stored[key] = text;
    },
    remove: () => {},
  });
  return sizes;
}

// An empty text converts to 0 and `abc` to NaN; like negative and infinite numbers they give way
// to the fallback. 9000 passes, because limits apply when a width is set, not when it is read.
it.each([
  ['312', 312],
  ['9000', 9000],
  ['abc', 240],
  ['', 240],
  ['0', 240],
  ['-5', 240],
  ['Infinity', 240],
])('reads the stored width "%s" as %d', (text, width) => {
  expect(openSizes({ 'tessarin.panel.width.agents-list': text }).getPanelWidth('agents-list', 240)).toBe(
    width,
  );
});

it('stores clamped widths and collapsed flags, and brings back the flags of panels with a strip', () => {
  const stored: Record<string, string> = {};
  const sizes = openSizes(stored);
  sizes.setPanelWidth('agents-list', 900, 180, 520);
  sizes.togglePanelCollapsed('agents-list');
  sizes.togglePanelCollapsed('agents-list');
  sizes.togglePanelCollapsed('settings-nav');
  sizes.togglePanelCollapsed('project-group-drawer');
  expect(stored).toEqual({
    'tessarin.panel.width.agents-list': '520',
    'tessarin.panel.collapsed.agents-list': '0',
    'tessarin.panel.collapsed.settings-nav': '1',
    'tessarin.panel.collapsed.project-group-drawer': '1',
  });
  // The drawer was stored as collapsed, yet comes back open: it isn't among the panels whose flag
  // is remembered.
  const reopened = openSizes(stored);
  expect(['agents-list', 'settings-nav', 'project-group-drawer'].map(reopened.isPanelCollapsed)).toEqual([
    false,
    true,
    false,
  ]);
});

it('keeps sizes in memory without local storage', () => {
  // Here no storage can be had at all; the width has to survive in the store alone.
  const sizes = createPanelSizes(createPageStorage(() => undefined));
  sizes.setPanelWidth('agents-list', 200, 180, 520);
  expect(sizes.getPanelWidth('agents-list', 240)).toBe(200);
});
