/*
 * Runs httpGetText against a FileServer started once for these tests, with routes that reach its
 * limits. Success and failure are folded into one value, so that a single table can hold both.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { FileServer } from '../../openservice/testing/file_server';
import { httpGetText } from './http_get';

const server = new FileServer();
let baseUrl: string;
beforeAll(async () => {
  baseUrl = await server.start();
  // Each number redirects to the one below it, and 1 to the end: /5 needs five redirects and
  // arrives, /6 needs six and fails.
  for (let left = 1; left <= 6; left += 1) {
    server.files.set(`/${left}`, (response) => {
      response.writeHead(302, { location: left === 1 ? 'end' : String(left - 1) }).end('elsewhere');
    });
  }
  server.files.set('/end', 'ä');
  server.files.set('/elsewhere', (response) => response.writeHead(302, { location: 'file:///etc' }).end());
  // Sends one byte and never ends, so the idle limit has to stop it.
  server.files.set('/silent', (response) => void response.write('a'));
  server.files.set('/longest', Buffer.alloc(1_048_576, 'a'));
  server.files.set('/too-long', Buffer.alloc(1_048_577, 'a'));
});
afterAll(() => server.stop());

test.each([
  ['/5', 'ä'],
  ['/6', 'Too many redirects.'],
  ['/elsewhere', 'Protocol not allowed: file:'],
  ['/silent', 'No data for 1000 ms.'],
  ['/longest', 1_048_576],
  ['/too-long', 'The answer is longer than 1048576 bytes.'],
])('%s ends with %s', async (path, expected) => {
  const outcome = await httpGetText(baseUrl + path, { idleLimitMs: 1000 }).then(
    ({ text }) => text,
    (error: Error) => error.message,
  );
  expect(typeof expected === 'number' ? outcome.length : outcome).toBe(expected);
});
