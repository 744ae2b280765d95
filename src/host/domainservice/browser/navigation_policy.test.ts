import { expect, test } from 'vitest';
import { resolveAddressBarInput } from './address_bar';
import { classifyUrlNavigation } from './navigation_policy';

test.each([
  [5, 'non-string-url'],
  ['  ', 'empty-url'],
  ['example', 'invalid-url'],
  ['FILE:///etc', 'disallowed-protocol:file:'],
  ['javascript:alert(1)', 'disallowed-protocol:javascript:'],
  [' HTTPS://Example.COM:443/a b ', 'in-app-tab https://example.com/a%20b'],
  ['mailto:a@b.c', 'external-system mailto:a@b.c'],
  ['https://login.example.com/', 'external-system https://login.example.com/'],
  ['https://accounts.google.com./', 'external-system https://accounts.google.com./'],
  ['https://cdn.chatgpt.com/', 'external-system https://cdn.chatgpt.com/'],
  ['https://notchatgpt.com/?next=/login', 'in-app-tab https://notchatgpt.com/?next=/login'],
  ['https://github.com/settings', 'in-app-tab https://github.com/settings'],
  ['https://gist.github.com/oauthorize', 'external-system https://gist.github.com/oauthorize'],
  ['https://a.org/%4Cogin-tips', 'external-system https://a.org/%4Cogin-tips'],
  ['https://a.org/%zz/oauth2/x', 'external-system https://a.org/%zz/oauth2/x'],
])('%s', (url, outcome) => {
  const navigation = classifyUrlNavigation(url);
  expect(navigation.action === 'deny' ? navigation.reason : `${navigation.action} ${navigation.url}`).toBe(
    outcome,
  );
});

test.each([
  [' localhost:3000 ', 'http://localhost:3000'],
  ['10.0.0.1/a b', 'http://10.0.0.1/a b'],
  ['printer.local/jobs', 'http://printer.local/jobs'],
  ['Example.org', 'https://Example.org'],
  ['localhost.example.org?q', 'https://localhost.example.org?q'],
  ['two words', 'https://www.bing.com/search?q=two%20words'],
  ['-a.org', 'https://www.bing.com/search?q=-a.org'],
  ['FILE://x', 'FILE://x'],
  [' ', null],
])('typed: %s', (text, address) => {
  expect(resolveAddressBarInput(text)).toBe(address);
});
