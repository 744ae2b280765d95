/*
 * Checks the page's own digest against Node's, with texts in which a character takes up to four
 * bytes.
 */
import { createHash } from 'node:crypto';
import { expect, it } from 'vitest';
import { md5Hex } from './md5';

it('gives the digest of texts of every length around a block', () => {
  const texts = ['', 'a1', '项目🦊', ...[55, 56, 63, 64, 119, 120].map((length) => 'é'.repeat(length))];
  expect(texts.map(md5Hex)).toEqual(texts.map((text) => createHash('md5').update(text).digest('hex')));
});
