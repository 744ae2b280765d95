/*
 * Compares the reading of a given address with that of a typed one.
 */
import { expect, it } from 'vitest';
import { readPageAddress, readTypedPageAddress } from './page_address';

// The third text is given just where typing makes a difference: `shop.test/a` may name a file, but
// typed it means a domain. `docs.old/a.html` ends like a page, so it stays a file.
it.each([
  ['localhost:3000/a.html', 'http://localhost:3000/a.html'],
  ['127.0.0.1/a.html', 'http://127.0.0.1/a.html'],
  ['[::1]:8080', 'http://[::1]:8080'],
  ['shop.test:8443/a', 'https://shop.test:8443/a'],
  ['shop.test/a', 'shop.test/a', 'https://shop.test/a'],
  ['https://shop.test/a.html', 'https://shop.test/a.html'],
  ['docs.old/a.html', 'docs.old/a.html'],
  ['a.html#top', 'a.html#top'],
  ['C:\\site\\a.htm', 'C:\\site\\a.htm'],
  ['C:/site/a.htm', 'C:/site/a.htm'],
])('takes %s for %s', (text, address, typedAddress = address) => {
  expect([readPageAddress(` ${text} `), readTypedPageAddress(` ${text} `)]).toEqual([address, typedAddress]);
});
