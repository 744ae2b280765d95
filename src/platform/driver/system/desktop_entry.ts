import { mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

interface DesktopEntry {
  /** By which Wayland knows the application's windows. */
  windowId: string;
  name: string;
  iconPath: string | undefined;
}

/** Gives the windows their name and icon on desktops that take both from such an entry. No menu lists it. */
export function writeDesktopEntry({ windowId, name, iconPath }: DesktopEntry): void {
  const folder = join(process.env.XDG_DATA_HOME || join(homedir(), '.local/share'), 'applications');
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${name}`,
    ...(iconPath ? [`Icon=${iconPath}`] : []),
    'NoDisplay=true',
    // It names no command, by which the desktop could open another one.
    'SingleMainWindow=true',
    '',
  ];
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, `${windowId}.desktop`), lines.join('\n'));
}
