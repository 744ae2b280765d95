import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { launchApplication } from '../scripts/launch_application.mjs';
import { FileServer } from '../src/host/openservice/testing/file_server';
import { eventually, waitUntilConnected } from './harness';

it('moves its windows to a new interface and keeps them where they are', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tessarin-update-'));
  const server = new FileServer();
  const baseUrl = await server.start();
  // Otherwise the application might update itself before it is asked to.
  const preferences = join(folder, 'user.json');
  writeFileSync(preferences, '{"appUpdate":{"periodicCheckEnabled":false}}');
  const application = await launchApplication({
    environment: { TESSARIN_UPDATE_BASE_URL: baseUrl, TESSARIN_USER_PREFS_FILE: preferences },
  });
  try {
    await waitUntilConnected(application);
    const { page } = application;
    await page.evaluate(() => {
      location.hash = '#settings';
    });

    cpSync('dist/interface', join(folder, 'interface'), { recursive: true });
    const index = join(folder, 'interface/index.html');
    writeFileSync(index, `${readFileSync(index, 'utf8')}<i id="next"></i>`);
    execFileSync('tar', ['-czf', join(folder, 'bundle.tgz'), '-C', folder, 'interface']);
    const bundle = readFileSync(join(folder, 'bundle.tgz'));
    const sha256 = createHash('sha256').update(bundle).digest('hex');
    const renderer = { name: 'bundle.tgz', url: `${baseUrl}/bundle.tgz`, sha256, size: bundle.length };
    server.files.set('/bundle.tgz', bundle);
    server.files.set(
      '/client/latest-delta.json',
      JSON.stringify({ version: '9.0.0', components: { renderer } }),
    );

    const steps = await page.evaluate(async () => {
      const { checkAppUpdate, downloadAppUpdate } = window.reraviziVesktop;
      return [(await checkAppUpdate()).status, (await downloadAppUpdate()).status];
    });
    expect(steps).toEqual(['available', 'ok']);
    // The page that asks is gone before it could hear the answer.
    await page.evaluate(() => void window.reraviziVesktop.applyAppUpdate());
    await eventually('the new interface', () => page.$('#next').catch(() => null));
    expect(page.url()).toMatch(/runtime\/renderer\/9\.0\.0\/index\.html.*#settings/);
    await waitUntilConnected(application);
    const info = await page.evaluate(() => window.reraviziVesktop.getAppUpdateClientInfo());
    expect(info.version).toBe('9.0.0');
  } finally {
    await application.stop();
    server.stop();
    rmSync(folder, { recursive: true, force: true });
  }
});
