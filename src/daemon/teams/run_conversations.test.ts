/*
 * The conversations of a job's runs are expected to go in two ways: after a start, when no record
 * names them, and at a new run, when it pushes out the oldest record. A first daemon yields real
 * ids and is stopped before its files are replaced. The second cleans up and runs the job once;
 * the later ones start with unreadable records and must spare what is left. Both the daemon's
 * answers and its files are checked.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { recordOf, recordsOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

test('the conversation of a run goes with its record, unless the user has said something there', async () => {
  const first = await startDaemon();
  const client = new DaemonClient(first);
  const post = (action: string, request: object) => client.callRoute(`/api/v1/teams/${action}`, request);
  const { id: teamId } = await post('create', { title: 'Press', assetFolder: first.dataDir });
  const { members } = await post('member/add', { teamId, agentId: 'agt_editor' });
  const memberId = recordsOf(members)[0]?.id;
  await post('member/lead', { teamId, memberId });
  const job = { teamId, name: 'News', scheduleExpr: '0 9 1 1 *', timezone: 'UTC', promptTemplate: 'plan' };
  const { schedule } = await post('schedules/upsert', { ...job, enabled: true });
  const scheduleId = recordOf(schedule).id;
  await first.stop();

  const state = join(first.dataDir, 'stand-in');
  const leave = (name: string, content: unknown) => writeFileSync(join(state, name), JSON.stringify(content));
  // With fifty recorded runs, the one triggered below is the fifty-first and is expected to push
  // out recorded_0.
  const recorded = Array.from({ length: 50 }, (_, index) => `recorded_${index}`);
  const ids = [...recorded, 'forgotten', 'answered'];
  const times = { createdAtUnixMs: 1, updatedAtUnixMs: 1, archived: false };
  leave('sessions.json', {
    sessions: ids.map((sessionId) => ({ sessionId, projectId: 'agt_editor', title: 'News', ...times })),
  });
  const origin = { originSourceType: 'schedule', originSourceId: scheduleId };
  leave(
    'team_sessions.json',
    ids.map((sessionId) => ({ sessionId, teamId, memberId, role: 'topic', ...origin })),
  );
  leave(
    'team_schedule_runs.json',
    recorded.map((id) => ({
      id,
      scheduleId,
      status: 'succeeded',
      startedAtMs: 1,
      traceSessionId: id,
    })),
  );
  mkdirSync(join(state, 'histories'), { recursive: true });
  for (const id of ids) {
    const asked = { id: 'm', seq: 0, role: 'user', content: 'plan', metadataJson: JSON.stringify(origin) };
    // Without an originSourceType in its metadata, a message of the role 'user' counts as the
    // user's own, which is what keeps 'answered'.
    const said = { id: 'n', seq: 1, role: 'user', content: 'Go on', metadataJson: '{}' };
    const messages = id === 'answered' ? [asked, said] : [asked];
    leave(`histories/${id}.json`, { messages, nextSeq: 2, compactions: [], revision: 2 });
  }

  const second = await startDaemon({ dataDir: first.dataDir });
  const next = new DaemonClient(second);
  const conversations = async () => {
    const { sessions } = await next.getRoute(`/api/v1/teams/agent_sessions?teamId=${teamId}`);
    return recordsOf(sessions).map(({ sessionId }) => sessionId);
  };
  // The cleanup may go on after the start, hence the poll. It has to be over before the trigger,
  // or 'forgotten' could still turn up in the exact comparison after it.
  await expect.poll(conversations).toEqual([...recorded, 'answered']);
  const { run } = await next.callRoute('/api/v1/teams/schedules/trigger', { teamId, scheduleId });
  expect(await conversations()).toEqual([...recorded.slice(1), 'answered', recordOf(run).traceSessionId]);
  expect(existsSync(join(state, 'histories/recorded_0.json'))).toBe(false);
  await second.stop();
  const index = () => readFileSync(join(state, 'sessions.json'), 'utf8');
  expect(index()).not.toContain('recorded_0"');

  // Of runs whose records are damaged, the conversations are all that is left.
  leave('team_schedule_runs.json', 'half');
  // The second start meets whatever the first has put in place of the damaged file, and that must
  // not cost the conversations either.
  for (const _start of ['the first', 'a later one']) {
    const later = await startDaemon({ dataDir: first.dataDir });
    // That nothing gets deleted can't be polled for, so a deletion is given half a second to
    // happen.
    await wait(500);
    await later.stop();
  }
  // The closing quote matters: without it, recorded_10 to recorded_19 would satisfy the check even
  // if recorded_1 were gone.
  expect(index()).toContain('recorded_1"');
});
