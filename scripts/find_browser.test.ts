/*
 * Checks which browser a Mac would get, without a Mac: empty files laid out as application bundles
 * in a temporary home folder stand for browsers, and the platform and default browser are passed
 * in.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { findBrowser } from './find_browser.mjs';

// A real Mac has browsers of its own.
test.runIf(process.platform === 'linux')(
  'on a Mac the user’s own browser shows the windows only when it is alone',
  () => {
    const folder = mkdtempSync(join(tmpdir(), 'browsers-'));
    const application = (name: string) => join(folder, 'Applications', `${name}.app`);
    const install = (name: string) => {
      const program = join(application(name), 'Contents/MacOS', name);
      mkdirSync(dirname(program), { recursive: true });
      // The execute permission is what makes the empty file count as a browser; it is never
      // started.
      writeFileSync(program, '', { mode: 0o755 });
      return program;
    };
    const find = (own: string) => findBrowser({ HOME: folder }, 'darwin', () => application(own));
    const chrome = install('Google Chrome');
    expect(find('Google Chrome')).toBe(chrome);
    const edge = install('Microsoft Edge');
    // Chrome's owner gets Edge and Edge's owner gets Chrome. Safari matches neither path, so the
    // first one found, Chrome, is taken.
    expect(['Google Chrome', 'Microsoft Edge', 'Safari'].map(find)).toEqual([edge, chrome, chrome]);
    rmSync(folder, { recursive: true });
  },
);
