/*
 * Starts `BrowserProcess` with small Node scripts in place of a browser, and checks that each kind
 * of failure rejects with a message that names a way out. The scripts play the browser's part by
 * error text, by answers over the pipe or by an exit code.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { BrowserProcess } from './browser_process';

const folder = mkdtempSync(join(tmpdir(), 'browser-process-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/**
 * The interval keeps the script running after its complaint, so the start can't rely on the
 * process ending by itself.
 */
const saying = (text: string) => `console.error('${text} is disallowed by the system admin.');
  process.on('SIGTERM', () => process.exit(0));
  setInterval(() => undefined, 1000);`;

/**
 * Reads requests from descriptor 3 and answers on 4, as JSON texts that each end with a zero
 * character. Every request gets the same result, whose single target is unattached; `findRefusal`
 * decides by its type and address.
 */
const showing = (type: string, url: string) => `const { createReadStream, writeSync } = require('node:fs');
  const say = (message) => writeSync(4, JSON.stringify(message) + '\\0');
  createReadStream('', { fd: 3 }).on('data', (texts) => {
    for (const text of String(texts).split('\\0').filter(Boolean)) {
      const { id, method, sessionId } = JSON.parse(text);
      if (method === 'Browser.close') process.exit(0);
      if (method === 'Target.attachToBrowserTarget')
        say({ method: 'Target.attachedToTarget', params: { sessionId: 'root', targetInfo: {} } });
      const targetInfos = [{ type: '${type}', url: '${url}', attached: false }];
      say({ id, sessionId, result: { sessionId: 'root', targetInfos } });
    }
  });`;

/**
 * The link's target joins a computer's name and a process number, so `other-1` leads to the
 * "other" in the expected message.
 */
const LOCKED_ELSEWHERE = `const [path] = process.argv.flatMap((text) => text.split('--user-data-dir=')[1] ?? []);
  require('node:fs').symlinkSync('other-1', path + '/SingletonLock');
  process.exit(21);`;

it.skipIf(process.platform === 'win32').each([
  ['never answers', saying('DevTools remote debugging'), /developer tools.*TESSARIN_BROWSER_PATH/],
  ['needs a window', saying('Headless mode'), /without a visible window.*TESSARIN_BROWSER_PATH/],
  ['keeps its pages', showing('page', 'file:///test.html'), /developer tools.*TESSARIN_BROWSER_PATH/],
  [
    'wants a log-in',
    showing('browser_ui', 'chrome://profile-picker/?startup'),
    /log-in.*TESSARIN_BROWSER_PATH/,
  ],
  ['is in use on another computer', LOCKED_ELSEWHERE, /"other".*SingletonLock/],
])('gives a browser up that %s', async (_case, script, reason) => {
  const browserPath = join(folder, 'browser.cjs');
  // The first line names the running Node, which makes the script executable by itself on systems
  // other than Windows.
  writeFileSync(browserPath, `#!${process.execPath}\n${script}`, { mode: 0o755 });
  const starting = BrowserProcess.start(
    {
      browserPath,
      profilePath: join(folder, 'profile'),
      applicationName: 'test',
      isWindowless: true,
      extraArguments: [],
      buildStartPage: () => '',
    },
    1,
  );
  await expect(starting).rejects.toThrow(reason);
});
