import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** Asking starts no bus where there is none. */
const hasSessionBus = ({ DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR }: NodeJS.ProcessEnv): boolean =>
  Boolean(DBUS_SESSION_BUS_ADDRESS) ||
  (Boolean(XDG_RUNTIME_DIR) && existsSync(join(XDG_RUNTIME_DIR ?? '', 'bus')));

/** Whether Plasma is ending the user's session: it closes all windows, and waits for those that stay. */
export function isSessionEnding(): boolean {
  if (process.platform !== 'linux' || !hasSessionBus(process.env)) return false;
  const bus = ['--dest=org.freedesktop.DBus', '/org/freedesktop/DBus'];
  const question = ['org.freedesktop.DBus.NameHasOwner', 'string:org.kde.Shutdown'];
  try {
    const answer = execFileSync('dbus-send', ['--session', '--print-reply=literal', ...bus, ...question], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 1000,
    });
    return answer.includes('true');
  } catch {
    return false;
  }
}
