// How much work each frame of a streamed answer of 20,000 characters takes, and whether it grows with the answer. The
// page is a built one, opened from its file under a strict policy.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import puppeteer from 'puppeteer-core';
import { build } from 'vite';
import { projectRoot, setUp } from './setup.mjs';

const FRAME_MS = 1000 / 60;
const executablePath = setUp();
const folder = mkdtempSync(join(tmpdir(), 'tessarin-message-'));
const root = join(projectRoot, 'tests/benchmarks');
await build({
  configFile: join(projectRoot, 'vite.config.ts'),
  root,
  logLevel: 'warn',
  build: { outDir: folder, rollupOptions: { input: join(root, 'message_stream.html') } },
});

const browser = await puppeteer.launch({
  executablePath,
  args: ['--allow-file-access-from-files', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
  protocolTimeout: 120_000,
});
try {
  const page = await browser.newPage();
  page.on('console', (line) => line.type() === 'error' && console.error(line.text()));
  await page.goto(pathToFileURL(join(folder, 'message_stream.html')).href, { waitUntil: 'load' });
  const { frames, seconds, redraws } = await page.evaluate(() => window.measureMessageStream());

  const quarter = Math.floor(frames.length / 4);
  const at = (values, part) =>
    values.toSorted((left, right) => left - right)[Math.floor(values.length * part)];
  const describe = (values) =>
    `${at(values, 0.5).toFixed(2)} ms, 99th of 100 ${at(values, 0.99).toFixed(2)} ms`;
  console.log(
    `${frames.length} frames in ${seconds.toFixed(1)} s (${(frames.length / seconds).toFixed(0)} a second).`,
  );
  console.log(`Work a frame in the first quarter: ${describe(frames.slice(0, quarter))}`);
  console.log(`Work a frame in the last quarter:  ${describe(frames.slice(-quarter))}`);
  console.log(
    `Frames with more than ${FRAME_MS.toFixed(1)} ms of work: ${frames.filter((time) => time > FRAME_MS).length}.`,
  );
  console.log(`Changes in finished blocks: ${redraws}.`);
} finally {
  await browser.close();
  rmSync(folder, { recursive: true, force: true });
}
