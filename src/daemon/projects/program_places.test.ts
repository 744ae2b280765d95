/*
 * Checks by a table which places below a shared folder count as looked into by programs. Home
 * folder and platform are passed in, so the machine's own don't matter.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isForPrograms } from './program_places';

// Only the part below the shared folder can make a place hidden: `.own/a.md` in `.own` is just
// `a.md`.
test.each([
  ['', 'notes/a.md', 'linux', false],
  ['', '.bashrc', 'linux', true],
  ['', 'notes/.ssh/keys', 'linux', true],
  ['', 'Library/LaunchAgents/a.plist', 'linux', true],
  ['', 'library/launchagents/a.plist', 'darwin', true],
  ['', 'APPDATA/Roaming/a.bat', 'win32', true],
  ['', 'library/a.md', 'linux', false],
  ['', 'work/Library/a.md', 'darwin', false],
  // The user has chosen the folder: those of cloud services lie there.
  ['Library/CloudStorage', 'Library/CloudStorage/a.md', 'darwin', false],
  ['.own', '.own/a.md', 'linux', false],
] as const)(
  'in the shared folder ~/%s, programs look into ~/%s on %s: %s',
  (folder, place, platform, isTheirs) => {
    const home = join('/', 'home', 'Ann');
    expect(isForPrograms(join(home, folder), join(home, place), { home, platform })).toBe(isTheirs);
  },
);
