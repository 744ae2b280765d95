/*
 * Starts a daemon for each test, drives it through its routes and calls, and checks what becomes
 * of running work and stored texts once a job or group is switched off, deleted or still busy. The
 * tests share the daemon and client variables, which startGroup fills, so it has to run before
 * anything is posted or read. Outcomes are seen from outside: in pending approvals, in recorded
 * runs and in the files of the data directory.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { type JsonRecord, recordOf, recordsOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon, type TestDaemon } from '../testing/start_daemon';

const PATIENCE = { timeout: 10_000 };

let daemon: TestDaemon;
let client: DaemonClient;
afterEach(() => daemon?.stop());

const post = (action: string, request: object) => client.callRoute(`/api/v1/teams/${action}`, request);

/** A group that ada leads; members answer by scripts. */
async function startGroup(): Promise<{ teamId: unknown; members: JsonRecord[] }> {
  daemon = await startDaemon();
  client = new DaemonClient(daemon);
  const { id: teamId } = await post('create', { title: 'Press', assetFolder: tmpdir() });
  // The order counts: ada is added first, so she is taken as the lead below and is members[0] for
  // the tests, with moe as members[1].
  for (const [id, name] of Object.entries({ ada: 'Ada', moe: 'Moe' })) {
    await client.callRoute('/api/agents/save', { agent: { id, name } });
    await post('member/add', { teamId, agentId: id });
  }
  const { members } = await client.getRoute(`/api/v1/teams/get?teamId=${teamId}`);
  const [lead] = recordsOf(members);
  await post('member/lead', { teamId, memberId: lead?.id });
  return { teamId, members: recordsOf(members) };
}

/** The files of the daemon's state that hold a text. */
function filesWith(text: string): string[] {
  const state = join(daemon.dataDir, 'stand-in');
  // The daemon may delete files while they are being listed, so one that is gone by the time of
  // reading is left out.
  return readdirSync(state, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
    .filter((path) => existsSync(path) && readFileSync(path, 'utf8').includes(text));
}

const questions = async () => recordsOf((await client.call('GetPendingApprovals')).items);

test('what is switched off or deleted stops what it does, and its conversations go from the disk with the group', async () => {
  const { teamId, members } = await startGroup();
  // The cron expression means nine o'clock UTC on 1 January, so the runs here come from the
  // explicit trigger and not from the clock.
  const job = {
    teamId,
    name: 'News',
    scheduleExpr: '0 9 1 1 *',
    timezone: 'UTC',
    promptTemplate: 'approval',
  };
  const { schedule } = await post('schedules/upsert', job);
  const scheduleId = recordOf(schedule).id;
  // Removal comes last because it leaves nothing to trigger. The second round therefore triggers a
  // job that is already switched off, which has to work by hand all the same.
  const ends: [action: string, request: object][] = [
    ['schedules/upsert', { ...job, id: scheduleId, enabled: false }],
    ['schedules/remove', { teamId, scheduleId }],
  ];
  for (const [action, request] of ends) {
    await post('schedules/trigger', { teamId, scheduleId });
    await expect.poll(questions, PATIENCE).toHaveLength(1);
    await post(action, request);
    // Not polled: the question must be gone by the time the request is answered.
    expect(await questions()).toEqual([]);
  }

  const said = { teamId, memberId: members[0]?.id, mode: 'queue', message: 'silence 30\nBetween us' };
  await post('message', said);
  // The member is given what was said in the group, and keeps the first lines as memories.
  await post('reflect', { teamId, agentId: 'ada' });
  // More than one file must hold the text, or the check after the deletion would not cover the
  // copies made by reflecting.
  expect(filesWith('Between us').length).toBeGreaterThan(1);
  await post('delete', { teamId });
  expect(filesWith('Between us')).toEqual([]);
});

test('a deletion that was cut off is finished at the next start', async () => {
  const { teamId, members } = await startGroup();
  const job = { teamId, name: 'News', scheduleExpr: '0 9 1 1 *', timezone: 'UTC', promptTemplate: 'Secret' };
  const { schedule } = await post('schedules/upsert', job);
  await post('schedules/trigger', { teamId, scheduleId: recordOf(schedule).id });
  await post('message', { teamId, memberId: members[1]?.id, mode: 'queue', message: 'Between us' });
  // The files are edited by hand below, so no daemon may be running that could write them too.
  await daemon.stop();
  // The job goes first while its group stays, so each round finds its own text still on the disk
  // before it marks the record as deleted.
  for (const [name, text] of [
    ['team_schedules.json', 'Secret'],
    ['teams.json', 'Between us'],
  ] as const) {
    expect(filesWith(text)).not.toEqual([]);
    const path = join(daemon.dataDir, 'stand-in', name);
    const [record] = recordsOf(JSON.parse(readFileSync(path, 'utf8')));
    writeFileSync(path, JSON.stringify([{ ...record, isDeleted: true }]));
    daemon = await startDaemon({ dataDir: daemon.dataDir });
    await expect.poll(() => filesWith(text), PATIENCE).toEqual([]);
    await daemon.stop();
  }
});

test('a job or trigger that still runs isn’t started again, and in a group that is off nothing is noted of it', async () => {
  const clock = join(mkdtempSync(join(tmpdir(), 'tessarin-clock-')), 'fast.cjs');
  // A minute passes each second.
  writeFileSync(clock, 'const { now } = Date, start = now(); Date.now = () => start + (now() - start) * 60;');
  // Node reads this variable when a process starts, so it is set just around the daemon's start
  // and the test's own clock stays normal. Only Date.now is sped up: a one-minute interval is due
  // about every real second, while timers keep their pace.
  vi.stubEnv('NODE_OPTIONS', `--require ${clock}`);
  const { teamId } = await startGroup();
  vi.unstubAllEnvs();
  const text = { name: 'News', timezone: 'UTC', promptTemplate: 'approval' };
  const { schedule } = await post('schedules/upsert', {
    teamId,
    ...text,
    scheduleExpr: 'schedule:interval:1m',
  });
  const interval = { scheduleType: 'interval', intervalMinutes: 1 };
  const trigger = { name: 'Hello', prompt: 'approval', targetScope: 'project', targetProjectId: teamId };
  await client.call('CreateTrigger', { ...trigger, ...interval });
  const query = `teamId=${teamId}&scheduleId=${recordOf(schedule).id}`;
  const read = async () => recordsOf((await client.getRoute(`/api/v1/teams/schedules/runs?${query}`)).runs);
  const states = async () => (await read()).map(({ status }) => status);
  await expect.poll(states, PATIENCE).toEqual(['skipped', 'running']);
  const [skipped] = await read();
  // A new start time on the first entry shows that another start was skipped. The list must still
  // have two entries afterwards, so repeated skips don't pile up.
  await expect.poll(async () => (await read())[0]?.startedAtMs, PATIENCE).not.toBe(skipped?.startedAtMs);
  const { triggers } = await client.call('ListTriggers');
  // The two questions are one from the job and one from the trigger; a second start of either
  // would add to them.
  expect([await states(), (await questions()).length, triggers]).toEqual([
    ['skipped', 'running'],
    2,
    [expect.objectContaining({ lastErrorMessage: 'Its last prompt is still being worked on.' })],
  ]);

  await post('update', { teamId, enabled: false });
  const left = await read();
  // At sixty times the speed this is 150 seconds for the daemon, enough for a one-minute interval
  // to come due twice.
  await wait(2500);
  expect([await read(), await questions()]).toEqual([left, []]);
});
