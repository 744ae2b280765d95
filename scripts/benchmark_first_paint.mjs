// node scripts/benchmark_first_paint.mjs [rounds]: how much later than an empty page the window shows its shell.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import puppeteer from 'puppeteer-core';
import { buildChanged } from './build.mjs';
import { projectRoot, setUp } from './setup.mjs';

const FRAME_MS = 1000 / 60;
const rounds = Number(process.argv[2] ?? 20);
/**
 * Sorts the array in place, which is harmless here because the order of the rounds isn't used
 * afterwards. With 20 rounds it takes index 10, the eleventh smallest.
 */
const median = (values) => values.sort((left, right) => left - right)[Math.floor(values.length / 2)];

/** When a page first drew something, in ms after the start of its navigation. */
async function measureFirstPaint(page, address) {
  // Leaving the previous page first makes each measurement a new navigation.
  await page.goto('about:blank');
  await page.goto(address, { waitUntil: 'load' });
  return page.evaluate(
    () =>
      new Promise((resolve) => {
        // The paint has often happened before the observer exists; `buffered` delivers such
        // entries too. A list without a contentful paint is passed over, and the promise waits for
        // a later one.
        new PerformanceObserver((list) => {
          const [paint] = list.getEntriesByName('first-contentful-paint');
          if (paint) resolve(paint.startTime);
        }).observe({ type: 'paint', buffered: true });
      }),
  );
}

const executablePath = setUp();
await buildChanged();
const folder = mkdtempSync(join(tmpdir(), 'tessarin-paint-'));
const emptyPage = join(folder, 'empty.html');
// The word in the body matters: a page without content has no first contentful paint, and the
// measurement would never resolve.
writeFileSync(emptyPage, '<!doctype html><title>empty</title>tessarin');
/**
 * Chromium refuses to run as root with its sandbox on. `getuid` doesn't exist on Windows, hence
 * the optional call.
 */
const browser = await puppeteer.launch({
  executablePath,
  args: ['--allow-file-access-from-files', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
});
try {
  const page = await browser.newPage();
  const addresses = {
    empty: pathToFileURL(emptyPage).href,
    shell: pathToFileURL(join(projectRoot, 'dist/interface/index.html')).href,
  };
  const times = { empty: [], shell: [] };
  for (let round = 0; round < rounds; round += 1) {
    for (const name of ['empty', 'shell']) times[name].push(await measureFirstPaint(page, addresses[name]));
  }
  const [empty, shell] = [median(times.empty), median(times.shell)];
  console.log(
    `First paint, median of ${rounds}: empty page ${empty.toFixed(0)} ms, shell ${shell.toFixed(0)} ms.`,
  );
  // A shell that paints 50 ms after the empty page comes 3.0 frames later, at 16.7 ms a frame.
  console.log(`The shell comes ${((shell - empty) / FRAME_MS).toFixed(1)} frames later.`);
} finally {
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}
