/*
 * Runs the built application as real processes and checks how its host, browser and daemon end
 * when asked to, when killed, or when started twice. One variable holds the application launched
 * last, and the hook after each test stops it, also when an expectation failed halfway. Tests with
 * a folder of their own stop it themselves before they remove that folder, so `stop` has to bear
 * being called on an application that has already ended. What happens in other processes is polled
 * for.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, describe, expect, it } from 'vitest';
import {
  launchApplication,
  type RunningApplication,
  waitUntilQuiet,
} from '../scripts/launch_application.mjs';
import {
  byId,
  eventually,
  findBrowserProcess,
  findDaemon,
  findProcesses,
  waitUntilConnected,
} from './harness';

let application: RunningApplication | undefined;
afterEach(async () => {
  await application?.stop();
  application = undefined;
});

async function start(): Promise<RunningApplication> {
  // Stored before the wait, so that the hook can stop the application even when the connection
  // never comes.
  application = await launchApplication();
  await waitUntilConnected(application);
  return application;
}

describe('the life of the application', () => {
  it('starts once, and ends everything it started when it is asked to end', async () => {
    const running = await start();
    const { host, profileFolder, dataDirectory, page, output } = running;
    const isHidden = () => page.evaluate(() => document.hidden);
    await page.evaluate(() => window.reraviziVesktop.closeWindow());
    await eventually('a hidden window', isHidden);
    // A second host on the same profile and data folder has to step back: it ends by itself with
    // code 0, and the window hidden above comes forward.
    const second = spawn(process.execPath, ['dist/host/main.js', `--user-data-dir=${profileFolder}`], {
      env: { ...process.env, TESSARIN_WINDOWLESS: '1', TESSARIN_DATA_DIR: dataDirectory },
      stdio: 'ignore',
    });
    expect(await once(second, 'exit')).toEqual([0, null]);
    await eventually('the window in front again', async () => !(await isHidden()));
    expect(host.exitCode).toBeNull();

    // A page that comes forward reads anew, and would log what the end cuts off.
    await waitUntilQuiet(page);
    // Without this, finding no daemon after the stop would prove nothing, since there might never
    // have been one.
    expect(findDaemon(running)).toBeDefined();
    expect(await running.stop()).toBe(0);
    expect(findProcesses(profileFolder)).toEqual([]);
    expect(findDaemon(running)).toBeUndefined();
    // The pieces are joined before the search, because a word can be split between two of them.
    expect(output.join('')).not.toMatch(/FAIL|UNCAUGHT|UNHANDLED/);
  });

  it('starts again while it still ends', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tessarin-life-'));
    try {
      application = await launchApplication({ folder });
      const { host } = application;
      // Listened for before the signal: the host may be gone before the second launch is through,
      // and an exit that has already fired is not told again.
      const ended = once(host, 'exit');
      host.kill('SIGTERM');
      application = await launchApplication({ folder });
      expect(await ended).toEqual([0, null]);
      await waitUntilConnected(application);
    } finally {
      await application?.stop();
      rmSync(folder, { recursive: true });
    }
  });

  it('asks before it quits with a form half written, and has a long text again after it was killed', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tessarin-life-'));
    try {
      application = await launchApplication({ folder });
      const { page, host } = application;
      // The locators wait until the form has opened; the text then goes to whichever field has the
      // focus, hence the click on it.
      const write = async (hash: string, opener: string, field: string, text: string) => {
        await page.evaluate((next) => {
          location.hash = next;
        }, hash);
        await page.locator(byId(opener)).click();
        await page.locator(byId(field)).click();
        await page.keyboard.type(text);
      };
      await write('#space-memory?tab=experts', 'expert-create', 'expert-duty', 'Checks every date');
      await write('#triggers', 'create-trigger-button', 'trigger-name-input', 'Review');
      await page.keyboard.down('Control');
      await page.keyboard.press('q');
      await page.keyboard.up('Control');
      await page.locator(byId('btn-keep-work')).click();
      const readField = (id: string) => page.$eval(byId(id), (field) => 'value' in field && field.value);
      expect([await readField('trigger-name-input'), host.exitCode]).toEqual(['Review', null]);

      // Runs in the page, to which only its source and the argument travel, so it can use nothing
      // else from this test.
      const isKept = (text: string) =>
        Object.entries(localStorage).some(
          ([key, value]) => key.startsWith('tessarin.unsaved.') && String(value).includes(text),
        );
      await eventually('the kept text', () => page.evaluate(isKept, 'Checks every date'));
      // Soon after that the journal of the storage has it for good.
      await wait(500);
      // No handler runs on this signal, so only what was stored before it can come back.
      host.kill('SIGKILL');
      // The browser is a process of its own and can outlive the host; the next launch needs the
      // same profile.
      await eventually('the end of the browser', () => findProcesses(folder).length === 0);
      application = await launchApplication({ folder });
      await application.page.evaluate(() => {
        location.hash = '#space-memory?tab=experts';
      });
      await application.page.locator(byId('expert-create')).click();
      const duty = await application.page.waitForSelector(byId('expert-duty'));
      expect(await duty?.evaluate((field) => 'value' in field && field.value)).toBe('Checks every date');
    } finally {
      await application?.stop();
      application = undefined;
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
    }
  });

  it.skipIf(process.platform === 'win32')(
    'lets a Mac close its windows, unless a form is half written, and ends with the browser',
    async () => {
      // Node splits NODE_OPTIONS at spaces, so the script has to be percent-encoded. It runs
      // before the host's own code, which then reads `darwin` as its platform; the skip above
      // still goes by the real one.
      const system = encodeURIComponent(`Object.defineProperty(process, 'platform', { value: 'darwin' })`);
      application = await launchApplication({
        environment: { NODE_OPTIONS: `--import=data:text/javascript,${system}` },
      });
      const { page, host } = application;
      const session = await page.browser().target().createCDPSession();
      const quit = () => session.send('Target.createTarget', { url: 'chrome://quit' });
      await page.evaluate(() => {
        location.hash = '#triggers';
      });
      await page.locator(byId('create-trigger-button')).click();
      await page.locator(byId('trigger-name-input')).fill('Review');
      // Waits from before the quit, since the dialog is announced only once.
      const asked = new Promise((resolve) => page.once('dialog', resolve));
      await quit();
      await asked;
      expect(await page.$eval(byId('trigger-name-input'), (field) => 'value' in field && field.value)).toBe(
        'Review',
      );
      await page.keyboard.press('Escape');
      await page.locator(byId('btn-discard-changes')).click();
      await quit();
      await eventually('the end of the window', () => page.isClosed());
      // A browser without a display stays, as one on a Mac does when its last window is closed.
      await wait(500);
      expect(host.exitCode).toBeNull();
      // Closing the browser as a whole ends the host with code 0, whereas the last test expects 1
      // for browsers that were killed.
      const ended = once(host, 'exit');
      await session.send('Browser.close');
      expect(await ended).toEqual([0, null]);
    },
  );

  it.skipIf(process.platform === 'win32')('ends although its browser hangs at the start', async () => {
    const folder = mkdtempSync(join(tmpdir(), 'tessarin-life-'));
    const browserPath = join(folder, 'browser');
    // `exec` puts the sleep in place of the shell, so one process stays for ten minutes and never
    // answers as a browser would.
    writeFileSync(browserPath, '#!/bin/sh\nexec sleep 600\n', { mode: 0o755 });
    // Spawned by hand, so the hook does not know it and the `finally` below has to end it.
    const host = spawn(process.execPath, ['dist/host/main.js', `--user-data-dir=${folder}/profile`], {
      env: { ...process.env, TESSARIN_BROWSER_PATH: browserPath, TESSARIN_DATA_DIR: join(folder, 'data') },
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    let output = '';
    host.stdout.on('data', (text) => {
      output += text;
    });
    try {
      await eventually('a start', () => output.includes('Daemon launched'));
      host.kill('SIGTERM');
      expect(await once(host, 'exit')).toEqual([0, null]);
    } finally {
      host.kill('SIGKILL');
      rmSync(folder, { recursive: true });
    }
  });

  it('leaves nothing behind when the host is killed', async () => {
    const running = await start();
    const daemon = findDaemon(running) ?? 0;
    running.host.kill('SIGKILL');
    await eventually('the end of the daemon', () => !findProcesses('reraviziv').includes(daemon));
    await eventually('the end of the browser', () => findProcesses(running.profileFolder).length === 0);
  });

  it('ends as failed when one browser after the other dies', async () => {
    const running = await start();
    const { host } = running;
    // Each poll kills the browser of that moment, so one that was started in place of the last is
    // hit too, until the host gives up.
    await eventually('the end of the host', () => {
      // By a command, which minds no process that has just ended.
      spawnSync('kill', ['-KILL', String(findBrowserProcess(running))]);
      return host.exitCode !== null;
    });
    expect(host.exitCode).toBe(1);
    expect(findDaemon(running)).toBeUndefined();
  });
});
