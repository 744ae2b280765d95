/*
 * Leaves a daemon's state files as a clock far ahead would have written them, and checks that a
 * new run still counts as the latest. A first daemon creates the group and the job, then stops;
 * the files are changed on disk; a second daemon on the same folder reads them and runs the job.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { recordOf, recordsOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

const NEXT_CENTURY = Date.UTC(2100, 0);

test('tells of a job’s new runs, also where the last one was noted by a clock that was ahead', async () => {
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
  const read = (name: string) => JSON.parse(readFileSync(join(state, name), 'utf8'));
  const leave = (name: string, content: unknown) => writeFileSync(join(state, name), JSON.stringify(content));
  // Everything else about the job stays as the daemon wrote it, so its id still fits the request
  // that triggers it below.
  leave('team_schedules.json', [{ ...read('team_schedules.json')[0], lastRunAtMs: NEXT_CENTURY }]);
  const session = { sessionId: 'ahead', projectId: 'agt_editor', title: 'News', archived: false };
  const times = { createdAtUnixMs: 1, updatedAtUnixMs: 1, answeredAtUnixMs: NEXT_CENTURY };
  leave('sessions.json', { sessions: [{ ...session, ...times }] });
  const origin = { originSourceType: 'schedule', originSourceId: scheduleId };
  // The origin ties the session to the job. With an answer from the year 2100 it would stay the
  // job's latest one if times alone were compared.
  leave('team_sessions.json', [{ sessionId: 'ahead', teamId, memberId, role: 'topic', ...origin }]);

  const second = await startDaemon({ dataDir: first.dataDir });
  const next = new DaemonClient(second);
  const { run } = await next.callRoute('/api/v1/teams/schedules/trigger', { teamId, scheduleId });
  const { startedAtMs, traceSessionId } = recordOf(run);
  // The trigger answers with the run's start and session, while its success shows up later. Both
  // views have to name this run, although its time lies before the noted one.
  await expect
    .poll(async () => [
      (await next.getRoute(`/api/v1/teams/schedules?teamId=${teamId}`)).schedules,
      (await next.getRoute(`/api/v1/teams/get?teamId=${teamId}`)).latestAnswers,
    ])
    .toMatchObject([
      [{ lastRunAtMs: startedAtMs, lastRunStatus: 'succeeded' }],
      [{ ownerId: scheduleId, sessionId: traceSessionId }],
    ]);
  await second.stop();
});
