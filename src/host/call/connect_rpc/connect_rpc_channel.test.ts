/*
 * Runs a `ConnectRpcChannel` against a real HTTP server on the loopback address. A test puts its
 * handler into `answer`, which the server calls once the whole request body is in, and then checks
 * what the channel reports to observers, callers or `onHubEvent`. Server and channel are made anew
 * for each test, but `answer` and `token` keep their last values.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { encodeEnvelope } from './connect_envelope';
import { ConnectRpcChannel } from './connect_rpc_channel';

type Answer = (response: ServerResponse, request: IncomingMessage, body: string) => void;

let server: Server;
let answer: Answer;
let channel: ConnectRpcChannel;
let token = 'fresh';
const onHubEvent = vi.fn();

beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  server = createServer((request, response) => {
    const chunks: Buffer[] = [];
    request.on('data', (chunk) => chunks.push(chunk));
    request.on('end', () => answer(response, request, Buffer.concat(chunks).toString('latin1')));
  });
  // Port 0 lets the system pick a free one, which can be read for the channel's address only once
  // the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  channel = new ConnectRpcChannel({
    endpoint: { daemonUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/`, token: 'first' },
    // A function, so that a test can change the token between two calls; the endpoint's own
    // differs, to show which of them was sent.
    accessToken: () => token,
    onHubEvent,
    onReconnecting: vi.fn(),
    onReconnected: vi.fn(),
    onClose: vi.fn(),
  });
});

afterEach(async () => {
  await channel.stop();
  // Ends the answers that tests leave open, which `close` alone would let run on.
  server.closeAllConnections();
  server.close();
  vi.restoreAllMocks();
  // This mock is created once for all tests, so its recorded calls have to be cleared between
  // them.
  onHubEvent.mockClear();
});

const endFrame = (value: unknown) => {
  const frame = encodeEnvelope(value);
  // Byte 0 holds the flags, and 2 is the bit for the end of the stream; `encodeEnvelope` leaves it
  // at 0.
  frame.writeUInt8(2, 0);
  return frame;
};

/** Everything that one server stream reports until it has ended. */
function readStream(): Promise<unknown[]> {
  return new Promise((resolve) => {
    const seen: unknown[] = [];
    const end = (last: unknown) => {
      seen.push(last);
      setTimeout(() => resolve(seen), 20); // A second end would still be seen.
    };
    channel.openStream('StreamChatAsync', { sessionId: 's' }).subscribe({
      next: (value) => seen.push(value),
      complete: () => end('complete'),
      error: (error) => end(error.message),
    });
  });
}

// Each row gives a name, the server's answer and all that `readStream` must collect. In the
// oversized frame the length bytes 4, 0, 0, 1 make 4 × 16,777,216 + 1 = 67,108,865, one above the
// limit, so the header alone fails the stream.
test.each<[string, Answer, unknown[]]>([
  [
    'a normal end',
    (response) => {
      response.write(Buffer.concat([encodeEnvelope({ n: 1 }), encodeEnvelope({ n: 2 })]));
      response.end(endFrame({}));
    },
    [{ n: 1 }, { n: 2 }, 'complete'],
  ],
  [
    'an end without a last frame',
    (response) => response.end(encodeEnvelope({ n: 1 })),
    [{ n: 1 }, 'complete'],
  ],
  [
    'a failure in the last frame',
    (response) => {
      response.write(encodeEnvelope({ n: 1 }));
      // The status 200 has already gone out with the first frame, so only the last frame can still
      // carry the failure.
      response.end(endFrame({ error: { code: 'internal', message: 'model gone' } }));
    },
    [{ n: 1 }, 'StreamChat stream failed: HTTP 200 [internal] model gone'],
  ],
  [
    'a refusal',
    (response) => response.writeHead(409).end('{"code":"aborted","message":"busy"}'),
    ['StreamChat stream failed: HTTP 409 [aborted] busy'],
  ],
  [
    'a broken connection',
    (response) => response.write(encodeEnvelope({ n: 1 }), () => response.destroy()),
    [{ n: 1 }, 'aborted'],
  ],
  [
    'an oversized frame',
    (response) => response.write(Buffer.from([0, 4, 0, 0, 1])),
    ['Connect frame of 67108865 bytes exceeds 67108864 byte limit.'],
  ],
])('a server stream reports %s once', async (_name, givenAnswer, expected) => {
  answer = givenAnswer;
  expect(await readStream()).toEqual(expected);
});

test('a stream waits for a reader that is far behind', async () => {
  // A frame takes 60,016 bytes, so 500 of them make about 30 MB, meant to be far more than the
  // buffers between server and client hold.
  const frame = encodeEnvelope({ text: 'x'.repeat(60_000) });
  let sent = 0;
  answer = (response) => {
    const write = () => {
      // Stops when Node's write buffer is full and goes on at `drain`, so `sent` grows only as
      // fast as the client takes the data.
      while (sent < 500 && !response.writableNeedDrain) {
        response.write(frame);
        sent += 1;
      }
      if (sent < 500) response.once('drain', write);
      else response.end(endFrame({}));
    };
    write();
  };
  let catchUp = () => {};
  let behind: Promise<void> | undefined = new Promise((resolve) => {
    catchUp = resolve;
  });
  const complete = vi.fn();
  channel.openStream('StreamChatAsync', { sessionId: 's' }).subscribe({
    next() {},
    complete,
    whenReady: () => behind,
  });
  await new Promise((resolve) => setTimeout(resolve, 300));
  // Had the client read on without waiting, all the frames could have been sent by now.
  expect(sent).toBeLessThan(500);
  // Pieces that arrive from here on find no promise to wait for; `catchUp` then releases the one
  // that is still pending.
  behind = undefined;
  catchUp();
  await vi.waitFor(() => expect(complete).toHaveBeenCalled(), 5000);
});

test('a disposed stream ends its request and reports nothing more', async () => {
  const next = vi.fn();
  const complete = vi.fn();
  // The promise's body runs at once, so `answer` is set before the stream opens. It resolves when
  // the server sees the connection close, which shows that disposing reaches the request.
  const closed = new Promise<void>((resolve) => {
    answer = (response) => {
      response.on('close', resolve);
      // Both frames go out in one write, so the second may already be in the client's hands when
      // the first one disposes the stream.
      response.write(Buffer.concat([encodeEnvelope({ n: 1 }), encodeEnvelope({ n: 2 })]));
    };
  });
  const subscription = channel.openStream('StreamChat', { sessionId: 's' }).subscribe({
    next: (value) => {
      next(value);
      subscription.dispose();
    },
    complete,
    error: complete,
  });
  await closed;
  expect(next.mock.calls).toEqual([[{ n: 1 }]]);
  expect(complete).not.toHaveBeenCalled();
});

test('a call sends its record with the token of the moment and fails with the daemon’s words', async () => {
  const requests: unknown[] = [];
  answer = (response, { method, url, headers }, body) => {
    requests.push([method, url, headers.authorization, headers['connect-protocol-version'], body]);
    if (url?.endsWith('GetProjects')) response.end('{"data":{"projects":[1]}}');
    else response.writeHead(400).end('{"code":"invalid_argument","message":"no path"}');
  };
  // The call goes out as `GetProjects`, and its result is the list inside `data.projects`, not the
  // whole answer.
  expect(await channel.invoke('ListProjectsAsync')).toEqual([1]);
  // With an empty token the channel falls back on the endpoint's `first`, as the second request
  // below shows.
  token = '';
  await expect(channel.invoke('RegisterProjectAsync', { rootPath: '/p', extra: 1 })).rejects.toMatchObject({
    name: 'ConnectRpcError',
    message: 'Connect RegisterProject failed: HTTP 400 [invalid_argument] no path',
    code: 'invalid_argument',
    status: 400,
  });
  const path = '/tessarin.v1.hostservice/';
  // Without arguments the body is an empty record. For the second call `rootPath` is sent as
  // `path`, the missing name as an empty text, and `extra` is left out.
  expect(requests).toEqual([
    ['POST', `${path}GetProjects`, 'Bearer fresh', '1', '{}'],
    ['POST', `${path}RegisterProject`, 'Bearer first', '1', '{"path":"/p","name":""}'],
  ]);
});

test('a call with a limit doesn’t wait for a daemon that hangs, before or in its answer', async () => {
  const call = () => channel.invoke('StopChatAsync', { sessionId: 's' }, 100);
  answer = () => {};
  await expect(call()).rejects.toMatchObject({ code: 'DAEMON_NOT_ANSWERING' });
  // The head and one byte arrive, then nothing, so the limit has to cover reading the body too.
  answer = (response) => response.writeHead(200).write('{');
  await expect(call()).rejects.toMatchObject({ code: 'DAEMON_NOT_ANSWERING' });
  answer = (response) => response.end('{"stopped":true}');
  expect(await call()).toMatchObject({ stopped: true });
});

test('a started channel hands on the daemon’s events under the host’s names', async () => {
  // Of these six only three are handed on: `connected`, the array and the record with an empty
  // `event` are dropped. A record without `data` is passed whole, while a `data` of null stays
  // null.
  const events = [
    { event: 'connected', data: {} },
    { event: 'queue_updated', data: { sessionId: 's' } },
    { type: 'task.updated', taskId: 't' },
    ['no', 'record'],
    { eventType: '', event: 'turn_started', data: null },
    { event: '', eventType: 'turn_started' },
  ];
  answer = (response, { url }) => {
    if (url?.endsWith('StreamEvents')) response.write(Buffer.concat(events.map(encodeEnvelope)));
    else response.end('{}');
  };
  // Fails on the first event only; the other two must still arrive, and the failure must be logged
  // once.
  onHubEvent.mockImplementationOnce(() => {
    throw new Error('a failing receiver');
  });
  const logError = vi.spyOn(console, 'error').mockImplementation(() => {});
  await channel.start();
  await vi.waitFor(() => expect(onHubEvent).toHaveBeenCalledTimes(3));
  expect(onHubEvent.mock.calls).toEqual([
    ['QueueUpdated', { sessionId: 's' }],
    ['task.updated', { type: 'task.updated', taskId: 't' }],
    ['ProjectEventChanged', null],
  ]);
  expect(logError).toHaveBeenCalledOnce();
});
