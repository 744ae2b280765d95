/*
 * Runs a small desktop application as real processes, against a real browser, to check how host
 * and browser start, replace each other and end. The driver is built into a temporary folder,
 * where the application, its page and its profile lie too. The test follows each host through the
 * lines it prints and its exit code. All hosts share one profile, so the count of starts in the
 * page's storage carries over from step to step, and the steps depend on their order.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { findBrowser } from '../../../scripts/find_browser.mjs';

const root = resolve(import.meta.dirname, '../../..');
/**
 * Also the mark by which this run's browsers are found among all processes, since their profile
 * lies below it.
 */
const folder = mkdtempSync(join(tmpdir(), 'host-process-'));
/**
 * Kept so that afterAll can end hosts that a failed step has left running.
 */
const hosts: ChildProcess[] = [];

/** A small application: it does what its window's page says, and prints what happens. */
const HOST = `
import { createDesktopPlatform } from './desktop_platform.mjs';
import { startDesktop } from './desktop_start.mjs';
const folder = import.meta.dirname;
const { app, windows, bridge } = createDesktopPlatform(startDesktop({
  browserPath: ${JSON.stringify(findBrowser())},
  version: process.argv[2],
  isPackaged: false,
  applicationPath: folder,
  resourcesPath: folder,
  isWindowless: true,
}));
// Longer than a socket's name may be.
app.setPath('userData', folder + '/profile/' + 'long'.repeat(30));
let mayEnd = false;
app.successorArrived.subscribe((refuse, isSameBuild) => {
  if (isSameBuild) refuse();
  else if (mayEnd) app.quit();
  else refuse();
  mayEnd ||= !isSameBuild;
});
if (!app.requestSingleInstanceLock() && !(await app.replaceOtherInstance())) {
  console.log('runs already');
  process.exit(0);
}
app.secondInstance.subscribe(() => console.log('second instance'));
app.allWindowsClosed.subscribe(() => {
  console.log('all closed');
  app.quit();
});
process.on('SIGTERM', () => app.quit());
let pages = 0;
bridge.handle('opened', () => undefined);
bridge.handle('stored', (_event, value) => console.log('stored ' + value + '\\npage ' + ++pages));
app.ready.subscribe(() => {
  windows
    .create({
      width: 400,
      height: 300,
      minimumWidth: 100,
      minimumHeight: 100,
      title: 'host',
      backgroundColor: '#ffffff',
      bridgeScriptPath: folder + '/bridge.js',
      partition: 'persist:host',
    })
    .page.loadFile(folder + '/index.html');
});
`;

interface Host {
  process: ChildProcess;
  saysLine(line: string): Promise<void>;
  /**
   * The exit code, or null when a signal ended the process.
   */
  end: Promise<number | null>;
}

function startHost(version = '1.0.0'): Host {
  const child = spawn(process.execPath, [join(folder, 'host.mjs'), version], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  hosts.push(child);
  let output = '';
  child.stdout.setEncoding('utf8').on('data', (text: string) => {
    output += text;
  });
  return {
    process: child,
    // Searches everything printed since the start, so a line that came earlier counts as well,
    // even after the host has ended.
    saysLine: (line) => expect.poll(() => output.split('\n'), { timeout: 30_000 }).toContain(line),
    end: once(child, 'close').then(([code]) => code),
  };
}

function browserProcesses(): number[] {
  // The doubled w keeps long command lines from being cut, and the equals signs leave out the
  // headings, so each line begins with the process id that parseInt reads.
  return execFileSync('ps', ['-axww', '-o', 'pid=,args='], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(`--user-data-dir=${folder}`))
    .map((line) => Number.parseInt(line, 10));
}

beforeAll(async () => {
  // The built modules still import their packages by name, which Node looks up from the folder
  // they lie in.
  symlinkSync(join(root, 'node_modules'), join(folder, 'node_modules'));
  await build({
    configFile: false,
    root,
    logLevel: 'error',
    build: {
      ssr: true,
      outDir: folder,
      rollupOptions: {
        input: ['desktop_platform', 'desktop_start'].map((name) => `src/platform/driver/${name}.ts`),
        output: { entryFileNames: '[name].mjs', chunkFileNames: '[name].mjs' },
      },
    },
  });
  writeFileSync(join(folder, 'host.mjs'), HOST);
  writeFileSync(join(folder, 'bridge.js'), 'window.bridge = platformTransport;');
  writeFileSync(
    join(folder, 'index.html'),
    // In a document's first moment the browser can give it an empty storage, and would leave it at that.
    `<script>
      bridge.invoke('opened').then(() => {
        const starts = localStorage.getItem('starts');
        localStorage.setItem('starts', Number(starts) + 1);
        bridge.invoke('stored', starts);
      });
    </script>`,
  );
}, 30_000);

afterAll(() => {
  for (const host of hosts) host.kill('SIGKILL');
  // Processes that are just dying may still hold or write files here, hence the retries.
  rmSync(folder, { recursive: true, force: true, maxRetries: 10 });
});

it.skipIf(process.platform === 'win32')(
  'lives and ends together with its browser',
  async () => {
    const first = startHost();
    // The page prints the count it found before it raises it: null at the first start, then 1, 2
    // and 3. A start that is turned away opens no page and doesn't count.
    await first.saysLine('stored null');
    const second = startHost();
    expect(await second.end).toBe(0);
    await second.saysLine('runs already');
    await first.saysLine('second instance');

    // Another build takes its place, unless it can't end.
    const refused = startHost('2.0.0');
    // The host refuses the first other build and sets mayEnd, so the same attempt made again in
    // the next step makes it quit.
    expect(await refused.end).toBe(0);
    const successor = startHost('2.0.0');
    expect(await first.end).toBe(0);
    await successor.saysLine('stored 1');

    // Values that a page has just stored outlive an orderly end.
    successor.process.kill('SIGTERM');
    expect(await successor.end).toBe(0);
    const next = startHost();
    await next.saysLine('stored 2');

    // A killed host leaves nothing behind that would keep the next one from starting.
    next.process.kill('SIGKILL');
    // The next host must not start while the killed one is still there, or it could meet a running
    // instance.
    await next.end;
    const last = startHost();
    await last.saysLine('stored 3');

    // A browser that crashes is replaced, but not for ever.
    const crash = () => process.kill(browserProcesses()[0] ?? Number.NaN, 'SIGKILL');
    // Without a browser process the id is NaN, for which process.kill throws, so the test fails
    // instead of passing over the crash.
    crash();
    // The number is counted in the host, so 2 shows that the same host has opened a page again; a
    // new host would begin at 1.
    await last.saysLine('page 2');
    crash();
    await last.saysLine('all closed');
    expect(await last.end).toBe(1);
    await expect.poll(browserProcesses, { timeout: 10_000 }).toEqual([]);
  },
  60_000,
);
