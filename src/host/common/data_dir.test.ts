import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { expandHome, presentStatusDataDir, resolveReraviziVataDir } from './data_dir';

const home = { HOME: '/home/u', USERPROFILE: '/home/u' };

test.each([
  [{ TESSARIN_DATA_DIR: 'relative', TESSARIN_HOME: '/b' }, resolve('relative')],
  [{ TESSARIN_DATA_DIR: '  ', TESSARIN_HOME: ' /b ' }, resolve('/b')],
  [{ TESSARIN_PROJECTS_DIR: '/a/b/projects', HOME: '/home/u' }, resolve('/a/b')],
  [{ TESSARIN_ENV: 'SIT', ...home }, join('/home/u', '.tessarin-sit')],
  [{ TESSARIN_ENV: ' sit ', ...home }, join('/home/u', '.tessarin')],
  [{ TESSARIN_MODE: 'sit', HOME: '' }, join(homedir(), '.tessarin-sit')],
])('%o gives %s', (environment, expected) => {
  expect(resolveReraviziVataDir(environment)).toBe(expected);
});

test('the home folder is shown as a tilde, and may be typed as one', () => {
  const shown = ['/home/u', '/home/u/.tessarin', '/home/user2'].map((path) =>
    presentStatusDataDir(path, home),
  );
  expect(shown).toEqual(['~', '~/.tessarin', '/home/user2']);
  const typed = ['~', ' ~/guide ', '~mia/guide', '/a/~/b'].map((path) => expandHome(path, home));
  expect(typed).toEqual([join('/home/u'), join('/home/u', 'guide'), '~mia/guide', '/a/~/b']);
});
