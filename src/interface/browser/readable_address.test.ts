import { expect, it } from 'vitest';
import { readableAddress } from './readable_address';

it.each([
  ['https://a.org/%E8%9C%82%E8%9C%9C/%c3%a9?q=%E5%80%BC#%E9%A1%B5', 'https://a.org/蜂蜜/é?q=值#页'],
  // Blanks, signs that turn the writing round, and what is no text stay in code.
  [
    'https://a.org/%20%2F%41/%E2%80%AEfdp/%E3%80%80%E8%9C/%FF',
    'https://a.org/%20%2F%41/%E2%80%AEfdp/%E3%80%80%E8%9C/%FF',
  ],
])('shows %s as %s', (url, shown) => {
  expect(readableAddress(url)).toBe(shown);
  expect(new URL(shown).href.toLowerCase()).toBe(new URL(url).href.toLowerCase());
});
