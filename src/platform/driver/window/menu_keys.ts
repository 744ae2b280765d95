import type { BrowserViewKeyInput } from '../../../shared/api/browser_view';
import type { MenuItem } from '../../app_port';
import { keysOfRole } from '../../menu_role_keys';
import { nameKey } from '../page/page_watch';

const MODIFIERS: Record<string, string> = {
  ctrl: 'ctrl',
  control: 'ctrl',
  command: 'meta',
  alt: 'alt',
  option: 'alt',
  shift: 'shift',
};
const MODIFIER_ORDER = ['ctrl', 'meta', 'alt', 'shift'];

/**
 * Keys for which the browser would open windows and dialogs of its own: tabs, history, printing, tools and the like. Its search
 * sees only what is drawn, and so finds nothing in the rest of a long conversation. Some accents would make it zoom.
 */
const SHARED_BROWSER_KEYS = [
  'F',
  'G',
  'Shift+G',
  'T',
  'N',
  'Shift+N',
  'Shift+T',
  'Shift+Delete',
  'S',
  'P',
  'Shift+P',
  'O',
  'D',
  'Shift+D',
  'Shift+C',
  'Dead',
  'Shift+Dead',
];
const BROWSER_KEYS = [...SHARED_BROWSER_KEYS, 'H', 'J', 'U', 'Shift+O', 'Shift+J'];
const MAC_BROWSER_KEYS = [...SHARED_BROWSER_KEYS, 'Y', 'Alt+U', 'Alt+B', 'Alt+P', 'Alt+J', 'Alt+C', ','];

/** Writes an accelerator such as "Ctrl+Shift+I" in the form in which pages report keys. */
export function keysOf(accelerator: string): string {
  // The last "+" can be the key itself.
  const parts = accelerator.toLowerCase().split(/\+(?=.)/);
  const modifiers = parts.slice(0, -1).map((name) => MODIFIERS[name] ?? name);
  return [...MODIFIER_ORDER.filter((name) => modifiers.includes(name)), parts.at(-1)].join('+');
}

/** The same for a key that was pressed in the picture of a view, where no page of ours sees it. */
export function keysOfInput(input: BrowserViewKeyInput): string {
  const held = { ctrl: 2, meta: 4, alt: 1, shift: 8 };
  const pressed = Object.entries(held).filter(([, bit]) => input.modifiers & bit);
  const keys = [...pressed.map(([modifier]) => modifier), nameKey(input)].join('+');
  // Notebooks split a cell by it.
  return keys.replace('shift+-', 'shift+_');
}

/** The keys that never reach the browser; some belong to menu items. */
export function collectTakenKeys(items: Map<string, MenuItem>, platform: NodeJS.Platform): string[] {
  const browserKeys =
    platform === 'darwin'
      ? MAC_BROWSER_KEYS.map((keys) => keysOf(`Command+${keys}`))
      : [...BROWSER_KEYS.map((keys) => keysOf(`Ctrl+${keys}`)), 'f1', 'f3', 'shift+f3', 'f7'];
  return [...new Set([...items.keys(), ...browserKeys])];
}

/** Every item of a menu that keys can reach. The first item with some keys keeps them. */
export function collectMenuKeys(menu: MenuItem[], platform: NodeJS.Platform): Map<string, MenuItem> {
  const items = new Map<string, MenuItem>();
  const add = (accelerator: string | undefined, item: MenuItem) => {
    if (accelerator && !items.has(keysOf(accelerator))) items.set(keysOf(accelerator), item);
  };
  const visit = (item: MenuItem) => {
    if (item.kind === 'submenu') item.items.forEach(visit);
    if (item.kind === 'action') add(item.accelerator, item);
    if (item.kind === 'role')
      for (const keys of keysOfRole(item.role, platform)?.pressed ?? []) add(keys, item);
  };
  menu.forEach(visit);
  return items;
}
