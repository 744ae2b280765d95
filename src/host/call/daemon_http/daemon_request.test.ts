import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { readBoundedBody, sendDaemonRequest } from './daemon_request';

let server: Server;
beforeAll(async () => {
  server = createServer((request, response) => {
    const [, first = '', second = ''] = (request.url ?? '').split('/');
    response.write(first);
    setTimeout(() => response.end(second), 10);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterAll(() => {
  server.closeAllConnections();
  server.close();
});

it.each([
  ['/ab/cd', 'abcd'],
  ['/ab/cde', undefined],
  ['/abcde', undefined],
])('reads of %s no more than four bytes', async (path, text) => {
  const { port } = server.address() as AddressInfo;
  const endpoint = { daemonUrl: `http://127.0.0.1:${port}/`, token: '' };
  const body = await readBoundedBody(await sendDaemonRequest(endpoint, { path }), 4);
  expect(body?.toString()).toBe(text);
});
