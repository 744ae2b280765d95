/*
 * Checks against real daemon processes what becomes of triggers when a daemon starts on existing
 * data. One test creates them through a first daemon and kills it; the other writes the state
 * files itself before any daemon runs. Both read the triggers back through `DaemonClient`, and the
 * second also reads a schedule's run from disk.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { listOf, recordOf, recordsOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

test('a trigger whose answers no screen shows waits for another target after a restart', async () => {
  let daemon = await startDaemon();
  let client = new DaemonClient(daemon);
  const [project] = listOf((await client.call('GetProjects')).projects).map(recordOf);
  const shared = { prompt: 'Hi', scheduleType: 'interval', intervalMinutes: 30 };
  const targets = {
    unseen: { targetScope: 'project', targetProjectId: project?.id },
    seen: { targetScope: 'assistant' },
  };
  // Created one after another, because the expected list below is compared in order.
  for (const [name, target] of Object.entries(targets)) {
    await client.call('CreateTrigger', { ...shared, ...target, name });
  }
  // A kill leaves no time for a clean end, so the triggers must already be on disk.
  await daemon.kill();
  // The old daemon serves as the options, which takes over its `dataDir`. The new one has its own
  // token, hence the new client.
  daemon = await startDaemon(daemon);
  client = new DaemonClient(daemon);
  expect((await client.call('ListTriggers')).triggers).toMatchObject([
    { name: 'unseen', enabled: false, nextTriggerAtUnixMs: 0 },
    { name: 'seen', enabled: true },
  ]);
  await daemon.stop();
});

test('what was due while no daemon ran is run once afterwards, and says why it can’t start', async () => {
  // The prefix is the one that `startDaemon` looks for when it clears away old folders.
  const dataDir = mkdtempSync(join(tmpdir(), 'tessarin-daemon-'));
  const state = join(dataDir, 'stand-in');
  mkdirSync(state);
  const leave = (name: string, content: unknown) => writeFileSync(join(state, name), JSON.stringify(content));
  const daily = {
    scheduleType: 'daily',
    dailyTime: '09:30',
    timeZoneId: 'UTC',
    prompt: 'plan',
    enabled: true,
  };
  // A minute in the past, so both triggers are due before the daemon starts.
  const missed = { ...daily, nextTriggerAtUnixMs: Date.now() - 60_000 };
  // The earlier error is there to show that a successful run clears it; the second trigger names a
  // project that doesn't exist.
  leave('triggers.json', [
    { ...missed, id: 'works', targetScope: 'assistant', lastErrorMessage: 'Earlier', lastErrorAtUnixMs: 1 },
    { ...missed, id: 'fails', targetScope: 'project', targetProjectId: 'gone' },
  ]);
  const job = { id: 'job', teamId: 'gone', scheduleExpr: '30 9 * * *', timezone: 'UTC', enabled: true };
  leave('team_schedules.json', [{ ...job, nextRunAtMs: Date.now() - 60_000 }]);

  const daemon = await startDaemon({ dataDir });
  const client = new DaemonClient(daemon);
  const read = async () => listOf((await client.call('ListTriggers')).triggers).map(recordOf);
  // The runs happen on the daemon's own time, so the list is polled until both outcomes show, then
  // read once more for its values.
  const [ran, failed] = await expect
    .poll(read)
    .toMatchObject([
      { id: 'works', lastTriggerAtUnixMs: expect.any(Number) },
      { id: 'fails', lastErrorMessage: expect.stringContaining('gone') },
    ])
    .then(read);
  expect([ran?.lastErrorMessage, failed?.lastTriggerAtUnixMs]).toEqual([undefined, undefined]);
  // If the smaller of the two times lies ahead, both do, so the failed trigger is planned anew as
  // well.
  expect(Math.min(Number(ran?.nextTriggerAtUnixMs), Number(failed?.nextTriggerAtUnixMs))).toBeGreaterThan(
    Date.now(),
  );
  await daemon.stop();
  // Read after `stop`, which waits for the process to exit.
  const runs: unknown = JSON.parse(readFileSync(join(state, 'team_schedule_runs.json'), 'utf8'));
  expect(recordsOf(runs)[0]).toMatchObject({ jobId: 'job', triggerSource: 'timer', status: 'failed' });
});
