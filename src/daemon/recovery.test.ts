import { execFileSync } from 'node:child_process';
import {
  closeSync,
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  openSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { listOf, recordOf, recordsOf } from '../shared/api/json_record';
import { DaemonClient } from './testing/daemon_client';
import { canMountDisks, startDaemon, type TestDaemon } from './testing/start_daemon';

const bundles = '/api/v1/extensions/bundles';
/**
 * The system adds random characters to the prefix, so two daemons share data just where a test
 * hands a folder on.
 */
const newFolder = () => mkdtempSync(join(tmpdir(), 'tessarin-daemon-'));

/**
 * Makes the missing folders first, so that a test can lay down state before any daemon has run
 * there. A file that exists is replaced.
 */
function write(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, text);
}

test('starts with damaged statistics, which it sets aside, and names a damaged configuration', async () => {
  const dataDir = newFolder();
  const state = join(dataDir, 'stand-in');
  const config = join(dataDir, 'plugin/datas/@tessarin.core/config.json');
  const leftover = join(state, 'histories', 'ses_1.json.4194999.tmp');
  // Cut off in the middle of a string, so parsing any of the three as JSON fails.
  for (const path of [join(state, 'usage.json'), config, leftover]) write(path, '{"half');
  // Time zones come and go with the system.
  const schedule = { id: 's', scheduleExpr: '0 9 * * *', timezone: 'Atlantis/Capital', enabled: true };
  // Nothing below asks for this schedule. It is here because nextDueTime throws for a zone that
  // Intl doesn't know, and the start must get past that.
  write(join(state, 'team_schedules.json'), JSON.stringify([schedule]));
  const earlier = { id: 'ada', model: 'stand-in/script-swift' };
  write(join(state, 'agents.json'), JSON.stringify([earlier]));

  const daemon = await startDaemon({ dataDir });
  const client = new DaemonClient(daemon);
  // The name goes on after this prefix, so the file is looked up by its beginning.
  const [keptAs = ''] = readdirSync(state).filter((name) => name.startsWith('usage.json.damaged-'));
  const { endpoint, headers } = daemon;
  const reports = await fetch(`${endpoint.daemonUrl}/api/v1/feedback/list`, { headers });
  expect(await reports.json()).toMatchObject([
    { toolName: 'usage.json', problem: expect.stringContaining(join(state, keptAs)) },
  ]);
  expect(await client.getRoute('/api/agents/get?agentId=ada')).toMatchObject({
    agent: { model: 'Scripts/script-swift' },
  });
  // Damaged statistics lead to a report, but a damaged configuration makes reading and changing
  // providers fail alike, each time with the path of the file.
  await expect(client.call('ListProviders')).rejects.toThrow(`damaged: ${config}`);
  await expect(client.call('UpsertProvider', { name: 'a' })).rejects.toThrow(`damaged: ${config}`);
  // Polled, because the leftover may still be there when the daemon begins to answer.
  await expect.poll(() => existsSync(leftover)).toBe(false);
  await daemon.stop();
});

test('keeps an extension whose update fails, and no settings of one that was removed', async () => {
  const daemon = await startDaemon({ dataDir: newFolder() });
  const client = new DaemonClient(daemon);
  const source = join(daemon.dataDir, 'source');
  const id = '@test.robots';
  const run = (name: string, input = {}) =>
    client.callRoute('/api/v1/tools/invoke', { tool: `${id}:${name}`, arguments: input });
  // Writes the version into the page as well as the manifest, so that readPage tells whose files
  // are being served. An installation takes two calls: the preview reads the source and gives the
  // id that the install needs.
  const install = async (version: string) => {
    const settings = { loadTool: `${id}:list`, saveTool: `${id}:save`, statePath: '/robots' };
    const renderers = [{ id: 'page', surface: 'webview', entry: 'page.html' }];
    write(join(source, 'manifest.json'), JSON.stringify({ id, version, settings, renderers }));
    write(join(source, 'page.html'), version);
    const { previewId } = await client.callRoute(`${bundles}/preview`, { source });
    return client.callRoute(`${bundles}/install`, { previewId });
  };
  const readPage = async () => {
    const path = `/api/v1/plugins/${encodeURIComponent(id)}/renderers/page/assets/page.html`;
    return (await fetch(daemon.endpoint.daemonUrl + path, { headers: daemon.headers })).text();
  };

  await install('1');
  // What save and list give back: a token and a hash secret go in, and flags that they exist come
  // out. toEqual is exact, so an answer that repeated the secret would fail.
  const robots = [{ id: 'r', hasToken: true, hasHashSecret: true }];
  expect(await run('save', { robots: [{ id: 'r', token: 'secret', hashSecret: 's' }] })).toEqual({ robots });
  // A pipe can't be copied, and stands for whatever else may break an installation off.
  if (process.platform !== 'win32') {
    execFileSync('mkfifo', [join(source, 'zz')]);
    await expect(install('2')).rejects.toThrow();
    // Version 1 must still be served although the manifest and page of version 2 already lie in
    // the source.
    expect(await readPage()).toBe('1');
    // The next install reads the same source folder and would fail on the pipe again.
    rmSync(join(source, 'zz'));
  }
  await install('3');
  // The update to 3 changes the page but keeps the robots that were saved under version 1.
  expect([await readPage(), await run('list')]).toEqual(['3', { robots }]);
  // The count is exact, so a folder left behind by the update that broke off would show here.
  expect(readdirSync(join(daemon.dataDir, 'stand-in/extensions'))).toHaveLength(2);

  // The same version is installed again after the removal, so an empty list can't be due to a
  // change of version: the settings went with the extension.
  await client.callRoute(`${bundles}/remove`, { bundleId: id });
  await install('3');
  expect(listOf((await run('list')).robots)).toEqual([]);
  await daemon.stop();
});

test('keeps an answer that could not be written down until it can', async () => {
  const daemon = await startDaemon({ dataDir: newFolder() });
  const client = new DaemonClient(daemon);
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  const path = join(daemon.dataDir, 'stand-in/histories', `${session.sessionId}.json`);
  // Gives the type of the last event that had one; events without a type leave it as it was. The
  // callback runs at the start of the turn, before the next event is read.
  const say = async (userPrompt: string, meanwhile = () => {}) => {
    let last: unknown;
    for await (const { eventType } of client.stream('StreamChat', {
      ...session,
      requestId: 'r',
      userPrompt,
    })) {
      if (eventType === 'turn_started') meanwhile();
      last = eventType ?? last;
    }
    return last;
  };
  // Puts a folder with something in it where the history file was, so that no file can be written
  // or moved to that path.
  const putInTheWay = () => {
    rmSync(path);
    mkdirSync(join(path, 'in the way'), { recursive: true });
  };
  expect(await say('silence 1', putInTheWay)).toBe('turn_failed');
  // As long as the first answer waits to be written, a further message is turned away instead of
  // being added after it.
  await expect(say('Refused')).rejects.toThrow('500');
  rmSync(path, { recursive: true });
  expect(await say('plan')).toBe('turn_completed');
  const { messages } = await client.call('GetSessionHistory', session);
  // Two questions with their answers make four messages. The refused one left none, and the first
  // answer counts as completed although its turn ended with turn_failed.
  expect(listOf(messages).map((message) => recordOf(message).status)).toEqual(Array(4).fill('completed'));
  await daemon.stop();
});

test('keeps data that are copied in while it runs and tells of them once, and finds its files in another home', async () => {
  const old = await startDaemon({ dataDir: newFolder() });
  const saveAgent = (daemon: TestDaemon, id: string) =>
    new DaemonClient(daemon).callRoute('/api/agents/save', { agent: { id, name: id } });
  await saveAgent(old, 'ada');
  await old.stop();
  const running = await startDaemon({ dataDir: newFolder() });
  // Replaces files beneath a daemon that is running, so its agents.json now holds ada, whom this
  // daemon has never saved.
  cpSync(old.dataDir, running.dataDir, { recursive: true });
  // Two agents and a conversation are saved after the copy, yet the list of reports below must
  // have exactly one entry.
  for (const id of ['bob', 'eve']) await saveAgent(running, id);
  await new DaemonClient(running).call('CreateSession', { projectId: '__assistant__' });
  const keptAs = join(running.dataDir, 'stand-in/agents.json.set-aside');
  // The foreign file is moved aside whole before bob is written, so ada can still be found in it.
  expect(readFileSync(keptAs, 'utf8')).toContain('"ada"');
  const { endpoint, headers } = running;
  const reports = await fetch(`${endpoint.daemonUrl}/api/v1/feedback/list`, { headers });
  expect(await reports.json()).toMatchObject([{ problem: expect.stringContaining(keptAs) }]);
  await running.stop();

  // This time the copy is made while no daemon runs, so the next one takes the files for its own.
  // The old folder is then deleted, so that a path kept from it would lead nowhere.
  cpSync(old.dataDir, running.dataDir, { recursive: true });
  rmSync(old.dataDir, { recursive: true });
  const moved = await startDaemon({ dataDir: running.dataDir });
  const client = new DaemonClient(moved);
  expect(await client.getRoute('/api/agents/get?agentId=ada')).toMatchObject({ agent: { id: 'ada' } });
  // The project was created in the old folder, but its root must now lie in the new one.
  expect(await client.call('GetProjects')).toMatchObject({
    projects: [{ rootPath: join(moved.dataDir, 'projects/default') }],
  });
  await moved.stop();
});

test('loses nothing but the conversation whose history is damaged', async () => {
  const first = await startDaemon({ dataDir: newFolder() });
  const client = new DaemonClient(first);
  const post = (action: string, request: object) => client.callRoute(`/api/v1/teams/${action}`, request);
  const { id: teamId } = await post('create', { title: 'Press', assetFolder: first.dataDir });
  const { members } = await post('member/add', { teamId, agentId: 'agt_editor' });
  const { sessionId } = await post('conversation', { teamId, memberId: recordOf(listOf(members)[0]).id });
  await first.stop();
  // Damaged after the stop, so that the first daemon can't write the file again on its way out.
  write(join(first.dataDir, 'stand-in/histories', `${sessionId}.json`), '{"half');

  const second = await startDaemon({ dataDir: first.dataDir });
  const next = new DaemonClient(second);
  // The conversation stays in the list and counts as having messages, though its history can't be
  // parsed.
  expect(await next.getRoute(`/api/v1/teams/agent_sessions?teamId=${teamId}`)).toMatchObject({
    sessions: [{ sessionId, hasMessages: true }],
  });
  expect(await next.call('GetUsageBreakdown')).toMatchObject({ storeStatus: 'ok' });
  // Just the request for this one history fails.
  await expect(next.call('GetSessionHistory', { sessionId })).rejects.toThrow('is damaged');
  await second.stop();
});

test('tells what failed before it died, and what failed with it', async () => {
  const first = await startDaemon({ dataDir: newFolder() });
  const client = new DaemonClient(first);
  const { id: teamId } = await client.callRoute('/api/v1/teams/create', { title: 'Press', assetFolder: '/' });
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  await first.stop();
  const state = join(first.dataDir, 'stand-in');
  // Replaces a state file with what a daemon would leave if it died at that moment.
  const leave = (name: string, content: unknown) => write(join(state, name), JSON.stringify(content));
  const job = { id: 's', teamId, scheduleExpr: '0 9 * * *', timezone: 'UTC', enabled: true };
  // Both the schedule and its run say running, but the daemon that starts next has no such run in
  // hand.
  leave('team_schedules.json', [{ ...job, lastRunAtMs: 1, lastRunStatus: 'running' }]);
  leave('team_schedule_runs.json', [{ id: 'r', scheduleId: 's', status: 'running', startedAtMs: 1 }]);
  const items = [
    { queueItemId: 'q', status: 'pending', position: 1, content: 'And then?', attachmentIds: [] },
  ];
  leave('queues.json', { queues: [{ ...session, items, frozen: true, frozenReason: 'turn_failed' }] });

  const second = await startDaemon({ dataDir: first.dataDir });
  const next = new DaemonClient(second);
  const read = (path: string) => next.getRoute(`/api/v1/teams/schedules${path}`);
  // What was running is told as failed, while the queue stays frozen for the reason it had before.
  expect([
    await read(`?teamId=${teamId}`),
    await read(`/runs?teamId=${teamId}&scheduleId=s`),
    await next.call('GetQueueState', session),
  ]).toMatchObject([
    { schedules: [{ lastRunStatus: 'failed' }] },
    { runs: [{ status: 'failed' }] },
    { frozen: true, frozenReason: 'turn_failed' },
  ]);
  await second.stop();
});

/** Reads a turn to its end, and does something once it has begun. */
async function say(client: DaemonClient, request: object, meanwhile?: () => unknown): Promise<void> {
  // The request is spread last, so it may bring a requestId of its own. Awaiting the callback
  // holds back the reading of further events until it is done.
  for await (const { eventType } of client.stream('StreamChat', { requestId: 'r', ...request })) {
    if (eventType === 'turn_started') await meanwhile?.();
  }
}

/**
 * Leaves no room for even one byte. Blocks of 1 MiB are written until one fails, then blocks of
 * half that size, and so on down to 1 byte; half of 1 rounds down to 0, which ends the loop. The
 * file has to be removed to make room again.
 */
function fill(disk: string): void {
  const filler = openSync(join(disk, 'filler'), 'w');
  for (let size = 2 ** 20; size >= 1; size = Math.floor(size / 2)) {
    try {
      for (;;) writeSync(filler, Buffer.alloc(size));
    } catch {
      // Full, but for less than that.
    }
  }
  closeSync(filler);
}

test.runIf(canMountDisks())('refuses what a full disk can’t take, and keeps all the rest', async () => {
  const daemon = await startDaemon({ diskSize: '4m' });
  // The root of the process shows the file system as the daemon sees it, with its mounted disk.
  // The path lasts only as long as the process does.
  const disk = `/proc/${daemon.pid}/root${daemon.dataDir}`;
  const client = new DaemonClient(daemon);
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  const say = async (userPrompt: string) => {
    for await (const _event of client.stream('StreamChat', { ...session, requestId: 'r', userPrompt })) {
      // To its end.
    }
  };
  // The contents of the user's messages in order, without the answers. Another client can be
  // passed to put the same question to a second daemon.
  const asked = async (from = client) => {
    const { messages } = await from.call('GetSessionHistory', session);
    return recordsOf(messages).flatMap(({ role, content }) => (role === 'user' ? content : []));
  };
  const long = `plan ${'x'.repeat(30_000)}`;
  for (const text of [long, 'plan 1']) await say(text);

  fill(disk);
  // There may be room for a line or two in what is taken already.
  const kept = [long, 'plan 1'];
  // Two messages are kept already, so if all three attempts went through there would be five.
  // Fewer than five proves that at least one was refused.
  for (let count = 0; count < 3; count += 1) {
    const text = `plan ${'y'.repeat(3000)}`;
    const isKept = await say(text).then(
      () => true,
      () => false,
    );
    if (isKept) kept.push(text);
  }
  expect(kept.length).toBeLessThan(5);
  // What the history shows must match what was accepted: no refused message appears, and no
  // accepted one is missing.
  expect(await asked()).toEqual(kept);
  const crashed = newFolder();
  // Taken while the disk is still full, this copy is what a crash at that moment would leave
  // behind.
  cpSync(disk, crashed, { recursive: true, filter: (path) => !path.endsWith('filler') });

  rmSync(join(disk, 'filler'));
  await say('plan 2');
  expect(await asked()).toEqual([...kept, 'plan 2']);
  await daemon.kill();
  const next = await startDaemon({ dataDir: crashed });
  // The copy was made before plan 2 was said, so it holds exactly what had been accepted by then.
  expect(await asked(new DaemonClient(next))).toEqual(kept);
  await next.stop();
});

test.runIf(canMountDisks())(
  'writes down what the user has said into an answer as soon as there is room',
  async () => {
    const daemon = await startDaemon({ diskSize: '4m' });
    const disk = `/proc/${daemon.pid}/root${daemon.dataDir}`;
    const client = new DaemonClient(daemon);
    const [session, other] = await Promise.all(
      [0, 1].map(() => client.call('CreateSession', { projectId: '__assistant__' })),
    );
    // Looks at the file itself, since the daemon's answer would also include what it holds in
    // memory alone.
    const isQueued = () => readFileSync(join(disk, 'stand-in/queues.json'), 'utf8').includes('And then?');
    // The order counts: the text is accepted while there is room, the disk fills, and then the
    // stop moves the text to the queue, which can't be written.
    await say(client, { ...session, userPrompt: 'silence 30' }, async () => {
      await client.call('SteerChat', { ...session, steerContent: 'And then?' });
      fill(disk);
      await client.call('StopChat', session);
    });
    expect(await client.call('GetQueueState', session)).toMatchObject({ items: [{ content: 'And then?' }] });
    expect(existsSync(join(disk, 'stand-in/queues.json'))).toBe(false);
    rmSync(join(disk, 'filler'));
    // A turn in the other conversation is enough to get the waiting queue written.
    await say(client, { ...other, userPrompt: 'table' });
    expect(isQueued()).toBe(true);
    await daemon.stop();
  },
);

test.runIf(canMountDisks())(
  'takes over what a crash cut off once there is room, before anything else is said',
  async () => {
    const first = await startDaemon({ dataDir: newFolder() });
    const client = new DaemonClient(first);
    const session = await client.call('CreateSession', { projectId: '__assistant__' });
    const unfinished = join(first.dataDir, 'stand-in/unfinished', `${session.sessionId}.json`);
    const isKept = () => existsSync(unfinished) && readFileSync(unfinished, 'utf8').includes('silence.');
    const asked = { ...session, userPrompt: 'long-answer 20000 silence 30' };
    // The kill breaks this stream off. The catch is attached at once, so the failure can't surface
    // as an unhandled rejection before it is awaited.
    const reading = say(client, asked).catch(() => undefined);
    // Waits until this much of the answer is on disk; a kill before that would leave nothing to
    // take over.
    await expect.poll(isKept, { timeout: 8000 }).toBe(true);
    await client.call('SteerChat', { ...session, steerContent: 'And then?' });
    await first.kill();
    await reading;
    // Nor is there room for the end of a run that it has cut off.
    const run = { id: 'r', jobId: 's', status: 'running', startedAtMs: 1, summary: 'x'.repeat(100_000) };
    write(join(first.dataDir, 'stand-in/team_schedule_runs.json'), JSON.stringify([run]));

    const second = await startDaemon({ dataDir: first.dataDir, diskSize: '8m', diskRoom: '48K' });
    const next = new DaemonClient(second);
    const shown = async () =>
      recordsOf((await next.call('GetSessionHistory', session)).messages).map(({ status }) => status);
    // Until there is room, just the question is shown, not the answer that was cut off.
    expect(await shown()).toEqual(['completed']);
    await expect(say(next, { ...session, userPrompt: 'table' })).rejects.toThrow('ENOSPC');
    rmSync(`/proc/${second.pid}/root${second.dataDir}/filler`);
    await say(next, { ...session, userPrompt: 'table' });
    // The first question, its answer that was cut off, then the new question and its answer.
    expect(await shown()).toEqual(['completed', 'failed', 'completed', 'completed']);
    expect(await next.call('GetQueueState', session)).toMatchObject({ items: [{ content: 'And then?' }] });
    await second.stop();
  },
);
