/*
 * Old records are planted on disk between daemon starts, to see which conversations of a job
 * outlive its runs. The first daemon only supplies real ids of a group, a member and a job. The
 * second meets the planted files, gets one run more and writes its own records; the third removes
 * the job. What passes between the three is the data folder alone, so files are planted only while
 * no daemon runs.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { recordOf, recordsOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

test('reports stay for 5,000 runs, recorded or not, and go with their job, unless the user has said something there', async () => {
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
  // As many as KEPT_RUNS: the run triggered below is number 5,001, so slice(5000) of the list,
  // newest first, holds recorded_0 alone.
  const recorded = Array.from({ length: 5000 }, (_, index) => `recorded_${index}`);
  // No run record names the last two. They differ in that the user has written something in
  // 'answered'.
  const ids = [...recorded, 'forgotten', 'answered'];
  const times = { createdAtUnixMs: 1, updatedAtUnixMs: 1, archived: false };
  leave('sessions.json', {
    sessions: ids.map((sessionId) => ({ sessionId, projectId: 'agt_editor', title: 'News', ...times })),
  });
  // Used twice: it ties each session to the job, and as the metadata of a message it tells
  // isNeeded that the job wrote it, not the user.
  const origin = { originSourceType: 'schedule', originSourceId: scheduleId };
  leave(
    'team_sessions.json',
    ids.map((sessionId) => ({ sessionId, teamId, memberId, role: 'topic', ...origin })),
  );
  // As earlier versions have written them.
  const run = { scheduleId, status: 'succeeded', startedAtMs: 1 };
  leave(
    'team_schedule_runs.json',
    recorded.map((id) => ({ ...run, id, traceSessionId: id })),
  );
  mkdirSync(join(state, 'histories'), { recursive: true });
  for (const id of ['recorded_0', 'recorded_1', 'forgotten', 'answered']) {
    const asked = { id: 'm', seq: 0, role: 'user', content: 'plan', metadataJson: JSON.stringify(origin) };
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
  const { run: latest } = await next.callRoute('/api/v1/teams/schedules/trigger', { teamId, scheduleId });
  const { traceSessionId } = recordOf(latest);
  // 'forgotten' stays although no record names it: only a record that is pushed out takes its
  // conversation along.
  expect(await conversations()).toEqual([...ids.slice(1), traceSessionId]);
  expect(existsSync(join(state, 'histories/recorded_0.json'))).toBe(false);
  // The daemon records the rest beside its answers; when it ends sooner, after its next start.
  const changes = join(state, 'team_schedule_runs.changes.jsonl');
  await expect.poll(() => readFileSync(changes, 'utf8')).toContain('forgotten');
  await second.stop();

  // Earlier versions delete what no record names, and all but the latest fifty of a `scheduleId`.
  const runs = recordsOf(JSON.parse(readFileSync(join(state, 'team_schedule_runs.json'), 'utf8')));
  // The copies have no traceSessionId and drop out here. Comparing sorted arrays, not sets, also
  // shows that no conversation is named twice.
  expect(runs.flatMap((record) => record.traceSessionId ?? []).sort()).toEqual(
    [...ids.slice(1), traceSessionId].sort(),
  );
  // By now the real runs carry jobId instead, so scheduleId finds just the copies, of which keep
  // leaves COPIED_RUNS, 10.
  const listed = runs.filter((record) => record.scheduleId === scheduleId);
  expect(listed).toHaveLength(10);
  expect(listed.filter((record) => 'traceSessionId' in record)).toEqual([]);

  const third = await startDaemon({ dataDir: first.dataDir });
  const last = new DaemonClient(third);
  await last.callRoute('/api/v1/teams/schedules/remove', { teamId, scheduleId });
  const { sessions } = await last.getRoute(`/api/v1/teams/agent_sessions?teamId=${teamId}`);
  // For an array, toMatchObject compares the length too, so one more conversation left behind
  // would fail here.
  expect(sessions).toMatchObject([{ sessionId: 'answered' }]);
  expect(readdirSync(join(state, 'histories'))).toEqual(['answered.json']);
  await third.stop();
});
