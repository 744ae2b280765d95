import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it } from 'vitest';
import { BrowserProcess } from './browser_process';

const folder = mkdtempSync(join(tmpdir(), 'browser-process-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

/** What a browser does whose administrator forbids its developer tools, by one policy or the other. */
it.skipIf(process.platform === 'win32').each([
  [
    'never answers',
    `console.error('DevTools remote debugging is disallowed by the system admin.');
    process.on('SIGTERM', () => process.exit(0));
    setInterval(() => undefined, 1000);`,
  ],
  [
    'keeps its pages',
    `const { createReadStream, writeSync } = require('node:fs');
    const say = (message) => writeSync(4, JSON.stringify(message) + '\\0');
    createReadStream('', { fd: 3 }).on('data', (texts) => {
      for (const text of String(texts).split('\\0').filter(Boolean)) {
        const { id, method, sessionId } = JSON.parse(text);
        if (method === 'Browser.close') process.exit(0);
        if (method === 'Target.attachToBrowserTarget')
          say({ method: 'Target.attachedToTarget', params: { sessionId: 'root', targetInfo: {} } });
        say({ id, sessionId, result: { sessionId: 'root', targetInfos: [{ attached: false }] } });
      }
    });`,
  ],
])('gives a browser up that %s', async (_case, script) => {
  const browserPath = join(folder, 'browser.cjs');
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
  await expect(starting).rejects.toThrow('TESSARIN_BROWSER_PATH');
});
