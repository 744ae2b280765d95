/*
 * Sets up a browser service with its control server, a fake window and a small local site, all
 * within one temporary folder. The control server leaves its port and token in a runtime file,
 * which is read back so that requests go in over HTTP as they would from outside. Callers get a
 * way to ask and have to close everything at the end, which also removes the folder.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { vi } from 'vitest';
import { HostState } from '../src/host/bizservice/window/host_state';
import { BrowserServices } from '../src/host/main/browser_services';
import { createTestBinding } from '../src/host/openservice/testing/test_binding';
import { FakeWindow } from '../src/platform/testing/fake_window';
import { type JsonRecord, parseRecord } from '../src/shared/api/json_record';
import { openTestDesktop } from './test_desktop';

/** An in-app browser in a real one, with a site of its own, as an agent reaches it. */
export async function openAgentBrowser(answer: RequestListener) {
  const folder = mkdtempSync(join(tmpdir(), 'browser-control-'));
  // Port 0 lets the system pick a free one, so that several sites can run side by side; siteUrl
  // reads which it became.
  const site = createServer(answer).listen(0, '127.0.0.1');
  const platform = await openTestDesktop(folder);
  // Keeps downloads within the folder that close() removes.
  platform.app.setPath('downloads', join(folder, 'downloads'));

  const state = new HostState();
  const services = new BrowserServices({ platform, state, dataDir: folder, presentBrowser: () => {} });
  const window = new FakeWindow({ width: 1280, height: 840 });
  state.primaryWindow = window;
  const inAppBrowser = services.createBrowser(window);
  state.windowBindings.set(window.page.id, createTestBinding({ window, inAppBrowser }));
  await services.control.start();
  // Has to come after the start of the control, since the port and the token belong to the running
  // server.
  const runtime: { port: number; bearerToken: string } = JSON.parse(
    readFileSync(join(folder, 'runtime', 'electron-browser.json'), 'utf8'),
  );

  return {
    folder,
    runtime,
    browser: inAppBrowser,
    siteUrl: `http://127.0.0.1:${(site.address() as AddressInfo).port}`,

    // A timeoutMs in the body replaces the long one, as the body is spread after it. An answer
    // that can't be read as a record becomes an empty one.
    async ask(path: string, body: object = {}): Promise<{ status: number; body: JsonRecord }> {
      const response = await fetch(`http://127.0.0.1:${runtime.port}${path}`, {
        method: 'POST',
        // A busy machine needs longer than agents would wait.
        body: JSON.stringify({ timeoutMs: 50_000, ...body }),
        headers: { authorization: `Bearer ${runtime.bearerToken}` },
      });
      return { status: response.status, body: parseRecord(await response.text()) ?? {} };
    },

    async close(): Promise<void> {
      services.control.stop();
      site.close();
      const exited = new Promise<void>((resolve) => {
        vi.spyOn(process, 'exit').mockImplementation(() => resolve() as never);
      });
      platform.app.exit(0);
      await exited;
      // Retries, because files may still be held for a moment after the exit.
      rmSync(folder, { recursive: true, maxRetries: 15 });
    },
  };
}
