/*
 * Checks that talk with a model of about 4,096 tokens goes on when memories, messages, files or
 * tool results would overflow it. Some tests run a daemon against a scripted model service: they
 * register a provider, send turns or a team message, then look at the events and at the requests
 * that the service received. The others call leastTokens, fitMaterial and fitSteps directly. One
 * daemon and client serve them all, so agents and providers need names of their own, and started
 * services go into `endings`, to be stopped after the last test.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type JsonRecord, listOf, recordOf, recordsOf, textOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { SERVICE_KEY, startModelService } from '../testing/model_service';
import { startDaemon, type TestDaemon } from '../testing/start_daemon';
import { leastTokens } from './least_tokens';
import { fitMaterial } from './reflection_material';
import { fitSteps } from './steps_so_far';

/** About what a window of 4,096 tokens holds. */
const MOST_CHARACTERS = 4096 * 4;

let daemon: TestDaemon;
let client: DaemonClient;
const endings: (() => unknown)[] = [];

beforeAll(async () => {
  daemon = await startDaemon();
  client = new DaemonClient(daemon);
});
afterAll(() => Promise.all([daemon.stop(), ...endings.map((end) => end())]));

/**
 * Runs one turn and gathers its whole stream. The outcome is the second to last event: the tests
 * find `turn_completed` or the error there, with one more event after it.
 */
async function chat(session: JsonRecord, providerName: string, userPrompt: string) {
  const events: JsonRecord[] = [];
  const request = { ...session, providerName, modelId: 'steady', requestId: 'request', userPrompt };
  for await (const event of client.stream('StreamChat', request)) events.push(event);
  return { end: events.at(-2), events };
}

const memoriesOf = async (agentId: string) =>
  listOf((await client.getRoute(`/api/agents/memory?agentId=${agentId}`)).items).map(recordOf);

test.each([
  ['tells its size', { maxContextTokens: 4096 }],
  ['only refuses', {}],
])('an agent with many memories talks on with a small model whose service %s', async (name, model) => {
  // The query is in capitals and the memory in small letters, so the search has to ignore case.
  // The service makes this call only while the user's request is the last message; once a tool
  // result follows, it answers in words and the turn can end.
  const lookUp = { name: 'agent_memory_list', arguments: { query: 'MARZIPAN' } };
  const service = await startModelService(
    (body) =>
      /Look it up"/.test(JSON.stringify(listOf(body.messages).at(-1)))
        ? { text: '', calls: [lookUp] }
        : { text: `Yes. ${'And-so-on,-'.repeat(40)}` },
    {
      // The refusal names no number, so where the settings give no size either, the daemon has to
      // find one that fits by sending less.
      refuse: (body) =>
        JSON.stringify([body.messages, body.tools]).length > MOST_CHARACTERS
          ? 'The prompt is greater than the context length.'
          : null,
    },
  );
  endings.push(() => service.stop());
  const modelObjects = [{ id: 'steady', ...model }];
  const provider = { name, baseUrl: service.baseUrl, key: SERVICE_KEY, models: ['steady'], modelObjects };
  await client.call('UpsertProvider', { ...provider, protocols: ['openai-compatible'] });
  // Counting the keys keeps the two cases apart: agt_1 where the size is told, agt_0 where it
  // isn't.
  const agentId = `agt_${Object.keys(model).length}`;
  await client.callRoute('/api/agents/save', { agent: { id: agentId, name: 'Ada' } });
  for (let number = 0; number < 100; number += 1) {
    const about = number === 40 ? 'The user is fond of marzipan' : `On day ${number} the user wrote a letter`;
    const memory = { agentId, tier: 'semantic', content: `${about}, and said so again a few days later.` };
    await client.callRoute('/api/agents/memory/save', memory);
  }

  const session = await client.callRoute('/api/agents/session', { agentId });
  // Each turn adds about 500 characters of question and 445 of answer, some 11,000 after twelve.
  // With about 7,000 for the hundred memories that is more than the 16,384 allowed, so something
  // has to give way.
  for (let turn = 0; turn < 12; turn += 1) {
    const { end } = await chat(session, name, `${turn}. ${'What do you think of it? '.repeat(20)}`);
    expect(end).toMatchObject({ eventType: 'turn_completed' });
  }
  // A count of 12 picks the memories recalled in all twelve turns, which is why this is read
  // before the next turn is sent.
  const recalled = (await memoriesOf(agentId)).filter(({ recallCount }) => recallCount === 12);
  expect(recalled.length).toBeGreaterThan(3);
  expect(recalled.at(-1)).toMatchObject({ content: expect.stringContaining('day 99') });

  // What its instructions have no room for it finds all the same.
  const { events } = await chat(session, name, 'Look it up');
  const found = events.find(({ eventType }) => eventType === 'tool_result');
  expect(JSON.stringify(found)).toContain('fond of marzipan');

  // These 44,000 characters are too many by themselves, so leaving out older turns can't help. The
  // turn after it shows that the session is still usable.
  const { end } = await chat(session, name, 'Read this. '.repeat(4000));
  expect(textOf(recordOf(end), 'error')).toContain('The message itself is too long for the model');
  expect((await chat(session, name, 'Then not.')).end).toMatchObject({ eventType: 'turn_completed' });
});

test('a model nearby is asked for its room before a long file, a long paste or long results fill it', async () => {
  let notes = 0;
  let session: JsonRecord = {};
  const service = await startModelService(
    (body) => {
      // This comes before the counting, so that a request for a summary which quotes "Remember it"
      // doesn't raise `notes`.
      if (JSON.stringify(body.messages).includes('Write the summary'))
        return { text: 'And-so-on-and-so-on-and-so-on. '.repeat(3000) };
      notes += JSON.stringify(body.messages).includes('Remember it') ? 1 : 0;
      // Requests one to seven get a call with about 2,000 characters of arguments, and the eighth
      // gets none. The calls of this single turn thus come to some 14,000 characters, nearly the
      // whole window.
      const note = { tier: 'semantic', content: `${notes} ${'A line to remember. '.repeat(100)}` };
      const calls = [{ name: 'agent_memory_save', arguments: note }];
      return notes > 0 && notes < 8 ? { text: '', calls } : undefined;
    },
    { runsWith: 4096 },
  );
  endings.push(() => service.stop());
  // No `modelObjects` are given, so the settings say nothing of the size and it has to come from
  // the service.
  const add = (name: string) =>
    client.call('UpsertProvider', {
      name,
      baseUrl: service.baseUrl,
      key: SERVICE_KEY,
      models: ['steady'],
      protocols: ['openai-compatible'],
    });
  await client.callRoute('/api/agents/save', { agent: { id: 'agt_room', name: 'Ada' } });
  const folder = join(daemon.dataDir, 'agents', 'agt_room');
  mkdirSync(folder, { recursive: true });
  // The first file has 30,000 characters, more than the window holds; the second has about 8,000
  // and must arrive whole, up to its last words.
  writeFileSync(join(folder, 'notes.txt'), 'Some words to read. '.repeat(1500));
  writeFileSync(join(folder, 'short.txt'), `${'Some words to read. '.repeat(400)}The end of it.`);
  for (const [name, text, expected] of [
    ['Read', 'What stands in @notes.txt', 'the model was given only its beginning'],
    ['Fits', 'What stands in @short.txt', 'turn_completed'],
    ['Paste', `Why?\n${'An error came up. '.repeat(1500)}`, 'The message itself is too long for the model'],
    ['Rules', `Why?\n${`${'='.repeat(70)}\n`.repeat(60)}`, 'turn_completed'],
    ['Calls', 'Remember it', 'turn_completed'],
  ] as const) {
    // Under each name the model is a new one.
    await add(name);
    // A new session keeps earlier cases out of the prompt. The last one, with the calls, is kept
    // for the summary below.
    session = await client.callRoute('/api/agents/session', { agentId: 'agt_room' });
    const { events, end } = await chat(session, name, text);
    const failures = events.filter(({ isError }) => isError).map(({ toolResult }) => toolResult);
    // A refusal may stand in a failed tool result or in the end of the turn, so both are searched
    // as one text.
    expect([...failures, end?.error ?? end?.eventType].join()).toContain(expected);
  }
  expect(notes).toBe(8);
  expect(JSON.stringify(service.requests.map(({ body }) => body.messages))).toContain('The end of it.');
  // Measured before the summary is asked for. Staying under the limit shows that requests were
  // made to fit before they were sent, not after a refusal.
  const sizes = service.requests.map(({ body }) => JSON.stringify([body.messages, body.tools]).length);
  expect(Math.max(...sizes)).toBeLessThan(MOST_CHARACTERS);

  // Nor does it write summaries without an end.
  const { summary } = await client.callRoute('/api/v1/sessions/compact', session);
  expect(summary).toMatch(/^(And-so-on-and-so-on-and-so-on\. )+.*\n\[Here the summary breaks off/);
  // The service would write 93,000 characters for each summary, so both requests for one have to
  // be broken off.
  expect(service.requests.slice(-2).map(({ wasStopped }) => wasStopped)).toEqual([true, true]);
});

test.each([
  ['a ruled line', `${'-'.repeat(2000)}\n`, 1],
  // What models really read of it: 那么 · 我们 · 先 · 看 · 日志 · 。
  ['Chinese', '那么我们先看日志。', 6],
  ['code', 'window.open(path, name);', 7],
])('what a model has surely no room for is counted low: %s', (_what, text, real) => {
  // The estimate may be too low, but not by half or more, and never too high, or texts that fit
  // would be turned away. For the code with its 7 tokens, 4 to 7 would pass.
  expect(leastTokens(text)).toBeGreaterThan(real / 2);
  expect(leastTokens(text)).toBeLessThanOrEqual(real);
});

test('a member of a group reads of long duties what a small model had no room for', async () => {
  const end = 'Above all, water the marzipan.';
  const service = await startModelService((body) => {
    // A tool message means that the list has been read. Without this check the service would call
    // the tool again with every request.
    const hasAsked = listOf(body.messages).some((message) => recordOf(message).role === 'tool');
    const calls = hasAsked ? [] : [{ name: 'team_member_list', arguments: { agentId: 'eve' } }];
    return { text: 'Well.', calls };
  });
  endings.push(() => service.stop());
  const modelObjects = [{ id: 'steady', maxContextTokens: 4096 }];
  const provider = {
    name: 'Small',
    baseUrl: service.baseUrl,
    key: SERVICE_KEY,
    models: ['steady'],
    modelObjects,
  };
  await client.call('UpsertProvider', { ...provider, protocols: ['openai-compatible'] });
  await client.callRoute('/api/agents/save', { agent: { id: 'eve', name: 'Eve', model: 'Small/steady' } });
  const post = (action: string, request: object) => client.callRoute(`/api/v1/teams/${action}`, request);
  const { id: teamId } = await post('create', { title: 'Press', assetFolder: daemon.dataDir });
  const duty = { title: 'Gardener', description: `${'Rake the leaves. '.repeat(300)}${end}` };
  const { members } = await post('member/add', { teamId, agentId: 'eve', ...duty });
  const memberId = recordOf(listOf(members)[0]).id;
  await post('message', { teamId, memberId, message: 'Hello', mode: 'queue' });

  // The first request is answered with the call, and the second carries its result. The sentence
  // at the very end of the 5,100 characters of duties may appear only in the second.
  await expect.poll(() => service.requests.length, { timeout: 10_000 }).toBe(2);
  const [first, second] = service.requests.map(({ body }) => JSON.stringify(body.messages));
  expect(first).not.toContain(end);
  expect(second).toContain(end);
});

test('an instruction to look back keeps the latest of its material, and of long texts the beginning', () => {
  const instruction = '复盘近期工作：记下经历。\n';
  const fit = (texts: readonly string[], mostTokens: number) => {
    const material = JSON.stringify(texts.map((text) => ({ role: 'user', text })));
    const fitted = fitMaterial(instruction + material, mostTokens);
    expect(fitted.startsWith(instruction)).toBe(true);
    // Parsing proves that the shortened material is still valid JSON and not a string cut off
    // anywhere.
    return recordsOf(JSON.parse(fitted.slice(instruction.length))).map(({ text }) => text);
  };
  const short = [...Array(8)].map((_, number) => `${number}`.padEnd(100, '.'));
  expect(fit(short, 1000)).toEqual(short);
  // Of the texts 0 to 7, the room suffices for 4 to 7, which stay whole and in order.
  expect(fit(short, 150)).toEqual(short.slice(-4));
  expect(fit(['What then?', '那么，'.repeat(600)], 150)).toEqual([
    'What then?',
    expect.stringMatching(/^那么，.*…$/),
  ]);
  // This opens much like the instruction but has no JSON material after it, so it comes back
  // unchanged, however little room there is.
  const own = `复盘近期工作，列出三点${'。'.repeat(1000)}`;
  expect(fitMaterial(own, 150)).toBe(own);
});

test('long results are cut to what there is room for, and the first calls go', () => {
  const step = (toolCallId: string, value: string) => [
    {
      role: 'assistant' as const,
      content: [
        { type: 'tool-call' as const, toolCallId, toolName: 'read', input: { path: 'x'.repeat(200) } },
      ],
    },
    {
      role: 'tool' as const,
      content: [
        {
          type: 'tool-result' as const,
          toolCallId,
          toolName: 'read',
          output: { type: 'text' as const, value },
        },
      ],
    },
  ];
  const steps = [...step('a', 'short'), ...step('b', 'short'), ...step('c', 'long '.repeat(500))];
  // `toBe` asks for the very same array: where everything fits, nothing is copied.
  expect(fitSteps(steps, 2000)).toBe(steps);
  const fitted = fitSteps(steps, 500);
  // Call and result of `a` go together, so that no result is left without its call. Items 2 to 4
  // stay as they are, and only the result of `c`, 2,500 characters long, is cut and marked.
  expect(fitted).toEqual([
    ...steps.slice(2, 5),
    expect.objectContaining({
      content: [
        expect.objectContaining({
          output: { type: 'text', value: expect.stringMatching(/^(long )+.*\n\[The rest had no room/s) },
        }),
      ],
    }),
  ]);
});
