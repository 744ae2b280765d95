import { expect, test } from 'vitest';
import { listOf, recordOf } from '../../shared/api/json_record';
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
  for (const [name, target] of Object.entries(targets)) {
    await client.call('CreateTrigger', { ...shared, ...target, name });
  }
  await daemon.kill();
  daemon = await startDaemon(daemon);
  client = new DaemonClient(daemon);
  expect((await client.call('ListTriggers')).triggers).toMatchObject([
    { name: 'unseen', enabled: false, nextTriggerAtUnixMs: 0 },
    { name: 'seen', enabled: true },
  ]);
  await daemon.stop();
});
