/*
 * Checks on Linux how a snap is recognised from the browser's path, and which profile paths move
 * into its folder.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { findSnapFolder, reachableProfilePath } from './snap_folder';

it.skipIf(process.platform !== 'linux')(
  'is known by the browser’s path, or by the script in front of it',
  () => {
    const folder = mkdtempSync(join(tmpdir(), 'snap-'));
    const script = join(folder, 'chromium-browser');
    // Only a line that begins with exec counts, so the name in the condition, other, isn't taken
    // for the browser.
    writeFileSync(
      script,
      '#!/bin/sh\nif ! [ -x /snap/bin/other ]; then exit 1; fi\nexec /snap/bin/chromium "$@"\n',
    );
    const own = join(folder, 'chromium');
    writeFileSync(own, '#!/bin/sh\nexec /usr/lib/chromium/chromium "$@"\n');
    const paths = ['/snap/bin/chromium', script, own, 'chromium'];
    const snapFolder = '/home/ann/snap/chromium/common/tessarin';
    expect(paths.map((path) => findSnapFolder(path, '/home/ann'))).toEqual([
      snapFolder,
      snapFolder,
      undefined,
      undefined,
    ]);
    rmSync(folder, { recursive: true });
  },
);

it.skipIf(process.platform !== 'linux')('takes the profiles that the browser couldn’t open', () => {
  const open = (path: string) => reachableProfilePath(path, '/snap', '/home/ann');
  expect(open('/home/ann/profile/browser')).toBe('/home/ann/profile/browser');
  // Seen from the home folder these begin with .config and with two dots, and both count as out of
  // reach.
  const moved = ['/home/ann/.config/tessarin/browser', '/tmp/profile/browser'].map(open);
  expect(moved).toEqual([expect.stringMatching(/^\/snap\/\w+$/), expect.stringMatching(/^\/snap\/\w+$/)]);
  // The new name is a hash of the whole path, so two profiles that both end in browser stay apart.
  expect(moved[0]).not.toBe(moved[1]);
});
