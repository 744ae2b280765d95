/*
 * Runs the application against a local file server that plays the update service, and checks how
 * it takes up, announces, delays or gives back new versions. Each test publishes files with their
 * hashes and sizes, offers them in a manifest, and then watches the page. A published interface is
 * the built one with an extra element, #next, whose presence tells which interface is showing. The
 * interface must have been built into dist/interface beforehand.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { launchApplication, type RunningApplication } from '../scripts/launch_application.mjs';
import { FileServer } from '../src/host/openservice/testing/file_server';
import { byId, eventually, waitUntilConnected } from './harness';

let folder: string;
let server: FileServer;
let baseUrl: string;
/**
 * Always the one launched last; afterEach stops it. Tests that launch again stop the earlier one
 * first.
 */
let application: RunningApplication;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'tessarin-update-'));
  server = new FileServer();
  baseUrl = await server.start();
  // Otherwise the application might update itself before it is asked to.
  await launch({ periodicCheckEnabled: false });
});
afterEach(async () => {
  await application.stop();
  server.stop();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Writes the preferences file anew, so settings of an earlier launch don't carry over. A folder of
 * its own lets a second launch find the data of the first.
 */
async function launch(appUpdate: object, ownFolder?: string): Promise<void> {
  const preferences = join(folder, 'user.json');
  writeFileSync(preferences, JSON.stringify({ appUpdate }));
  application = await launchApplication({
    folder: ownFolder,
    environment: {
      TESSARIN_UPDATE_BASE_URL: baseUrl,
      TESSARIN_USER_PREFS_FILE: preferences,
      LANG: 'en_US.UTF-8',
    },
  });
  await waitUntilConnected(application);
}

/**
 * Hash and size are taken from the very bytes that are served, so a spoiled bundle still matches
 * its description and fails only when it is started.
 */
function publishFile(name: string, content: Buffer) {
  server.files.set(`/${name}`, content);
  const sha256 = createHash('sha256').update(content).digest('hex');
  return { name, url: `${baseUrl}/${name}`, sha256, size: content.length };
}

/** The built interface with a mark of its own, and with whatever is wrong with it. */
function publishInterface(version: string, spoil = (_folder: string) => {}) {
  const pages = join(folder, version);
  cpSync('dist/interface', pages, { recursive: true });
  const index = join(pages, 'index.html');
  writeFileSync(index, `${readFileSync(index, 'utf8')}<i id="next"></i>`);
  // Has to happen before packing, or the damage would not get into the bundle.
  spoil(pages);
  // The archive holds one top folder named after the version. The file is written over each time,
  // which does no harm as its bytes are read into memory at once.
  execFileSync('tar', ['-czf', join(folder, 'bundle.tgz'), '-C', folder, version]);
  return publishFile(`${version}.tgz`, readFileSync(join(folder, 'bundle.tgz')));
}

/**
 * Offers a version and takes it through check, download and apply. The manifest has to be in place
 * before the check, and both steps must succeed before anything is applied.
 */
async function update(version: string, components: object): Promise<void> {
  server.files.set('/client/latest-delta.json', JSON.stringify({ version, components }));
  const { page } = application;
  const steps = await page.evaluate(async () => {
    const { checkAppUpdate, downloadAppUpdate } = window.reraviziVesktop;
    // The entries are evaluated from left to right, so the download begins only after the check
    // has answered.
    return [(await checkAppUpdate()).status, (await downloadAppUpdate()).status];
  });
  expect(steps).toEqual(['available', 'ok']);
  // The page that asks is gone before it could hear the answer.
  await page.evaluate(() => void window.reraviziVesktop.applyAppUpdate());
}

const readVersions = () =>
  application.page.evaluate(async () => {
    const { version, failedVersion } = await window.reraviziVesktop.getAppUpdateClientInfo();
    return { version, failedVersion };
  });

it('moves its windows to a new interface and keeps them where they are', async () => {
  const { page } = application;
  await page.evaluate(() => {
    location.hash = '#settings';
  });
  await update('9.0.0', { renderer: publishInterface('9.0.0') });
  // While the window moves to the new page, a query can be rejected; that counts as not there yet.
  await eventually('the new interface', () => page.$('#next').catch(() => null));
  // The address shows both that the page comes from the version's folder and that the place in it,
  // #settings, was kept.
  expect(page.url()).toMatch(/runtime\/renderer\/9\.0\.0\/index\.html.*#settings/);
  await waitUntilConnected(application);
  expect((await readVersions()).version).toBe('9.0.0');
});

it('shows the new version that it finds at the start', async () => {
  await application.stop();
  // These bytes are no archive, which doesn't matter here: the test reads only the news and never
  // applies the update.
  const renderer = publishFile('9.0.0.tgz', Buffer.from('bundle'));
  server.files.set(
    '/client/latest-delta.json',
    JSON.stringify({ version: '9.0.0', components: { renderer } }),
  );
  await launch({ unattendedAutoUpdate: false });
  const { page } = application;
  await page.evaluate(() => {
    location.hash = '#settings';
  });
  // Opens the tab anew each time, since a reloaded page has to find the news by itself.
  const showsNews = async () => {
    await (await page.waitForSelector('[data-testid="tab-standalone-system-update"]'))?.click();
    await eventually('the news', () =>
      page.evaluate(() => document.body.textContent.includes('Version 9.0.0 is available')),
    );
  };
  await showsNews();
  // The page that comes after has heard nothing.
  await page.reload();
  await showsNews();
});

it('leaves who writes alone, and starts with the new version the next time', async () => {
  // The offer has to be on the server before the application starts, so the one from beforeEach
  // makes way.
  await application.stop();
  const renderer = publishInterface('9.0.0');
  const offer = { version: '9.0.0', components: { renderer } };
  server.files.set('/client/latest-delta.json', JSON.stringify(offer));
  // Both launches share this folder; otherwise the second would know nothing of the update that
  // the first one prepared.
  const own = join(folder, 'own');
  await launch({}, own);
  const { page } = application;
  await page.evaluate(() => {
    location.hash = '#triggers';
  });
  await (await page.waitForSelector(byId('create-trigger-button')))?.click();
  const name = byId('trigger-name-input');
  await page.waitForSelector(name);
  // The word is left half written while the update arrives, so that a change of the interface
  // would lose it.
  await page.type(name, 'Dai');
  const record = join(application.dataDirectory, 'runtime/update-trial.json');
  // Waits until the record on disk names a next version; typing on before that would prove
  // nothing.
  await eventually('the update', () => existsSync(record) && readFileSync(record, 'utf8').includes('"next"'));
  // The slow keys leave about a second in which the windows could still move. 'Daily' in the field
  // shows that they didn't.
  await page.type(name, 'ly', { delay: 500 });
  expect(await page.$eval(name, (field) => 'value' in field && field.value)).toBe('Daily');
  await application.stop();
  await launch({}, own);
  expect(await application.page.$('#next')).not.toBeNull();
});

// Goes through three updates in a row: one with a broken interface, one with a broken daemon and a
// sound one. The same application runs throughout, so each has to leave it fit for the next.
it('leaves updates that don’t start, says so and takes the next one', async () => {
  const { page } = application;
  const { version } = await readVersions();
  // Needs both the message about the failed version and a page without #next. A query that is
  // rejected during the change of pages counts as not yet.
  const hasGoneBack = (failedVersion: string) =>
    eventually(`the version before ${failedVersion}`, () =>
      page
        .evaluate(
          (text) => document.body.textContent.includes(text) && !document.getElementById('next'),
          `Version ${failedVersion} didn’t start`,
        )
        .catch(() => false),
    );

  const emptyScript = (pages: string) => {
    const script = readdirSync(join(pages, 'assets')).find((name) => /^index-.*\.js$/.test(name));
    // If no script matched, the write would go to the folder itself and throw, so the test can't
    // go on with an unspoiled bundle.
    writeFileSync(join(pages, 'assets', script ?? ''), '');
  };
  await update('9.0.0', { renderer: publishInterface('9.0.0', emptyScript) });
  await hasGoneBack('9.0.0');
  // The version is the one from before the update, and the failed one is remembered beside it.
  expect(await readVersions()).toEqual({ version, failedVersion: '9.0.0' });

  // This daemon ends at once with code 1. The interface that comes with it is intact, so its
  // return shows that both parts go back together.
  const daemon = publishFile('reraviziv', Buffer.from('#!/usr/bin/env node\nprocess.exit(1);\n'));
  await update('9.0.1', { renderer: publishInterface('9.0.1'), daemon });
  await hasGoneBack('9.0.1');
  await waitUntilConnected(application);
  // The server still offers 9.0.1, which has just failed, and the check is expected to answer with
  // an error.
  const { status } = await page.evaluate(() => window.reraviziVesktop.checkAppUpdate());
  expect(status).toBe('error');

  await update('9.0.2', { renderer: publishInterface('9.0.2') });
  await eventually('the new interface', () => page.$('#next').catch(() => null));
  // A version that starts clears the memory of the failed one. toEqual also accepts a record that
  // lacks the field.
  expect(await readVersions()).toEqual({ version: '9.0.2', failedVersion: undefined });
});
