/*
 * Checks which version the client reports as newer parts appear on disk. The steps build on each
 * other: each expectation relies on the files written before it, so their order matters.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { writeActiveRuntimeRenderer } from '../../call/install/runtime_renderer';
import { AppUpdateService } from './app_update_service';

const root = mkdtempSync(join(tmpdir(), 'update-'));
afterEach(() => rmSync(root, { recursive: true, force: true }));

test('the client is as new as its newest part', () => {
  const dataDir = join(root, 'data');
  const readVersion = (version: string, runtimeVersion: string) => {
    const app = { applicationPath: root, resourcesPath: root, isPackaged: true, version, runtimeVersion };
    const info = new AppUpdateService(app, dataDir).getClientInfo();
    return [info.version, info.versionSource];
  };
  // No `package.json` exists yet. An empty application version gives way to the runtime's, and the
  // source is still `application`.
  expect(readVersion('', '156')).toEqual(['156', 'application']);
  expect(readVersion('0.1.0', '156')).toEqual(['0.1.0', 'application']);
  // The spaces around the version check that it is trimmed.
  writeFileSync(join(root, 'package.json'), '{"version": " 0.1.1 "}');
  expect(readVersion('0.1.0', '156')).toEqual(['0.1.1', 'package.json']);

  const dir = join(dataDir, 'runtime/renderer/0.1.2');
  mkdirSync(dir, { recursive: true });
  writeFileSync(join(dir, 'index.html'), '');
  const build = { baseAppVersion: '0.1.1', mainProcessHash: '', rendererSha256: '', installedAt: '' };
  writeActiveRuntimeRenderer(dataDir, { version: '0.1.2', dir, ...build });
  // An active renderer raises the version, while the source still names where the client's own
  // version was found.
  expect(readVersion('0.1.0', '156')).toEqual(['0.1.2', 'package.json']);
});
