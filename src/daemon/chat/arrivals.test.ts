/*
 * Runs a daemon whose look at a folder hangs until a marker file appears, and sends messages and
 * stops meanwhile. Calls that have to wait are kept as promises and awaited only after the marker
 * is written; the statuses in the history then show the order in which they took effect.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { listOf, recordOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

test('a conversation takes messages and stops in their order while a folder is slow to answer, and others go on', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'slow-folder-'));
  const [preload, awake] = [join(folder, 'preload.cjs'), join(folder, 'awake')];
  // Replaces `statfs` with one that looks for the marker every 20 ms. The last line carries the
  // replacement over to ES modules that import it by name.
  const slowDisk = `const fs = require('node:fs');
    const { statfs } = fs.promises;
    fs.promises.statfs = async (path) => {
      while (!fs.existsSync(${JSON.stringify(awake)})) await new Promise((done) => setTimeout(done, 20));
      return statfs(path);
    };
    require('node:module').syncBuiltinESMExports();`;
  writeFileSync(preload, slowDisk);
  // Node reads this variable as a process starts, so it is set only around the daemon's start.
  vi.stubEnv('NODE_OPTIONS', `--require ${preload}`);
  const daemon = await startDaemon();
  vi.unstubAllEnvs();
  const client = new DaemonClient(daemon);
  const open = () => client.call('CreateSession', { projectId: '__assistant__' });
  const [{ sessionId }, other, busy] = [await open(), await open(), await open()];
  /** Answers what the daemon tells first of the turn. */
  const begin = (id: unknown, userPrompt: string) =>
    client.stream('StreamChat', { sessionId: id, userPrompt, requestId: userPrompt }).next();

  const first = begin(sessionId, '@notes.md silence');
  await begin(other.sessionId, 'code');
  const stop = client.call('StopChat', { sessionId });
  // The stop can't be awaited, as it waits behind the first message. A full round trip gives it
  // time to arrive before the next message is sent.
  await client.call('GetDaemonInfo');
  const next = client.call('SteerChat', { sessionId, steerContent: 'silence' });
  await client.call('GetDaemonInfo');

  const listStatuses = async (id: unknown) => {
    const { messages } = await client.call('GetSessionHistory', { sessionId: id });
    return listOf(messages).map((message) => recordOf(message).status);
  };
  await begin(busy.sessionId, 'silence');
  const added = client.call('SteerChat', { sessionId: busy.sessionId, steerContent: '@notes.md silence' });
  await client.call('GetDaemonInfo');
  const stopAll = client.call('StopChat', { sessionId: busy.sessionId, requestId: 'silence' });
  // The running answer is canceled while the added message still waits for its folder.
  await expect.poll(() => listStatuses(busy.sessionId)).toEqual(['completed', 'canceled']);

  writeFileSync(awake, '');
  await Promise.all([first, added, stopAll]);
  // The added message got an answer of its own, canceled too: the stop also covers what was
  // waiting when it came.
  expect(await listStatuses(busy.sessionId)).toEqual(['completed', 'canceled', 'completed', 'canceled']);
  expect([(await stop).outcome, (await next).outcome]).toEqual(['stopped', 'degraded_new_turn']);
  // The stop hit the first answer, and the message sent after it began a new turn, which still
  // runs.
  expect(await listStatuses(sessionId)).toEqual(['completed', 'canceled', 'completed', 'running']);
  await daemon.stop();
  rmSync(folder, { recursive: true });
});
