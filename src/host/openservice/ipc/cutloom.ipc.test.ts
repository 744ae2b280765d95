/*
 * Runs the cutloom and task handlers against a recording HTTP daemon and checks both ends of each
 * call. The tables take a bridge member and an input, and compare either the request line that
 * reached the daemon or the refusal that came back before a request was sent. A further table
 * fixes the daemon's answer instead and checks what the caller receives from it. All cases share
 * one daemon, whose record and answer are reset before each of them.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { cutloomBridge } from '../../../shared/api/bridge/cutloom.bridge';
import { taskBridge } from '../../../shared/api/bridge/task.bridge';
import { CUTLOOM_MEDIA_MAX_BYTES } from '../../../shared/api/cutloom_records';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerCutloomIpc } from './cutloom.ipc';
import { registerTaskIpc } from './task.ipc';

/**
 * One lookup for both bridges, so that a row can name a member of either and the type of the
 * member column follows from it.
 */
const bridge = { ...cutloomBridge, ...taskBridge };
const daemon = new RecordedDaemon();
beforeAll(async () => {
  registerCutloomIpc(daemon);
  registerTaskIpc(daemon);
  await daemon.start();
});
afterAll(() => daemon.stop());
// The daemon is started once and outlives each case. Without this reset, the exact comparisons of
// the request list would also see the requests of earlier cases.
beforeEach(() => {
  daemon.requests.length = 0;
  daemon.answer = {};
});

type Member = keyof typeof bridge;
const route = '/api/v1/cutloom';
const tasks = '/api/v1/tasks';

// The rows pin the normalising as well as the route: ' t ' is trimmed, a missing path becomes the
// default file name, and '.\clips//a b' turns into clips/a b before it is encoded as
// clips%2Fa%20b. An empty status or a null limit leaves the query out, and an empty execId gives
// way to taskId.
it.each<[member: Member, input: unknown, line: string]>([
  ['getCutloomProject', { teamId: ' t ' }, `${route}/project?teamId=t&path=cutloom.project.json`],
  ['getCutloomStatus', { teamId: 't' }, `${route}/status?teamId=t&path=cutloom.status.json`],
  ['getCutloomManifest', { teamId: 't' }, `${route}/manifest?teamId=t`],
  ['getCutloomMedia', { teamId: 't', path: '.\\clips//a b' }, `${route}/media?teamId=t&path=clips%2Fa%20b`],
  ['listTasks', {}, tasks],
  [
    'listTasks',
    { status: 'completed', limit: 200, spaceId: ' s ' },
    `${tasks}?spaceId=s&limit=200&status=completed`,
  ],
  ['listTasks', { status: '', limit: null }, tasks],
  ['getTask', { execId: '', taskId: ' t ' }, `${tasks}/get?execId=t`],
])('%s of %j asks the daemon', async (member, input, line) => {
  await daemon.call(bridge[member], input);
  // Comparing the whole list also proves that there was exactly one request.
  expect(daemon.requests).toEqual([[`GET ${line}`]]);
});

// The paths cover a climb out of the directory, a drive letter, a path with nothing left after
// './' and a NUL byte. The task rows carry their HTTP 400 wording although no request is made.
it.each<[member: Member, input: unknown, refusal: string]>([
  ['getCutloomProject', { path: '..' }, 'teamId is required'],
  ['getCutloomProject', { teamId: 't', path: 'a/../b' }, 'path must not escape the team directory'],
  ['getCutloomProject', { teamId: 't', path: 'c:\\a' }, 'path must be relative to the team directory'],
  ['getCutloomProject', { teamId: 't', path: './' }, 'path must not be empty'],
  ['getCutloomProject', { teamId: 't', path: 'a\0' }, 'path must not contain NUL bytes'],
  ['listTasks', { limit: '10' }, 'HTTP 400 invalid_argument limit must be an integer from 1 to 200'],
  ['listTasks', { status: 'done' }, 'HTTP 400 invalid_argument status done is not a task status'],
  ['listTasks', { spaceId: ' ' }, 'HTTP 400 invalid_argument spaceId must be a non-empty string'],
  ['getTask', {}, 'HTTP 400 invalid_argument execId is required'],
])('%s refuses %j', async (member, input, refusal) => {
  // The async wrapper turns a synchronous throw into a rejection, so a handler may refuse in
  // either way.
  await expect(async () => daemon.call(bridge[member], input)).rejects.toMatchObject({ message: refusal });
  expect(daemon.requests).toEqual([]);
});

// An Error in the last column stands for a rejection with that message; anything else is the value
// that the call resolves to. Media refusals are therefore plain values, while a failed status read
// rejects.
it.each<[member: Member, answer: object, outcome: unknown]>([
  ['getCutloomProject', { status: 404 }, null],
  ['getCutloomProject', { body: ' ' }, null],
  ['getCutloomProject', { body: '[]' }, new Error('Daemon returned a non-object cutloom project.')],
  ['getCutloomStatus', { body: '<' }, new Error('Daemon returned invalid JSON for cutloom resource.')],
  ['getCutloomStatus', { status: 500, body: { error: 'a', message: 'b' } }, new Error('a')],
  ['getCutloomStatus', { status: 500, body: '' }, new Error('Internal Server Error')],
  ['getCutloomManifest', { status: 404 }, { project: null, status: null }],
  ['getCutloomManifest', { body: { project: {}, status: 'x' } }, { project: {}, status: null }],
  [
    'getCutloomMedia',
    { body: 'clip', headers: { 'content-type': 'video/mp4' } },
    { ok: true, mime: 'video/mp4', byteLength: 4, dataBase64: 'Y2xpcA==' },
  ],
  [
    'getCutloomMedia',
    { status: 404 },
    { ok: false, errorCode: 'NOT_FOUND', message: 'Cutloom media not found: a' },
  ],
  [
    'getCutloomMedia',
    { status: 413, body: 'too much' },
    { ok: false, errorCode: 'PAYLOAD_TOO_LARGE', message: 'too much' },
  ],
  ['getCutloomMedia', { status: 500, body: '' }, expect.objectContaining({ errorCode: 'DAEMON_ERROR' })],
])('%s makes of %j what the page needs', async (member, answer, outcome) => {
  daemon.answer = answer;
  // One input serves all rows. Its path 'a' is the one that the media row for 404 expects in its
  // message.
  const asked = daemon.call(bridge[member], { teamId: 't', path: 'a' });
  if (outcome instanceof Error) await expect(asked).rejects.toMatchObject({ message: outcome.message });
  else expect(await asked).toEqual(outcome);
});

it('hands on no more of a clip than the page may hold', async () => {
  const load = (path?: string) => daemon.call(cutloomBridge.getCutloomMedia, { teamId: 't', path });
  const refused = (errorCode: string, message: string) => ({ ok: false, errorCode, message });
  expect(await load()).toEqual(refused('INVALID_ARGUMENT', 'path is required'));
  // Declares one byte more than the limit but writes a single byte, so the refusal has to come
  // from the declared length and not from counting the body.
  daemon.answer = (_line, response) => {
    response.writeHead(200, { 'content-length': CUTLOOM_MEDIA_MAX_BYTES + 1 });
    response.write('x');
    return undefined;
  };
  // The limit is spelled out as 67108864, which is 64 * 1024 * 1024, so a change of the constant
  // shows up here.
  const message = 'Cutloom media exceeds 67108864 byte limit (declared: 67108865).';
  expect(await load('a')).toEqual(refused('PAYLOAD_TOO_LARGE', message));
});
