import { readdirSync, readFileSync } from 'node:fs';
import type { RunningApplication } from '../scripts/launch_application.mjs';
import type { ReraviziVesktop } from '../src/shared/api/bridge/bridge_table';

declare global {
  interface Window {
    reraviziVesktop: ReraviziVesktop;
  }
}

/** The selector of what has this test id. */
export const byId = (id: string): string => `[data-testid="${id}"]`;

/** Waits until a probe answers something; says what was missing when it never does. */
export async function eventually<Found>(
  what: string,
  probe: () => Found | Promise<Found>,
  milliseconds = 40_000,
): Promise<NonNullable<Found>> {
  const end = Date.now() + milliseconds;
  for (;;) {
    const found = await probe();
    if (found) return found;
    if (Date.now() > end) throw new Error(`${what}: not seen within ${milliseconds} ms`);
    await new Promise((resolve) => setTimeout(resolve, 25));
  }
}

/** Pastes a small picture into a field. */
export const pastePicture = ({ page }: RunningApplication, field: string): Promise<void> =>
  page.evaluate(async (selector) => {
    const canvas = document.createElement('canvas');
    const picture = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve));
    const clipboardData = new DataTransfer();
    clipboardData.items.add(new File([picture ?? ''], 'square.png', { type: 'image/png' }));
    const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true });
    document.querySelector(selector)?.dispatchEvent(paste);
  }, field);

export function waitUntilConnected({ page }: RunningApplication): Promise<true> {
  return eventually('a connected window', async () => {
    const status = await page.evaluate(() => window.reraviziVesktop.getDaemonStatus());
    return status.state === 'connected' || undefined;
  });
}

/** The living processes whose command line names the text. */
export function findProcesses(text: string): number[] {
  return readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .filter((name) => {
      try {
        const isAlive = !/^State:\s+Z/m.test(readFileSync(`/proc/${name}/status`, 'utf8'));
        return isAlive && readFileSync(`/proc/${name}/cmdline`, 'utf8').includes(text);
      } catch {
        return false; // It ended while we looked.
      }
    })
    .map(Number);
}

/** The browser that shows the windows of a running application, without the processes that it started. */
export function findBrowserProcess({ host, profileFolder }: RunningApplication): number | undefined {
  return findProcesses(profileFolder).find(
    (id) => id !== host.pid && !readFileSync(`/proc/${id}/cmdline`, 'utf8').includes('--type='),
  );
}

/** The daemon of a running application; its parent is the host. */
export function findDaemon({ host }: RunningApplication): number | undefined {
  return findProcesses('reraviziv').find((id) => {
    try {
      return readFileSync(`/proc/${id}/status`, 'utf8').includes(`PPid:\t${host.pid}\n`);
    } catch {
      return false;
    }
  });
}
