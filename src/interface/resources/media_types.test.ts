/*
 * Checks how file names and declared types are weighed against each other, mostly with names that
 * could mislead a simple search for the last dot.
 */
import { expect, it } from 'vitest';
import { languageFromPath, mediaKindFromPath, resolveMimeType } from './media_types';

// `a.ogg?v=a/b.png` is cut at the question mark, while `take #1.ogg` has no known extension before
// its `#` and is read whole.
it.each([
  ['a.PNG', 'application/octet-stream; charset=binary', 'image/png'],
  ['a.bin', 'application/octet-stream; charset=binary', 'application/octet-stream; charset=binary'],
  ['a.ogg?v=a/b.png', undefined, 'audio/ogg'],
  ['take #1.ogg', undefined, 'audio/ogg'],
  ['a.png/b', '', 'application/octet-stream'],
  ['a.png', ' text/plain; charset=utf-8 ', 'text/plain; charset=utf-8'],
])('resolves the type of %s declared as %s', (path, declared, type) => {
  expect(resolveMimeType(path, declared)).toBe(type);
});

it('knows media and languages by their names', () => {
  const kinds = [
    mediaKindFromPath('a.mov'),
    mediaKindFromPath('a.txt', 'Audio/x'),
    mediaKindFromPath('a.md'),
  ];
  expect(kinds).toEqual(['video', 'audio', 'file']);
  // Nothing here stops at a slash, so `a.b/c` yields `b/c`. `constructor` must come back unchanged
  // and not find an inherited property.
  const languages = ['App.TSX', 'Makefile', 'notes.txt', 'a.b/c', 'x.constructor'].map(languageFromPath);
  expect(languages).toEqual(['typescript', 'text', 'txt', 'b/c', 'constructor']);
});
