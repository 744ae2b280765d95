/*
 * Drives the team handlers through a recording daemon and checks both sides of them. Tables of
 * cases state which request an input leads to, which inputs are refused before anything is sent,
 * and which part of an answer is handed back. Separate tests cover the upload form, connector
 * addresses and the text of a failed request. All cases share one daemon, whose recorded requests
 * and prepared answer are reset before each test.
 */
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { teamBridge } from '../../../shared/api/bridge/team.bridge';
import { RecordedDaemon } from '../testing/recorded_daemon';
import { registerTeamIpc } from './team.ipc';

const daemon = new RecordedDaemon();
beforeAll(async () => {
  // The daemon itself is passed as the source of `gate` and `rpc`, so the handlers under test
  // register on the object that later calls them.
  registerTeamIpc(daemon);
  await daemon.start();
});
afterAll(() => daemon.stop());
beforeEach(() => {
  // Setting the length empties the existing array, so whoever else holds it sees it emptied too.
  daemon.requests.length = 0;
  // With no prepared body or status, tests that look only at the request need not set an answer.
  daemon.answer = {};
});

/**
 * Taking the names from the bridge makes a misspelled or removed channel in the tables a type
 * error.
 */
type Member = keyof typeof teamBridge;
/**
 * An arbitrary field shows that a relayed body arrives unchanged and that no field list filters
 * it.
 */
const record = { anything: 1 };
const teams = '/api/v1/teams';

// Each row gives a channel, its input, the expected request line and, for a POST, the body. The
// rows fix small differences between handlers: `listTeams` sends its id with the blanks encoded,
// `deleteTeam` trims its id and drops a blank space, and a limit of 0 is sent while null is left
// out. The block at the end covers channels that post their input as it came, so the same record
// serves as input and expected body.
it.each<[member: Member, input: unknown, line: string, body?: unknown]>([
  ['listSpaces', undefined, 'GET /api/v1/space/list'],
  ['listTeams', ' a&b ', `GET ${teams}?spaceId=%20a%26b%20`],
  ['getTeam', { spaceId: 's', teamId: 't' }, `GET ${teams}/get?spaceId=s&teamId=t`],
  ['deleteTeam', { spaceId: ' ', teamId: ' t ' }, `POST ${teams}/delete`, { teamId: 't' }],
  [
    'setTeamLead',
    { spaceId: '', teamId: 't', memberId: 'm', more: 1 },
    `POST ${teams}/member/lead`,
    { teamId: 't', memberId: 'm' },
  ],
  ['listTeamSchedules', 't', `GET ${teams}/schedules?teamId=t`],
  [
    'listScheduleRuns',
    { teamId: 't', scheduleId: 's', limit: 0 },
    `GET ${teams}/schedules/runs?teamId=t&scheduleId=s&limit=0`,
  ],
  [
    'listConnectorEvents',
    { teamId: 't', connectorId: 'c', limit: null },
    `GET ${teams}/connectors/events?teamId=t&connectorId=c`,
  ],
  ['listTeamAgentSessions', { teamId: 't', agentId: 'a' }, `GET ${teams}/agent_sessions?teamId=t&agentId=a`],
  ['listAgents', {}, 'GET /api/agents/list'],
  ['getAgent', { agentId: 'a', spaceId: 's' }, 'GET /api/agents/get?agentId=a&spaceId=s'],
  ['listAgentMemories', { agentId: 'a' }, 'GET /api/agents/memory?agentId=a'],
  ['runTool', { tool: 'x' }, 'POST /api/rpc/tool/execution/run', { tool: 'x', arguments: {} }],
  ['listTeamKnowledge', { teamId: ' t ', kind: ' ', q: ' a b ' }, `GET ${teams}/knowledge?teamId=t&q=a%20b`],
  ['getTeamKnowledgeDoc', { teamId: 't', docId: 'd' }, `GET ${teams}/knowledge/get?teamId=t&docId=d`],
  [
    'updateTeamKnowledgeDoc',
    { teamId: ' t ', docId: ' d ', ...record },
    `POST ${teams}/knowledge/update`,
    { teamId: 't', docId: 'd', ...record },
  ],
  [
    'rollbackTeamKnowledgeDoc',
    { teamId: 't', docId: 'd', targetVersion: 3, reason: null, more: 1 },
    `POST ${teams}/knowledge/rollback`,
    { teamId: 't', docId: 'd', targetVersion: 3, reason: null },
  ],
  [
    'distillTeamKnowledge',
    { teamId: 't', goalId: ' g ' },
    `POST ${teams}/knowledge/distill`,
    { teamId: 't', goalId: 'g' },
  ],
  [
    'listTeamWorkspaceFiles',
    { teamId: 't', subpath: ' \\a\\b\\ ' },
    `GET ${teams}/files?teamId=t&subpath=a%2Fb`,
  ],
  ['listTeamWorkspaceFiles', { teamId: 't', subpath: ' ' }, `GET ${teams}/files?teamId=t`],
  [
    'renameTeamWorkspaceEntry',
    { teamId: 't', fromPath: '/a/b', newName: ' c ' },
    `POST ${teams}/files/rename`,
    { teamId: 't', fromPath: 'a/b', newName: 'c' },
  ],
  ...(
    [
      ['ensureSpace', '/api/v1/space/ensure'],
      ['createTeam', `${teams}/create`],
      ['updateTeam', `${teams}/update`],
      ['copyTeam', `${teams}/copy`],
      ['addTeamMember', `${teams}/member/add`],
      ['removeTeamMember', `${teams}/member/remove`],
      ['createTeamConversation', `${teams}/conversation`],
      ['sendTeamMessage', `${teams}/message`],
      ['triggerTeamReflection', `${teams}/reflect`],
      ['upsertTeamSchedule', `${teams}/schedules/upsert`],
      ['removeTeamSchedule', `${teams}/schedules/remove`],
      ['triggerTeamSchedule', `${teams}/schedules/trigger`],
      ['removeTeamConnector', `${teams}/connectors/remove`],
      ['ensureTeamConnectorSession', `${teams}/connectors/session`],
      ['saveAgent', '/api/agents/save'],
      ['createAgentSession', '/api/agents/session'],
      ['saveAgentMemory', '/api/agents/memory/save'],
    ] as const
  ).map(([member, path]): [Member, unknown, string, unknown] => [member, record, `POST ${path}`, record]),
])('%s of %j asks the daemon', async (member, input, line, body) => {
  await daemon.call(teamBridge[member], input);
  // The whole list is compared, so a second request would fail the case. A row without a body
  // expects an entry holding the line alone.
  expect(daemon.requests).toEqual([body === undefined ? [line] : [line, body]]);
});

/**
 * The blanks around the name let the size refusal show that the name is trimmed before it is
 * reported.
 */
const file = (size: number) => ({ name: ' f ', bytes: new Uint8Array(size) });
const MIB = 1024 * 1024;

// The size rows isolate one limit each. A file of 50 MiB plus one byte breaks the limit for a
// single file, while five of 45 MiB each stay under it and together reach 225 MiB, above the total
// of 200. `fill` repeats one file object, so only 45 MiB is allocated for that row.
it.each<[member: Member, input: unknown, refusal: string]>([
  ['listTeams', ' ', 'desktop:team-list: spaceId must be a non-empty string'],
  ['deleteTeam', {}, 'teamId is required'],
  ['getTeamKnowledgeDoc', { teamId: 't', docId: ' ' }, 'docId is required'],
  [
    'rollbackTeamKnowledgeDoc',
    { teamId: 't', docId: 'd', targetVersion: 1.5 },
    'targetVersion must be a positive integer',
  ],
  ['setTeamKnowledgeDocStatus', { teamId: 't', docId: 'd', status: 'x' }, 'Invalid knowledge doc status'],
  ['distillTeamKnowledge', { teamId: 't' }, 'goalId is required'],
  ['createTeamWorkspaceFolder', { teamId: 't', path: ' // ' }, 'path is required'],
  ['deleteTeamWorkspaceEntry', { teamId: 't', path: ' a/../b ' }, 'Invalid path:  a/../b '],
  ['renameTeamWorkspaceEntry', { teamId: 't', fromPath: 'a', newName: 'b\\c' }, 'Invalid file name: b\\c'],
  ['uploadTeamWorkspaceFiles', { teamId: 't', files: [] }, '至少选择一个文件。'],
  ['uploadTeamWorkspaceFiles', { teamId: 't', dirPath: '/a//b', files: [file(1)] }, 'Invalid dirPath: a//b'],
  ['uploadTeamWorkspaceFiles', { teamId: 't', files: [{ name: 'f' }] }, 'Invalid upload payload.'],
  ['uploadTeamWorkspaceFiles', { teamId: 't', files: [file(50 * MIB + 1)] }, 'f 超过 50 MiB 上限。'],
  [
    'uploadTeamWorkspaceFiles',
    { teamId: 't', files: Array(5).fill(file(45 * MIB)) },
    '单次上传总大小超过 200 MiB 上限。',
  ],
])('%s refuses its input (%#)', async (member, input, refusal) => {
  // Passing an Error compares the complete message, whereas a plain string would also accept a
  // longer message that contains it.
  await expect(daemon.call(teamBridge[member], input)).rejects.toThrow(new Error(refusal));
  // A refusal must come before anything is sent.
  expect(daemon.requests).toEqual([]);
});

it('uploads files as one form', async () => {
  // The input is untidy on purpose: backslashes around the folder, a blank type, bytes as a bare
  // ArrayBuffer, and the text 'true' where only a boolean should switch overwriting on.
  const answer = await daemon.call(teamBridge.uploadTeamWorkspaceFiles, {
    teamId: 't',
    dirPath: '\\a\\',
    overwrite: 'true',
    files: [{ name: 'b.txt', mimeType: ' ', bytes: new TextEncoder().encode('text').buffer }],
  });
  // The daemon answered an empty object here, so a missing `ok` counts as success and missing
  // entries become an empty list.
  expect(answer).toEqual({ ok: true, entries: [] });
  // The parts are compared as a list, so their order counts as well as their values.
  const form = [
    ['teamId', 't'],
    ['dirPath', 'a'],
    ['overwrite', 'false'],
    ['file', 'b.txt', 'application/octet-stream', 'text'],
  ];
  expect(daemon.requests).toEqual([[`POST ${teams}/files/upload`, form]]);
});

// Each row pairs what the daemon sends with what the caller gets. `listTeams` unwraps one field
// and loses the rest, `getTeam` returns everything, and the last two rows show missing fields
// being filled in, with the team id taken from the request.
it.each<[member: Member, sent: unknown, answer: unknown]>([
  ['listTeams', { teams: [record], more: 1 }, [record]],
  ['getTeam', record, record],
  ['removeTeamSchedule', { ok: true }, true],
  ['listTeamWorkspaceFiles', {}, { teamId: 't', rootPath: '', truncated: false, entries: [] }],
  ['listTeamKnowledge', { docs: [record] }, { docs: [record], distillRuns: [] }],
])('%s hands on its part of the answer', async (member, sent, answer) => {
  daemon.answer = { body: sent };
  // `listTeams` takes a bare space id, while the other channels in the table read a record.
  expect(await daemon.call(teamBridge[member], member === 'listTeams' ? 's' : { teamId: 't' })).toEqual(
    answer,
  );
});

it('gives the address of a connector in full', async () => {
  const { daemonUrl } = daemon.binding.connection;
  // One address of each kind: relative, already absolute with its scheme in capitals, and empty.
  // Only the first may change.
  const addresses = ['/hook?a=1', 'HTTPS://elsewhere/x', ''];
  daemon.answer = { body: { connectors: addresses.map((webhookUrl) => ({ webhookUrl })) } };
  expect(await daemon.call(teamBridge.listTeamConnectors, 't')).toEqual([
    { webhookUrl: `${daemonUrl}/hook?a=1` },
    { webhookUrl: 'HTTPS://elsewhere/x' },
    { webhookUrl: '' },
  ]);
});

// The expected text is the status, the code if the body has one, the request id and a message. A
// plain text body gives no code and a general message, and a body with only a code uses that code
// as the message too.
it.each([
  [404, { error: 'not_found', message: ' team missing ' }, 'HTTP 404 not_found [id] team missing'],
  [502, 'bad gateway', 'HTTP 502 [id] Daemon request failed (502).'],
  [409, { code: 'CONFLICT' }, 'HTTP 409 CONFLICT [id] CONFLICT'],
])('tells a refusal with status %i by the id of its request', async (status, body, text) => {
  daemon.answer = { status, body };
  // An empty input reaches the daemon because `getTeam` does not require its ids. If the call
  // succeeded, its answer would be compared as text below and fail the case.
  const failure = await daemon.call(teamBridge.getTeam, {}).catch((error: Error) => error.message);
  // The id differs from request to request, so it is replaced by a fixed word before comparing.
  expect(String(failure).replace(/team-[0-9a-z]+-[0-9a-z]{6}/, 'id')).toBe(text);
});
