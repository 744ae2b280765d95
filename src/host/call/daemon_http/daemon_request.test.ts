/*
 * Runs the daemon's HTTP helpers against real local servers. The shared one answers in two parts
 * and serves the tests of the size limit and of the connections used; the last test starts its
 * own, which drops the connection after doing the work.
 */
import { createServer, globalAgent, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { json } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { recordOf, textOf } from '../../../shared/api/json_record';
import { askDaemon, readBoundedBody, sendDaemonRequest } from './daemon_request';

let server: Server;
beforeAll(async () => {
  server = createServer((request, response) => {
    // '/ab/cd' sends 'ab' at once and 'cd' 10 ms later, so the body's length is known only at its
    // end.
    const [, first = '', second = ''] = (request.url ?? '').split('/');
    response.write(first);
    setTimeout(() => response.end(second), 10);
  });
  // Port 0 lets the system choose a free one, which the tests read from `address()`.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
});
afterAll(() => {
  // `close` alone would wait for connections that are still in use.
  server.closeAllConnections();
  server.close();
});

// Four bytes just fit. Five are refused both when the second part goes over the limit and when the
// first does so by itself.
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

it("goes past Node's own connections, which may lead through a proxy", async () => {
  const { port } = server.address() as AddressInfo;
  const answer = await sendDaemonRequest(
    { daemonUrl: `http://127.0.0.1:${port}/`, token: '' },
    { path: '/ab/cd' },
  );
  // Sockets of Node's global agent would be listed here by host, so no keys means that the request
  // went another way.
  expect(Object.keys({ ...globalAgent.sockets, ...globalAgent.freeSockets })).toEqual([]);
  // Drains the body that nobody reads, so that the connection can finish.
  answer.resume();
});

it.each([
  ['finds the answer that got lost', [], '{"made":1}'],
  ['tells that it got lost, where the daemon knows of none', ['/api/v1/answers'], 'socket hang up'],
])('%s', async (_case, unknownPaths, expected) => {
  const answers = new Map<string, string>();
  const daemon = createServer(async (request, response) => {
    const body = await json(request);
    // A question after a lost answer names the key in its body, the original request in its
    // header.
    const key = textOf(recordOf(body), 'key') || String(request.headers['idempotency-key']);
    if (request.url === '/api/v1/answers') {
      const answer = unknownPaths.length === 0 ? answers.get(key) : undefined;
      response.writeHead(answer ? 200 : 404).end(answer);
      return;
    }
    // Stores the answer before the connection is cut: the work is done, but the sender can't know
    // it. A second run would add another entry under a new key.
    answers.set(key, `{"made":${answers.size + 1}}`);
    response.destroy();
  });
  await new Promise<void>((resolve) => daemon.listen(0, '127.0.0.1', resolve));
  const { port } = daemon.address() as AddressInfo;
  const request = { method: 'POST', path: '/make?once', body: { title: 'Press' } } as const;
  const answer = await askDaemon({ daemonUrl: `http://127.0.0.1:${port}/`, token: '' }, request).then(
    ({ text: said }) => said,
    ({ message }: Error) => message,
  );
  daemon.close();
  // One stored answer in both cases shows that the change wasn't made twice, whether or not its
  // answer could be fetched.
  expect([answer, answers.size]).toEqual([expected, 1]);
});
