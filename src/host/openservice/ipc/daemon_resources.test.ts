/*
 * Checks reads and inspections of project resources against a recording HTTP daemon, from the
 * request sent to the result handed back. The read table varies the daemon's answer and expects a
 * value in each case, refusals included. The inspection test covers the filtering of neighbours
 * and the null result.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { DaemonResources } from './daemon_resources';

const daemon = new RecordedDaemon();
const resources = new DaemonResources(daemon.rpc);
const scope = { projectId: 'team_1', path: 'a.png', turnId: 't' };
const ROUTE = 'POST /api/v1/projects/resources';

beforeAll(() => daemon.start());
afterAll(() => daemon.stop());
beforeEach(() => {
  daemon.requests.length = 0;
  // Silences console.log for the time of a case; afterEach puts it back.
  vi.spyOn(console, 'log').mockImplementation(() => {});
});
afterEach(() => void vi.restoreAllMocks());

const refusal = (errorCode: string, message: string) => ({ ok: false, errorCode, message });
const MEBIBYTE = 1024 * 1024;
/**
 * Gives the row the raw response to write itself and returns no answer object. That is how a row
 * can announce a size that it never sends.
 */
const answerItself =
  (write: (response: ServerResponse) => void) => (_line: string, response: ServerResponse) => {
    write(response);
    return undefined;
  };

// Plain text is cut to 200 characters, and an empty body falls back on the status line. Of the two
// oversized rows, the first announces 60 MiB and has that size in its message. The second exceeds
// 50 MiB by one byte without announcing it, so its message has no size.
it.each<[name: string, answer: RecordedDaemon['answer'], result: object]>([
  [
    'the bytes as they are',
    { headers: { 'content-type': 'image/png; x=1', etag: 'e' }, body: 'png' },
    { ok: true, mime: 'image/png; x=1', etag: 'e', bytes: new Uint8Array(Buffer.from('png')) },
  ],
  [
    'a refusal in the daemon’s words',
    { status: 404, body: { errorCode: 'NOT_FOUND', message: 'no such file' } },
    refusal('NOT_FOUND', 'no such file'),
  ],
  ['a refusal as plain text', { status: 500, body: 'x'.repeat(300) }, refusal('HTTP_500', 'x'.repeat(200))],
  ['a refusal without a word', { status: 404, body: '' }, refusal('HTTP_404', 'Not Found')],
  [
    'a resource that announces its size, unread',
    answerItself((response) => response.writeHead(200, { 'content-length': 60 * MEBIBYTE }).write('a')),
    refusal('PAYLOAD_TOO_LARGE', `Resource exceeds 52428800 byte limit (size: ${60 * MEBIBYTE})`),
  ],
  [
    'a resource that only turns out too large',
    answerItself((response) => response.write(Buffer.alloc(50 * MEBIBYTE + 1))),
    refusal('PAYLOAD_TOO_LARGE', 'Resource exceeds 52428800 byte limit'),
  ],
])('a read answers %s', async (_name, answer, result) => {
  daemon.answer = answer;
  expect(await resources.read(daemon.binding, scope)).toEqual(result);
  expect(daemon.requests).toEqual([[`${ROUTE}/read`, scope]]);
});

it('an inspection keeps the usable neighbours, and is nothing when the daemon refuses', async () => {
  // Only the first entry survives: the others have a leading dot, a blank path or are no record.
  // Its size of 2.5 is cut to 2.
  const siblings = [
    { name: 'a.png', path: '@hub/a.png', size_bytes: 2.5 },
    { name: '.b.png', path: 'b' },
    { name: 'c.png', path: ' ' },
    'd.png',
  ];
  daemon.answer = { body: { resolved_path: ' /p/a.png ', siblings } };
  expect(await resources.inspect(daemon.binding, scope)).toEqual({
    resolvedPath: '/p/a.png',
    siblings: [{ name: 'a.png', path: '@hub/a.png', sizeBytes: 2 }],
  });
  daemon.answer = { status: 403 };
  expect(await resources.inspect(daemon.binding, scope)).toBeNull();
});
