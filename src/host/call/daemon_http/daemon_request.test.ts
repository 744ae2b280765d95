import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { askDaemon, readBoundedBody, sendDaemonRequest } from './daemon_request';

let server: Server;
beforeAll(async () => {
  server = createServer(async (request, response) => {
    if (request.method === 'POST') {
      response.end(`${request.headers['idempotency-key']} ${await text(request)}`);
      return;
    }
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
])('reads of %s no more than four bytes', async (path, expected) => {
  const { port } = server.address() as AddressInfo;
  const endpoint = { daemonUrl: `http://127.0.0.1:${port}/`, token: '' };
  const body = await readBoundedBody(await sendDaemonRequest(endpoint, { path }), 4);
  expect(body?.toString()).toBe(expected);
});

it('tells the key under which a record is made in a header, and leaves it out of the record', async () => {
  const { port } = server.address() as AddressInfo;
  const endpoint = { daemonUrl: `http://127.0.0.1:${port}/`, token: '' };
  const body = { title: 'Press', idempotencyKey: 'k1' };
  const answer = await askDaemon(endpoint, { method: 'POST', path: '/', body });
  expect(answer.text).toBe('k1 {"title":"Press"}');
});
