import { existsSync, mkdirSync, readFileSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { startDaemon, type TestDaemon } from '../../../daemon/testing/start_daemon';
import { teamBridge } from '../../../shared/api/bridge/team.bridge';
import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { createTestBinding, createTestGate, createTestRpc } from '../testing/test_binding';
import { registerTeamIpc } from './team.ipc';

const gate = createTestGate();
let daemon: TestDaemon;

beforeAll(async () => {
  registerTeamIpc({ gate, rpc: createTestRpc({}) });
  daemon = await startDaemon();
});
afterAll(() => daemon.kill());
beforeEach(() => {
  for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

/** Calls a member of the bridge against the running daemon. */
const ask = (member: keyof typeof teamBridge, input?: unknown): Promise<unknown> =>
  gate.request(createTestBinding({ connection: daemon.endpoint }), teamBridge[member].channel, input);

const ids = (list: unknown): unknown[] => (Array.isArray(list) ? list.map(({ id }) => id) : []);

async function createGroup(name: string): Promise<JsonRecord & { teamId: string; folder: string }> {
  const folder = join(daemon.dataDir, 'projects', name);
  mkdirSync(folder);
  const team = recordOf(
    await ask('createTeam', { spaceId: 'space_default', title: name, description: '', assetFolder: folder }),
  );
  return { ...team, teamId: String(team.id), folder };
}

test('a project group gets its members and its lead, who answers', async () => {
  const group = await createGroup('crew');
  const { teamId } = group;
  const [first, second] = ids(await ask('listAgents', {}));
  await ask('addTeamMember', { teamId, agentId: first, title: 'Editor' });
  const full = recordOf(await ask('addTeamMember', { teamId, agentId: second, title: 'Engineer' }));
  await expect(ask('addTeamMember', { teamId, agentId: first })).rejects.toThrow(
    /^HTTP 409 already_exists \[team-.*\] agent already serves in a project group in this space$/,
  );

  const [, memberId] = ids(full.members);
  expect(await ask('setTeamLead', { teamId, memberId })).toMatchObject({
    members: [
      { agentId: first, isLead: false },
      { agentId: second, isLead: true },
    ],
  });
  await expect(ask('removeTeamMember', { teamId, memberId })).rejects.toThrow('The lead stays');

  const message = { teamId, memberId, message: 'hello', attachments: [] };
  await expect(ask('sendTeamMessage', { ...message, mode: 'steer' })).rejects.toMatchObject({
    status: 409,
    code: 'NO_ACTIVE_TURN',
    explanation: 'session has no active model turn',
  });
  expect(await ask('sendTeamMessage', { ...message, mode: 'queue' })).toMatchObject({ outcome: 'accepted' });
  expect(await ask('listTeamAgentSessions', { teamId })).toMatchObject([
    { agentId: second, memberId, role: 'main', title: 'crew', status: 'running', hasMessages: true },
  ]);

  await daemon.stop();
  daemon = await startDaemon({ dataDir: daemon.dataDir });
  expect(await ask('listTeams', 'space_default')).toMatchObject([
    { id: teamId, memberCount: 2, busyMemberCount: 0 },
  ]);
});

test('the shared folder takes files and gives nothing away that lies outside', async () => {
  const { teamId, folder } = await createGroup('files');
  await ask('createTeamWorkspaceFolder', { teamId, path: 'notes' });
  const upload = {
    teamId,
    dirPath: 'notes',
    files: [{ name: 'a.md', bytes: new TextEncoder().encode('first') }],
  };
  const stored = { path: 'notes/a.md', parentPath: 'notes', name: 'a.md', kind: 'file', sizeBytes: 5 };
  expect(await ask('uploadTeamWorkspaceFiles', upload)).toMatchObject({ ok: true, entries: [stored] });
  await expect(ask('uploadTeamWorkspaceFiles', upload)).rejects.toThrow('There is already a notes/a.md.');
  await ask('renameTeamWorkspaceEntry', { teamId, fromPath: 'notes/a.md', newName: 'b.md' });
  expect(readFileSync(join(folder, 'notes/b.md'), 'utf8')).toBe('first');

  symlinkSync(daemon.dataDir, join(folder, 'out'));
  for (const path of ['out', 'out/stand-in']) {
    await expect(ask('deleteTeamWorkspaceEntry', { teamId, path })).rejects.toThrow(
      'out of the shared folder',
    );
  }
  await ask('deleteTeamWorkspaceEntry', { teamId, path: 'notes' });
  expect([existsSync(join(folder, 'notes')), existsSync(daemon.dataDir)]).toEqual([false, true]);
});

test('a knowledge document keeps its versions', async () => {
  const { teamId } = await createGroup('knowledge');
  const text = { kind: 'sop', loadMode: 'always', title: 'Release', triggerSummary: '', tags: [] };
  const created = await ask('createTeamKnowledgeDoc', { teamId, ...text, contentMd: 'one' });
  const { docId } = recordOf(created);
  const change = { teamId, docId, contentMd: 'two', expectedVersion: 1 };
  expect(await ask('updateTeamKnowledgeDoc', change)).toMatchObject({ ...text, currentVersion: 2 });
  await expect(ask('updateTeamKnowledgeDoc', change)).rejects.toThrow(/^HTTP 409 .*version conflict/);

  await ask('rollbackTeamKnowledgeDoc', { teamId, docId, targetVersion: 1 });
  expect(await ask('getTeamKnowledgeDoc', { teamId, docId })).toMatchObject({
    doc: { contentMd: 'one', currentVersion: 3, lastOrigin: 'rollback' },
    versions: [
      { version: 1, contentMd: 'one' },
      { version: 2, contentMd: 'two' },
      { version: 3, contentMd: 'one', rolledBackFromVersion: 1 },
    ],
  });
  await ask('setTeamKnowledgeDocStatus', { teamId, docId, status: 'archived' });
  expect(await ask('listTeamKnowledge', { teamId, status: 'active' })).toEqual({ docs: [], distillRuns: [] });
});
