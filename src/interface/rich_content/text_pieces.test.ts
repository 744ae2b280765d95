/*
 * Checks that the pieces of a text, joined again, give the same text even where it ends in a lone
 * surrogate.
 */
import { expect, it } from 'vitest';
import { divideText } from './text_pieces';

it('divides a text that ends in half a character', () => {
  const text = `${'a'.repeat(8000)}\uD83D`;
  expect(divideText(text).join('')).toBe(text);
});
