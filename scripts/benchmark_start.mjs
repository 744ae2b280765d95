// node scripts/benchmark_start.mjs [rounds]: how long the application takes from its command to the shell on the
// screen, beside the time that the same browser takes for an empty page. Both open a window where there is a display.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import puppeteer from 'puppeteer-core';
import { buildChanged } from './build.mjs';
import { launchApplication, readDebuggingPort } from './launch_application.mjs';
import { setUp } from './setup.mjs';

/**
 * Decides for both sides whether a window opens, so that a windowless start is never compared with
 * a visible one.
 */
const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
/** Long enough for the first picture. */
const undisturbedMs = 700;
const rounds = Number(process.argv[2] ?? 10);
const pause = (milliseconds) => new Promise((resolve) => setTimeout(resolve, milliseconds));
const median = (values) => values.toSorted((left, right) => left - right)[Math.floor(values.length / 2)];

/** The system's time at which the page first drew something. */
async function readFirstPaint(page) {
  // A paint's `startTime` counts from the page's own `timeOrigin`. Their sum is a time since the
  // epoch, which can be set against `Date.now()` of this process. Polling only affects when the
  // value is found, not the value.
  const time = await page.waitForFunction(
    () => {
      const [paint] = performance.getEntriesByName('first-contentful-paint');
      return paint && performance.timeOrigin + paint.startTime;
    },
    { polling: 50 },
  );
  return time.jsonValue();
}

async function measureApplication(folder) {
  // The span includes the launch itself. The wait for an undisturbed start doesn't lengthen it,
  // because the end is the paint time that the page recorded.
  const begin = Date.now();
  const application = await launchApplication({
    folder,
    environment: hasDisplay ? { TESSARIN_WINDOWLESS: '0' } : {},
    undisturbedMs,
  });
  try {
    return (await readFirstPaint(application.page)) - begin;
  } finally {
    await application.stop();
  }
}

async function measureEmptyPage(executablePath, folder) {
  const profileFolder = join(folder, 'profile');
  mkdirSync(profileFolder, { recursive: true });
  // The profile is used again in each round. A port file left from the round before would end the
  // wait below at once, with a port that nobody listens on any more.
  rmSync(join(profileFolder, 'DevToolsActivePort'), { force: true });
  const address = pathToFileURL(join(folder, 'empty.html')).href;
  writeFileSync(join(folder, 'empty.html'), '<!doctype html><title>empty</title>tessarin');
  const parameters = [
    ...(hasDisplay ? [] : ['--headless=new']),
    '--remote-debugging-port=0',
    '--no-first-run',
    '--password-store=basic',
    `--user-data-dir=${profileFolder}`,
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    address,
  ];
  // The clock starts after the files are written, so only the browser's start counts.
  const begin = Date.now();
  const child = spawn(executablePath, parameters, { stdio: 'ignore' });
  // Listens from the beginning, since an exit that happens before `once` is called would be missed
  // and the wait at the end would never finish.
  const exit = once(child, 'exit');
  let browser;
  try {
    let port;
    while (!port) {
      await pause(30);
      port = readDebuggingPort(profileFolder);
    }
    // Leaves the browser alone until its first picture, as the application is left alone, so that
    // connecting to it doesn't slow what is measured.
    await pause(undisturbedMs);
    browser = await puppeteer.connect({ browserURL: `http://127.0.0.1:${port}`, defaultViewport: null });
    const target = await browser.waitForTarget((candidate) => candidate.url() === address);
    return (await readFirstPaint(await target.page())) - begin;
  } finally {
    // Without a connection the process can only be killed. Either way its exit is awaited, so the
    // next round doesn't meet a profile still in use.
    if (browser) await browser.close();
    else child.kill();
    await exit;
  }
}

const executablePath = setUp();
process.env.TESSARIN_BROWSER_PATH = executablePath;
await buildChanged();
const folder = mkdtempSync(join(tmpdir(), 'tessarin-start-'));
/**
 * Each side keeps one folder through all rounds, so its profile is already in place when the
 * counted rounds begin.
 */
const [applicationFolder, emptyFolder] = ['application', 'empty'].map((name) => join(folder, name));
for (const path of [applicationFolder, emptyFolder]) mkdirSync(path);
const times = { empty: [], shell: [], ratio: [] };
try {
  // The first start of a profile is not the usual one.
  await measureEmptyPage(executablePath, emptyFolder);
  await measureApplication(applicationFolder);
  for (let round = 0; round < rounds; round += 1) {
    const empty = await measureEmptyPage(executablePath, emptyFolder);
    const shell = await measureApplication(applicationFolder);
    times.empty.push(empty);
    times.shell.push(shell);
    // The ratio is taken within a round, where both starts met similar conditions. Its median can
    // differ from the ratio of the medians: empty 100, 200, 300 and shell 300, 400, 300 give
    // ratios 3, 2, 1 and so 2, while the medians give 300 / 200 = 1.5.
    times.ratio.push(shell / empty);
  }
} finally {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
}
console.log(
  `Median of ${rounds}: empty page ${median(times.empty).toFixed(0)} ms, shell ${median(times.shell).toFixed(0)} ms.`,
);
console.log(`The shell takes ${median(times.ratio).toFixed(2)} times as long.`);
