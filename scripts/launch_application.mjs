// Starts the built application without a visible window, against a data directory of its own, and hands out
// its page. For pictures and for end-to-end tests.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import puppeteer from 'puppeteer-core';
import { findBrowser } from './find_browser.mjs';
import { projectRoot } from './setup.mjs';

const pause = (milliseconds) => new Promise((resolve) => setTimeout(resolve, milliseconds));

async function waitFor(what, probe, milliseconds, host) {
  const end = Date.now() + milliseconds;
  for (;;) {
    const found = await probe();
    if (found) return found;
    if (host.exitCode !== null || host.signalCode !== null)
      throw new Error(`The application ended before ${what} was there.`);
    if (Date.now() > end) throw new Error(`${what} was not there after ${milliseconds} ms.`);
    await pause(30);
  }
}

function findPortFiles(profileFolder) {
  return readdirSync(profileFolder, { recursive: true })
    .filter((name) => name.endsWith('DevToolsActivePort'))
    .map((name) => join(profileFolder, name));
}

/** Where a browser with a profile below the folder takes orders; nothing until it does. */
export function readDebuggingPort(profileFolder) {
  try {
    const [file] = findPortFiles(profileFolder);
    return file && readFileSync(file, 'utf8').split('\n')[0];
  } catch {
    return undefined;
  }
}

export async function launchApplication({
  environment = {},
  folder,
  hostArguments = [],
  isTestBuild = false,
  /** A client that connects takes time from the page that it finds. */
  undisturbedMs = 0,
} = {}) {
  const ownFolder = folder ?? mkdtempSync(join(tmpdir(), 'tessarin-run-'));
  const dataDirectory = join(ownFolder, 'data');
  const profileFolder = join(ownFolder, 'profile');
  mkdirSync(profileFolder, { recursive: true });
  // An earlier browser's port may be another program's by now.
  for (const file of findPortFiles(profileFolder)) rmSync(file);
  const output = [];
  const host = spawn(
    process.execPath,
    [
      join(projectRoot, isTestBuild ? 'dist/test-build' : 'dist', 'host/main.js'),
      `--user-data-dir=${profileFolder}`,
      ...hostArguments,
    ],
    {
      env: {
        ...process.env,
        TESSARIN_BROWSER_PATH: findBrowser(),
        TESSARIN_WINDOWLESS: '1',
        TESSARIN_BROWSER_ARGUMENTS: '--remote-debugging-port=0',
        TESSARIN_DATA_DIR: dataDirectory,
        ...environment,
      },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  );
  for (const stream of [host.stdout, host.stderr]) stream.on('data', (chunk) => output.push(String(chunk)));
  const exited = once(host, 'exit');
  let browser;

  async function stop() {
    await browser?.disconnect();
    if (host.exitCode === null && host.signalCode === null) {
      host.kill('SIGTERM');
      const isOver = await Promise.race([exited.then(() => true), pause(10_000)]);
      if (!isOver) host.kill('SIGKILL');
      await exited;
    }
    if (!folder) rmSync(ownFolder, { recursive: true, force: true, maxRetries: 5 });
    return host.exitCode;
  }

  try {
    const port = await waitFor('The browser', () => readDebuggingPort(profileFolder), 30_000, host);
    // A client that connects while the window is being opened can miss its page for good.
    const hasLoaded = () => output.join('').includes('[desktop-app] Successfully loaded');
    await waitFor('The interface', hasLoaded, 60_000, host);
    await pause(undisturbedMs);
    const findPage = async () => {
      await browser?.disconnect();
      browser = await puppeteer.connect({
        browserURL: `http://127.0.0.1:${port}`,
        defaultViewport: null,
        protocolTimeout: 120_000,
      });
      return (await browser.pages()).find((page) => page.url().includes('/index.html'));
    };
    const page = await waitFor('The page', findPage, 30_000, host);
    return { page, browser, host, dataDirectory, profileFolder, output, stop };
  } catch (error) {
    await stop();
    throw new Error(`${error.message}\n${output.join('')}`);
  }
}

/** Waits until the page has loaded, its fonts are there and nothing in it has moved for a moment. */
export async function waitUntilQuiet(page, limit = 15_000) {
  await page.evaluate(
    (quietTime, longest) =>
      new Promise((resolve) => {
        let timer = setTimeout(finish, quietTime);
        const end = setTimeout(finish, longest);
        const observer = new MutationObserver(() => {
          clearTimeout(timer);
          timer = setTimeout(finish, quietTime);
        });
        observer.observe(document, { subtree: true, childList: true, characterData: true, attributes: true });
        function finish() {
          clearTimeout(timer);
          clearTimeout(end);
          observer.disconnect();
          document.fonts.ready.then(() => requestAnimationFrame(() => resolve(undefined)));
        }
      }),
    500,
    limit,
  );
}
