import type { MenuRole } from './app_port';

interface RoleKeys {
  /** As people read them. */
  label: string;
  /** As pages report them, where the browser doesn't do by itself what the application means. */
  pressed: readonly string[];
}

const byBrowser = (label: string): RoleKeys => ({ label, pressed: [] });
const byApplication = (label: string, ...pressed: string[]): RoleKeys => ({
  label,
  pressed: pressed.length > 0 ? pressed : [label],
});

/** The keys that every system gives these commands, each with the system's own modifier before it. */
const KEYS: Partial<Record<MenuRole, RoleKeys>> = {
  quit: byApplication('Q'),
  undo: byBrowser('Z'),
  redo: byBrowser('Shift+Z'),
  cut: byBrowser('X'),
  copy: byBrowser('C'),
  paste: byBrowser('V'),
  selectAll: byBrowser('A'),
  reload: byApplication('R'),
  forceReload: byApplication('Shift+R'),
  resetZoom: byApplication('0', '0', 'Numpad0'),
  zoomIn: byApplication('+', '+', 'Shift++'),
  zoomOut: byApplication('-', '-', 'Shift+-'),
  minimize: byApplication('M'),
  close: byApplication('W'),
};

export function keysOfRole(role: MenuRole, platform: NodeJS.Platform): RoleKeys | undefined {
  const keys = KEYS[role];
  const add = (key: string) => `${platform === 'darwin' ? 'Command' : 'Ctrl'}+${key}`;
  return keys && { label: add(keys.label), pressed: keys.pressed.map(add) };
}
