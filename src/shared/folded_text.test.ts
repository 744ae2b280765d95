/*
 * Checks that a folded name contains its folded search across Turkish, Greek and accented
 * spellings.
 */
import { expect, it } from 'vitest';
import { foldText } from './folded_text';

it.each([
  ['İSTANBUL', 'istanbul'],
  ['ISPARTA', 'ısparta'],
  ['ΟΔΟΣ', 'οδος'],
  ['ΟΔΟΣ 5', 'οδοσ'],
  ['Cafe\u0301', 'CAFÉ'],
])('finds %s by %s', (name, search) => {
  expect(foldText(name)).toContain(foldText(search));
});
