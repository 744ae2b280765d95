/*
 * Searches six memories in several scripts to see that a word with combining marks is sought
 * whole.
 */
import { expect, it } from 'vitest';
import { searchMemories } from './recalled_memories';

it.each([
  ['कविता', ['कविता और संगीत']],
  ['ที่', ['อยู่ที่บ้าน']],
  ['istanbul ❤️', ['İSTANBUL ☀️']],
])('finds memories by %s, and none by a part of a letter', (query, expected) => {
  // Split at its marks, कविता would leave a lone त and wrongly find तट, as a lone ท from ที่ would
  // find ทะเल.
  const contents = ['İSTANBUL ☀️', 'Rain ☁️', 'कविता और संगीत', 'तट', 'อยู่ที่บ้าน', 'ทะเล'];
  const memories = contents.map((content) => ({ id: content, tier: 'semantic' as const, content }));
  expect(searchMemories(memories, query, 1).found.map(({ id }) => id)).toEqual(expected);
});
