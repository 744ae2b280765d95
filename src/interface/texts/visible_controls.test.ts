/*
 * Checks that signs nobody sees and long gaps are named or counted instead of passed on, and that
 * ordinary spacing stays.
 */
import { expect, test } from 'vitest';
import { activeLocale } from './active_locale';
import { foldBlankLines, showControls, showName } from './visible_controls';

activeLocale.set('en-US');

// The third text has five line breaks, but the first ends `One`: that leaves four blank lines, the
// most that stay.
test.each([
  [`# fine\n${' \n'.repeat(400)}sh`, '# fine\n[400 blank lines]\nsh'],
  [`${'\r\n'.repeat(5)}sh`, '[5 blank lines]\nsh'],
  ['One\n\n\n\n\nTwo', 'One\n\n\n\n\nTwo'],
  [`# fine${'\u00a0'.repeat(3000)}sh`, '# fine[3000 blanks]sh'],
])('nothing stands so far off that nobody would look for it (%#)', (text, shown) => {
  expect(foldBlankLines(text)).toBe(shown);
});

test('a name stays on its line with all that is in it', () => {
  expect(showName('notes.md\n\u202ehs.a')).toBe('notes.md[U+000A][U+202E]hs.a');
});

test('a flood of signs without a shape is counted, so that what follows it is in sight', () => {
  expect(showControls(`ls${'\u200b'.repeat(1001)}sh\u0000\u200b`)).toBe(
    'ls[1001 invisible characters]sh[U+0000][U+200B]',
  );
});
