/*
 * Checks that a place in a text is found again by its words after the text around it has changed,
 * or is given up when those words are gone.
 */
import { expect, test } from 'vitest';
import { followWords } from './kept_place';

const before = ['# Plan', '', 'one', 'two', '', 'Pay 10 euros', '', 'one', 'end'];

test.each([
  ['lines above', 'Pay', [...before.slice(0, 2), 'new', '', ...before.slice(2)], 'Pay'],
  ['the same line twice', 'one\nend', ['one', '', ...before], 'one\nend'],
  ['a change behind it in its line', 'Pay', before.with(5, 'Pay 12 euros'), 'Pay'],
  ['a change before it in its line', 'euros', before.with(5, 'We pay 9 euros'), 'euros'],
  ['other words', '10', before.with(5, 'Free'), null],
])('a place follows its words past %s', (_, words, lines, found) => {
  // 'Pay' begins at 17 in the old text, and 'one\nend' at the second 'one'. A null place passes
  // through as null.
  const [old, next] = [before.join('\n'), lines.join('\n')];
  const place = followWords(old, next)(old.indexOf(words));
  expect(place && next.slice(place, place + words.length)).toBe(found);
});
