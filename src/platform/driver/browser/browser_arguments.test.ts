/*
 * Checks two values derived from the settings or the environment: the languages told to pages on
 * Linux, and the window's name under Wayland.
 */
import { expect, it } from 'vitest';
import { languageArguments, windowIdOf } from './browser_arguments';

// `LANGUAGE` goes before `LC_ALL`, and that before `LANG`. A bare `zh` gets the country CN; `C`
// and `POSIX` don't fit the pattern and fall back to English.
it.each([
  [{ LANG: 'zh_CN.UTF-8' }, 'zh-CN,zh,en'],
  [{ LANG: 'en_GB.UTF-8', LANGUAGE: 'zh:en' }, 'zh-CN,zh,en'],
  [{ LANG: 'zh_CN.UTF-8', LC_ALL: 'en_GB.UTF-8' }, 'en-GB,en'],
  [{ LANG: 'C.UTF-8' }, 'en-US,en'],
  [{ LANG: 'POSIX' }, 'en-US,en'],
  [{}, 'en-US,en'],
])('tells pages the language of %o', (environment, languages) => {
  expect(languageArguments(environment, 'linux')).toEqual([`--accept-lang=${languages}`]);
});

it.skipIf(process.platform === 'win32')('knows by which name Wayland has the windows', () => {
  const settings = {
    browserPath: 'chromium',
    profilePath: '/home/ä b:*%/.config/tessarin/browser',
    applicationName: 'tessarin',
    isWindowless: false,
    extraArguments: [],
    buildStartPage: () => '',
  };
  // Encoding comes first, then each slash, colon and asterisk becomes an underscore: `b:*%` ends
  // as `b__%25`.
  expect(windowIdOf(settings)).toBe(
    'chrome-__home_%C3%A4%20b__%25_.config_tessarin_browser_tessarin.html-Default',
  );
});
