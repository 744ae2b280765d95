import { expect, test } from 'vitest';
import { activeLocale } from './active_locale';
import { foldBlankLines, showName } from './visible_controls';

activeLocale.set('en-US');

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
