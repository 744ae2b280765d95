/*
 * These tests drive a running daemon from outside, through its calls, its routes, its event
 * streams and the files below its data directory. Each test starts a daemon with `startDaemon` and
 * speaks to it through a `DaemonClient`. `chat` reads a turn's stream while a callback acts on
 * single events, so a test can step in at a known moment of the turn. Where state has to outlive a
 * process, a second daemon starts on the `dataDir` of the first once that one was stopped or
 * killed.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { type JsonRecord, listOf, parseRecord, recordOf } from '../shared/api/json_record';
import { scripts } from './scripts/script_table';
import { DaemonClient } from './testing/daemon_client';
import { bundleDaemon, startDaemon } from './testing/start_daemon';

/**
 * Sessions made with this need no project of the user's, which the test that removes all projects
 * relies on.
 */
const assistant = { projectId: '__assistant__' };

/** Reads a chat to its end and calls `react` with every event on the way. */
async function chat(
  client: DaemonClient,
  request: object,
  react: (event: JsonRecord) => unknown = () => undefined,
): Promise<JsonRecord[]> {
  const events: JsonRecord[] = [];
  // `requestId` comes before the spread, so a request that has its own replaces it.
  for await (const event of client.stream('StreamChat', { requestId: 'request', ...request })) {
    events.push(event);
    // The next event is read only after `react` has finished, so calls made there come before the
    // rest of the stream is looked at. A failed expectation inside `react` rejects the whole chat
    // and so fails the test.
    await react(event);
  }
  return events;
}

const typesOf = (events: JsonRecord[]) => events.map((event) => event.eventType);

test('migrates without starting, guards its token and its data directory, and ends cleanly', async () => {
  const daemon = await startDaemon();
  const { dataDir } = daemon;
  const executable = await bundleDaemon();
  // An update brings this one file, which runs below any manifest: the project's own one speaks of modules.
  expect(readdirSync(dirname(executable))).toEqual(['reraviziv']);
  const migrate = ['--migrate-data-only', '--data-dir', dataDir];
  // The first daemon still runs on this directory, so the migration has to work beside it.
  // `execFileSync` throws on any exit code but 0, which makes this a check of the exit code as
  // well as of the output.
  expect(execFileSync(process.execPath, [executable, ...migrate], { encoding: 'utf8' })).toBe(
    `${JSON.stringify({ target_root: dataDir })}\n`,
  );

  // The spread brings the address of the running daemon, and the `headers` after it replace the
  // valid ones.
  const stranger = new DaemonClient({ ...daemon, headers: { authorization: 'Bearer guessed' } });
  await expect(stranger.call('GetDaemonInfo')).rejects.toThrow('401 unauthenticated');
  await expect(new DaemonClient(daemon).call('Unheard')).rejects.toThrow('501 unimplemented');

  // The directory is still in use here, so this start has to fail. The marker in the message tells
  // this failure from any other early end.
  await expect(startDaemon({ dataDir })).rejects.toThrow(/ended with 1: TESSARIN_DAEMON_LOCK_CONFLICT /);
  // Nothing is stopped in order this time, and the next daemon must get the directory all the
  // same.
  await daemon.kill();
  const next = await startDaemon({ dataDir });
  expect(await next.stop()).toBe(0);
});

test('begins in the language of the system and follows that of the windows', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  await client.call('CreateSession', assistant);
  const folder = join(daemon.dataDir, 'stand-in');
  const kept = readdirSync(folder).filter((name) => name.endsWith('.json'));
  // Without this line the next check would also pass on an empty folder.
  expect(kept).toContain('agents.json');
  // The range covers Chinese characters. Comparing the names of the files that hold some with an
  // empty list makes a failure say which files they are.
  expect(kept.filter((name) => /[\u3400-\u9fff]/.test(readFileSync(join(folder, name), 'utf8')))).toEqual([]);

  // The daemon stays the same and only this header differs, so the language has to follow the
  // single request and not the process.
  const headers = { ...daemon.headers, 'accept-language': 'zh-CN' };
  const chinese = new DaemonClient({ ...daemon, headers });
  const { skills } = await chinese.call('ListSkills');
  // This relies on the skills being listed in the order of the script table, at least for the
  // first one.
  expect(recordOf(listOf(skills)[0]).description).toBe(scripts[0]?.shows.zh);
  await expect(chinese.call('GetSkillDetail', { id: 'none' })).rejects.toThrow('技能不存在：none');
  await daemon.stop();
});

test('makes what is asked for under one key once, and tries again what it has refused', async () => {
  const daemon = await startDaemon();
  // The key belongs to the client, so all three creations below are sent under `k1`.
  const headers = { ...daemon.headers, 'idempotency-key': 'k1' };
  const client = new DaemonClient({ ...daemon, headers });
  const create = (title: string) =>
    client.callRoute('/api/v1/teams/create', { title, assetFolder: daemon.dataDir });
  // A refusal must not be remembered under the key, or the two valid requests that follow would
  // get this 400 again.
  await expect(create('')).rejects.toThrow('400');
  // Both are sent before either is answered, so the second can't simply be given a finished
  // result.
  const [first, second] = await Promise.all([create('Press'), create('Press')]);
  const { teams } = await client.getRoute(`/api/v1/teams?spaceId=${first.spaceId}`);
  // The equal ids show that both got the same answer, and the list with one id shows that no
  // second team was made behind it.
  expect([second.id, listOf(teams).map((team) => recordOf(team).id)]).toEqual([first.id, [first.id]]);
  await daemon.stop();
});

test('keeps an approved call and a stopped answer across a restart', async () => {
  const first = await startDaemon();
  const client = new DaemonClient(first);
  const session = await client.call('CreateSession', assistant);

  // The stream stays open while the turn is suspended. The approval is looked up and given from
  // inside the callback, and the events that follow it arrive in the same stream.
  const approved = await chat(client, { ...session, userPrompt: 'approval' }, async (event) => {
    if (event.eventType !== 'turn_suspended_for_approval') return;
    const { items } = await client.call('GetPendingApprovals', session);
    expect(items).toMatchObject([{ approvalId: event.approvalId, callId: event.callId }]);
    await client.call('ResolveApproval', { callId: event.callId, decision: 'approved', approved: true });
  });
  expect(typesOf(approved)).toEqual(
    expect.arrayContaining(['tool_executing', 'tool_result', 'turn_completed']),
  );

  let answer: JsonRecord | undefined;
  const stopped = await chat(client, { ...session, userPrompt: 'silence' }, async (event) => {
    // `??=` makes the call only while `answer` is empty, so the turn is stopped at its first piece
    // of text and later pieces don't stop it again.
    if (event.eventType === 'text_delta') answer ??= await client.call('StopChat', session);
  });
  expect(answer).toEqual({ outcome: 'stopped', stopped: true, success: true });
  expect(typesOf(stopped)).not.toContain('turn_completed');
  expect(typesOf(stopped)).toContain('cancelled');

  const history = await client.call('GetSessionHistory', session);
  // `toMatchObject` wants arrays of equal length, so these are all the messages. The empty object
  // stands for a second part whose content doesn't matter here.
  expect(history.messages).toMatchObject([
    { role: 'user', content: 'approval' },
    { role: 'assistant', status: 'completed', orderedParts: [{ type: 'tool', status: 'success' }, {}] },
    { role: 'user', content: 'silence' },
    { role: 'assistant', status: 'canceled' },
  ]);
  await first.stop();
  const second = await startDaemon({ dataDir: first.dataDir });
  // `history` was read before the stop, so the whole conversation has to come back from the disk
  // unchanged.
  expect(await new DaemonClient(second).call('GetSessionHistory', session)).toEqual(history);
  await second.stop();
});

test('keeps what a crash cut off: the answer, the end of its background task, and what the user said meanwhile', async () => {
  const first = await startDaemon();
  const client = new DaemonClient(first);
  const session = await client.call('CreateSession', assistant);
  // This session has no turn. Its files are spoiled by hand further down, while no daemon is
  // running.
  const { sessionId: damagedId } = await client.call('CreateSession', assistant);
  // The chat isn't awaited, since it has to be under way when the daemon dies. The `catch` is
  // attached at once because the kill may break the stream and nobody else would handle that
  // rejection.
  const reading = chat(client, { ...session, userPrompt: 'background silence' }).catch(() => undefined);
  const state = join(first.dataDir, 'stand-in');
  const unfinished = join(state, 'unfinished', `${session.sessionId}.json`);
  // The full stop matters: the prompt ends in `silence` without one, so only the text of the
  // answer can match. The file may not be there yet, hence the look at its existence first.
  const isKept = () => existsSync(unfinished) && readFileSync(unfinished, 'utf8').includes('silence.');
  await expect.poll(isKept, { timeout: 8000 }).toBe(true);
  // The turn is in its silence now, so this message is still waiting to be taken in when the crash
  // comes.
  await client.call('SteerChat', { ...session, steerContent: 'Wait!' });
  const justAsked = await client.call('CreateSession', assistant);
  // The kill comes with the first event of this new turn, so the crash meets two sessions: one
  // deep in its answer, one that has barely begun.
  await chat(client, { ...justAsked, userPrompt: 'Hello' }, () => first.kill()).catch(() => undefined);
  await reading;
  // Both streams have ended by now, so the killed daemon can't write over this. The text breaks
  // off inside a string and is no valid JSON.
  writeFileSync(join(state, 'histories', `${damagedId}.json`), '{"mess');
  const lost = { sessionId: damagedId, messages: [] };
  // An unfinished turn for a session whose history can't be read: the next daemon has to start
  // nevertheless and must report the damage only when this session is used.
  writeFileSync(join(state, 'unfinished', `${damagedId}.json`), JSON.stringify(lost));

  const second = await startDaemon({ dataDir: first.dataDir });
  const next = new DaemonClient(second);
  const lostChat = chat(next, { sessionId: damagedId, userPrompt: 'Hello' });
  await expect(lostChat).rejects.toThrow('is damaged');
  const { messages } = await next.call('GetSessionHistory', session);
  // The user's message is followed by the text kept up to the crash, marked as failed, and then by
  // a message on the background task, which counts as completed although its daemon died.
  expect(messages).toMatchObject([
    { role: 'user' },
    {
      role: 'assistant',
      status: 'failed',
      content: expect.stringMatching(/I need a moment of silence\.$/),
      metadataJson: expect.stringContaining('broke down'),
    },
    { role: 'system', metadataJson: expect.stringContaining('"status":"completed"') },
  ]);
  // Even the turn that was killed at its first event leaves a failed answer behind, so the
  // question doesn't stand alone.
  expect((await next.call('GetSessionHistory', justAsked)).messages).toMatchObject([
    { role: 'user' },
    { status: 'failed', metadataJson: expect.stringContaining('broke down') },
  ]);
  // There is no turn left to steer, so the message has become a queue item that remembers where it
  // came from. The queue is frozen and doesn't send it by itself.
  expect(await next.call('GetQueueState', session)).toMatchObject({
    items: [{ content: 'Wait!', degradedFromSteer: true }],
    frozen: true,
  });
  // Once its content is in the history, the file has to go, or a later start would find the same
  // turn unfinished again.
  expect(existsSync(unfinished)).toBe(false);
  await second.stop();
});

test('refuses what it can’t keep in a queue, and goes on with what it has', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const session = await client.call('CreateSession', assistant);
  const path = join(daemon.dataDir, 'stand-in/queues.json');
  // Both additions are made at `turn_started`, while the turn is running, so the first item has to
  // wait in the queue and isn't sent at once.
  await chat(client, { ...session, userPrompt: 'plan' }, async ({ eventType }) => {
    if (eventType !== 'turn_started') return;
    await client.call('EnqueueQueueItem', { ...session, content: 'table' });
    rmSync(path);
    // A folder with something in it now bears the name of the queue file. It can be neither
    // written to nor replaced by a file, so saving the queue fails.
    mkdirSync(join(path, 'in the way'), { recursive: true });
    await expect(client.call('EnqueueQueueItem', { ...session, content: 'code' })).rejects.toThrow('500');
  });
  // The item accepted before the failure is sent even though the queue can't be saved any more.
  // With exactly four messages allowed, the refused `code` can't have been sent as well.
  await expect
    .poll(async () => (await client.call('GetSessionHistory', session)).messages, { timeout: 5000 })
    .toMatchObject([{ content: 'plan' }, {}, { content: 'table' }, { status: 'completed' }]);
  expect(await client.call('GetQueueState', session)).toMatchObject({ items: [], frozen: false });
  await daemon.stop();
});

test('plays every script in a stream without gaps and lists its words', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  // No one answers approvals in this test, so the scripts with tools have to reach their end
  // without one.
  await client.call('UpdateSpaceSettings', { toolPolicy: { yoloModeEnabled: true } });
  // The last event of those scripts that don't end with `turn_completed`, by their English word.
  const endings: Record<string, unknown> = {
    'turn-failure': { eventType: 'turn_failed' },
    unfinished: { eventType: 'text_delta' },
    'stream-error': { eventType: 'text_delta' },
  };
  // The table in the README may be padded to align its columns. With each run of spaces made one,
  // a row can be compared as plain text.
  const readme = readFileSync(new URL('README.md', import.meta.url), 'utf8').replace(/ +/g, ' ');

  // The scripts run at the same time, each in its own session, so the numbering checked below has
  // to be kept per stream.
  await Promise.all(
    scripts.map(async ({ word }) => {
      const session = await client.call('CreateSession', assistant);
      const events = await chat(client, { ...session, userPrompt: `${word.en} 1` });
      // The last record closes the stream and is no event of the turn. Taken off here, it disturbs
      // neither the numbering nor the look at the last event.
      const trailer = events.pop();
      // Each event has to bear its own index: three events must be numbered 0, 1 and 2.
      expect(events.map((event) => event.seq)).toEqual(events.map((_, index) => index));
      expect(events.at(-1)).toMatchObject(endings[word.en] ?? { eventType: 'turn_completed' });
      expect(trailer).toEqual(word.en === 'stream-error' ? { error: expect.anything() } : {});
      expect(readme).toContain(`| \`${word.en}\` | ${word.zh} |`);
    }),
  );
  await daemon.stop();
});

test('takes a steer into the turn, then the queue, which a stop freezes', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const session = await client.call('CreateSession', assistant);
  const queueStates: JsonRecord[] = [];
  const relayed: JsonRecord[] = [];
  // This second stream runs beside the whole test and sorts what it gets into the two lists. It
  // isn't awaited until the daemon has stopped, as it would not end before.
  const following = (async () => {
    for await (const { event, data } of client.stream('StreamEvents', {})) {
      (event === 'queue_updated' ? queueStates : relayed).push(recordOf(data));
    }
  })().catch(() => undefined);

  // All three calls are made while the turn has just started: the steer belongs to this turn, and
  // the two items wait behind it in this order.
  const steered = await chat(client, { ...session, userPrompt: 'table' }, async (event) => {
    if (event.eventType !== 'turn_started') return;
    await client.call('SteerChat', { ...session, steerContent: 'math' });
    await client.call('EnqueueQueueItem', { ...session, content: 'silence 30' });
    await client.call('EnqueueQueueItem', { ...session, content: 'code' });
  });
  expect(typesOf(steered)).toContain('turn_steered');
  // Other windows follow the turn, too.
  const { turnId } = steered[0] ?? {};
  // The chat's own stream has a closing record that the others don't get, hence the `slice`. The
  // filter leaves out events of other turns, such as the queued one that may have begun already.
  expect(relayed.filter((event) => event.turnId === turnId)).toEqual(steered.slice(0, -1));

  // The queued `silence 30` starts only after the first turn has ended, and until then there may
  // be nothing to stop, so the call is repeated until it succeeds.
  await expect
    .poll(() => client.call('StopChat', session), { timeout: 3000 })
    .toMatchObject({ success: true });
  // The stopped item has left the queue, so `code` has moved up to position 1. The stop keeps it
  // from being sent next.
  expect(await client.call('GetQueueState', session)).toMatchObject({
    items: [{ content: 'code', status: 'pending', position: 1 }],
    frozen: true,
    frozenReason: 'turn_stopped',
  });
  const stopped = await client.call('GetQueueState', session);
  expect(queueStates.at(-1)).toEqual(stopped);
  const [left] = Array.isArray(stopped.items) ? stopped.items : [];
  await client.call('CancelQueueItem', { ...session, queueItemId: left.queueItemId });
  // Cancelling the last item also lifts the freeze. The change comes through the event stream, so
  // it may arrive after the answer to the call.
  await expect.poll(() => queueStates.at(-1)).toMatchObject({ items: [], frozen: false, frozenReason: null });
  const { messages } = await client.call('GetSessionHistory', session);
  // The steer splits the turn: the answer up to it and the answer after it are separate messages,
  // with the user's words between them.
  expect(messages).toMatchObject([
    { content: 'table', inputMode: 'start' },
    { role: 'assistant' },
    { content: 'math', inputMode: 'steer' },
    { role: 'assistant' },
    { content: 'silence 30', inputMode: 'queue' },
    { role: 'assistant', status: 'canceled' },
  ]);
  await daemon.stop();
  await following;
});

test('reads nothing outside a project', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const { projects } = await client.call('GetProjects');
  const { id: projectId, rootPath } = recordOf(Array.isArray(projects) ? projects[0] : null);
  // The link lies inside the project but leads to the daemon's state, so looking at the text of a
  // path isn't enough to refuse it.
  symlinkSync(join(daemon.dataDir, 'stand-in'), join(String(rootPath), 'link'));
  const inspect = (path: string) =>
    client.callRoute('/api/v1/projects/resources/inspect', { projectId, path });

  // Three ways out: climbing up with dots, following the link, and naming an absolute path.
  for (const path of [
    '../../stand-in/projects.json',
    'link/projects.json',
    join(daemon.dataDir, 'stand-in'),
  ]) {
    await expect(inspect(path)).rejects.toThrow('403 permission_denied');
  }
  // A file inside is still given, so the refusals above don't come from a route that refuses
  // everything.
  expect(await inspect('README.md')).toMatchObject({ siblings: [{ name: 'landscape.png' }] });
  await daemon.stop();
});

test('lets the assistant answer when the user has no project any more', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const { projects } = await client.call('GetProjects');
  for (const { id } of listOf(projects).map(recordOf)) await client.call('RemoveProject', { id });
  const session = await client.call('CreateSession', assistant);
  const events = await chat(client, { ...session, userPrompt: 'table' });
  expect(typesOf(events)).toContain('turn_completed');
  await daemon.stop();
});

test('reads the shared folder of a project group for its members', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const assetFolder = join(daemon.dataDir, 'projects', 'shared');
  mkdirSync(assetFolder);
  writeFileSync(join(assetFolder, 'guide.md'), '# Guide');
  const { agents } = await client.getRoute('/api/agents/list');
  const { id: agentId } = recordOf(Array.isArray(agents) ? agents[0] : null);
  // The agent's id takes the place of a project id, and the path is relative to a folder that the
  // request doesn't name.
  const inspect = () =>
    client.callRoute('/api/v1/projects/resources/inspect', { projectId: agentId, path: 'guide.md' });

  // The file exists already, but the agent belongs to no group yet. The same request succeeds
  // below, after nothing but the group and the membership were added.
  await expect(inspect()).rejects.toThrow('404 not_found');
  const { id: teamId } = await client.callRoute('/api/v1/teams/create', { title: 'Paper', assetFolder });
  await client.callRoute('/api/v1/teams/member/add', { teamId, agentId, title: 'Writer' });
  expect(await inspect()).toMatchObject({ resolvedPath: join(assetFolder, 'guide.md') });
  expect(await client.call('ListProjectFiles', { projectId: agentId })).toEqual({ files: ['guide.md'] });
  await daemon.stop();
});

test('gives a conversation as a whole, or page by page', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const agent = { projectId: 'agt_editor' };
  const session = await client.call('CreateSession', agent);
  // The turns run one after another and leave a question and an answer each, which makes the six
  // messages expected below.
  for (let turn = 0; turn < 3; turn += 1) await chat(client, { ...session, userPrompt: 'table' });
  const whole = await client.call('GetSessionHistory', session);
  expect(whole).toMatchObject({ hasMore: false, messages: { length: 6 } });
  // Of six messages this gives the latest four and a cursor. The second request starts before that
  // cursor and gets the remaining two, so only the first page has more behind it.
  const newest = await client.call('GetSessionHistory', { ...session, limit: 4 });
  const rest = await client.call('GetSessionHistory', {
    ...session,
    limit: 4,
    beforeCursor: newest.nextCursor,
  });
  expect([newest.hasMore, rest.hasMore]).toEqual([true, false]);
  // Joined with the older page first, the two must give the whole conversation, without a gap or a
  // message twice.
  expect([rest.messages, newest.messages].flat()).toEqual(whole.messages);

  // Cleared, it begins anew, and what was said to an agent stays on the disk.
  await client.call('ClearSessionContext', session);
  expect(await client.call('GetSessionHistory', session)).toMatchObject({ messages: [] });
  const { sessions } = await client.call('GetSessions', agent);
  // The list doesn't show the archived conversation, so its id has to be taken from the index file
  // below.
  expect(listOf(sessions).map((each) => recordOf(each).archived)).not.toContain(true);
  const index = parseRecord(readFileSync(join(daemon.dataDir, 'stand-in/sessions.json'), 'utf8'));
  const archived = listOf(index?.sessions)
    .map(recordOf)
    .find((each) => each.archived);
  // The old messages have moved to a session with an id of its own, which can still be read like
  // any other.
  const kept = await client.call('GetSessionHistory', { sessionId: archived?.sessionId });
  expect(kept.messages).toEqual(whole.messages);
  await daemon.stop();
});
