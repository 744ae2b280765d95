import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import puppeteer from 'puppeteer-core';
import { build } from 'vite';
import { projectRoot, setUp } from './setup.mjs';

/** Builds a page of tests/benchmarks, opens it from its file as the application does, and hands it over. */
export async function withBenchmarkPage(name, measure) {
  const executablePath = setUp();
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-benchmark-'));
  const root = join(projectRoot, 'tests/benchmarks');
  const input = join(root, `${name}.html`);
  await build({
    configFile: join(projectRoot, 'vite.config.ts'),
    root,
    logLevel: 'warn',
    build: { outDir: folder, rollupOptions: { input } },
  });
  const browser = await puppeteer.launch({
    executablePath,
    args: ['--allow-file-access-from-files', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])],
    protocolTimeout: 120_000,
  });
  try {
    const page = await browser.newPage();
    page.on('console', (line) => line.type() === 'error' && console.error(line.text()));
    await page.goto(pathToFileURL(join(folder, `${name}.html`)).href, { waitUntil: 'load' });
    await measure(page);
  } finally {
    await browser.close();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** The value that this part of all values stays below. */
export const atPart = (values, part) =>
  values.toSorted((left, right) => left - right)[Math.floor(values.length * part)];
