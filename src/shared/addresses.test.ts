/*
 * Checks which scheme a bare address receives, for near and far hosts in turn, and that blank or
 * already complete input gets none.
 */
import { expect, it } from 'vitest';
import { completeAddress, completeProxyAddress } from './addresses';

// The far list holds near misses: `172.32` lies just past the 16 to 31 range, `10.example.com` has
// no digits after its first dot, and `localhost.example.com` goes on after a name that counts only
// when it stands alone.
it.each([
  [
    'http',
    [
      'localhost:11434/v1',
      '127.0.0.1:8080',
      '192.168.1.20',
      '172.31.0.2/v1',
      '[::1]:80',
      'nas:5000',
      'Nas.local',
    ],
  ],
  ['https', ['api.example.com/v1', '8.8.8.8', '172.32.0.2', '10.example.com', 'localhost.example.com']],
])('an address without a scheme gets %s', (scheme, typed) => {
  expect(typed.map((text) => completeAddress(` ${text} `))).toEqual(
    typed.map((text) => `${scheme}://${text}`),
  );
  expect(['', ' ', 'ftp://a'].map((text) => completeAddress(text))).toEqual(['', '', 'ftp://a']);
  // `map` also passes an index, which `completeAddress` would take for its pair of schemes; hence
  // the arrow functions above. The proxy function has a single parameter and can be passed as it
  // is.
  expect(['proxy.example.com:3128', 'socks5://a:1'].map(completeProxyAddress)).toEqual([
    'http://proxy.example.com:3128',
    'socks5://a:1',
  ]);
});
