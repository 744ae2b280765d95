/*
 * Packs folders with the system's tar and unpacks them over an installed page, to see what
 * extractRendererTarGz accepts and what it leaves behind. Each test starts from a fresh temporary
 * root whose target holds the page 'previous'; it fills the source folder, and extract packs and
 * installs that in one step.
 */
import { execFileSync } from 'node:child_process';
import {
  linkSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { extractRendererTarGz } from './renderer_archive';

let root: string;

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'archive-'));
  put('target/0.1.2/index.html', 'previous');
});
afterEach(() => rmSync(root, { recursive: true, force: true }));

function put(path: string, content: string) {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), content);
}

function extract(...tarArguments: string[]) {
  execFileSync('tar', ['-czf', join(root, 'bundle.tgz'), '-C', join(root, 'source'), ...tarArguments]);
  extractRendererTarGz(join(root, 'bundle.tgz'), join(root, 'target/0.1.2'));
}

const installedPage = () => readFileSync(join(root, 'target/0.1.2/index.html'), 'utf8');

test('a bundle inside one folder replaces the previous one', () => {
  put('source/dist/index.html', 'next');
  put('source/dist/assets/a.js', 'a');
  // Both stand beside dist as macOS would leave them. If they counted, dist would not be the only
  // entry and no page would be found.
  put('source/__MACOSX/dist', '');
  put('source/._dist', '');
  extract('.');
  expect(installedPage()).toBe('next');
  expect(readdirSync(join(root, 'target'))).toEqual(['0.1.2']);
});

// In the first case -P keeps tar from stripping the ../ that the renaming puts before x; GNU tar
// and bsdtar spell that renaming differently.
test.each([
  [
    'a path out of the folder',
    () => put('source/x/index.html', 'next'),
    [...(process.platform === 'linux' ? ['--transform=s,^x,../x,'] : ['-s', ',^x,../x,']), '-P', 'x'],
    'path traversal',
  ],
  [
    'a link',
    () => {
      put('source/index.html', 'next');
      symlinkSync('/etc/passwd', join(root, 'source/a'));
    },
    ['.'],
    'Unsafe renderer archive entry (symlink): a',
  ],
  [
    'a second name of a file',
    () => {
      put('source/index.html', 'next');
      // Both names now have two links and either may be met first, so the expected message tells
      // only the kind.
      linkSync(join(root, 'source/index.html'), join(root, 'source/b'));
    },
    ['.'],
    '(hardlink)',
  ],
  ['no page', () => put('source/readme', ''), ['.'], 'Renderer archive is missing index.html'],
])('%s is refused and leaves the previous bundle alone', (_name, prepare, tarArguments, message) => {
  prepare();
  expect(() => extract(...tarArguments)).toThrow(message);
  expect(installedPage()).toBe('previous');
  // No work or backup folder may stay beside the target.
  expect(readdirSync(join(root, 'target'))).toEqual(['0.1.2']);
});
