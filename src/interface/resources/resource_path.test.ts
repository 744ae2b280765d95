/*
 * Checks how a path written in a message becomes project paths to try, and under which address a
 * medium is looked up.
 */
import { expect, it } from 'vitest';
import { resolveResourcePath, toResourceHref } from './resource_path';

// A fallback appears only for plain relative paths; surplus `..` segments stop at the project's
// top.
it.each([
  ['img/a.png', 'docs/guide', { primary: 'docs/guide/img/a.png', fallback: 'img/a.png' }],
  ['./img/a.png', '/docs/', { primary: 'docs/img/a.png' }],
  ['../../../a.png', 'docs', { primary: 'a.png' }],
  ['no#1?.png', 'docs', { primary: 'docs/no#1?.png', fallback: 'no#1?.png' }],
  ['/a/./b/../c.png', 'docs', { primary: 'a/c.png' }],
  ['image://a.png', 'docs', { primary: 'image://a.png' }],
])('resolves %s in %s', (path, baseDir, resolved) => {
  expect(resolveResourcePath(path, baseDir)).toEqual(resolved);
});

it.each([
  ['//host/a.png', false, '//host/a.png'],
  ['/home/me/a.png', false, 'file:///home/me/a.png'],
  ['./a.png', false, 'file://a.png'],
  ['./a.png', true, 'file://./a.png'],
])('looks %s up (in a folder: %s)', (src, hasBaseDir, href) => {
  expect(toResourceHref(src, hasBaseDir)).toBe(href);
});
