/*
 * Pins the limit of names at its edge: 1,000 characters pass whole, 1,001 throw, and a missing
 * optional name is null.
 */
import { expect, test } from 'vitest';
import { optionalName, requiredName } from './request_fields';

test('a name has up to 1,000 characters, and a longer one is refused instead of cut', () => {
  const [longest, tooLong] = ['x'.repeat(1000), 'x'.repeat(1001)];
  expect(requiredName({ title: longest }, 'title')).toBe(longest);
  expect(optionalName({}, 'title')).toBeNull();
  for (const read of [optionalName, requiredName])
    expect(() => read({ title: tooLong }, 'title')).toThrow(/1000/);
});
