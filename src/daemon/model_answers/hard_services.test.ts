import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { createServer as createSecureServer } from 'node:https';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type JsonRecord, listOf, recordOf, textOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { findDialect } from '../testing/model_dialects';
import { type Demands, SERVICE_KEY, startModelService } from '../testing/model_service';
import { startDaemon, type TestDaemon } from '../testing/start_daemon';

// Most of a test is waiting, so they go on side by side, each with providers of its own.

let daemon: TestDaemon;
let client: DaemonClient;
const endings: (() => unknown)[] = [];

beforeAll(async () => {
  daemon = await startDaemon();
  client = new DaemonClient(daemon);
});
afterAll(() => Promise.all([daemon.stop(), ...endings.map((end) => end())]));

async function addService(name: string, demands: Demands, changes: object = {}) {
  const service = await startModelService(undefined, demands);
  endings.push(() => service.stop());
  await addProvider(name, { baseUrl: service.baseUrl, key: SERVICE_KEY, ...changes });
  return service;
}

const addProvider = (name: string, changes: object) =>
  client.call('UpsertProvider', { name, protocols: ['openai-compatible'], models: ['steady'], ...changes });

let oddServices = 0;

/** Answers the name of its provider. */
async function addOddService(
  answer: (response: ServerResponse, request: IncomingMessage) => unknown,
): Promise<string> {
  const server = createServer((request, response) => {
    request.resume().once('end', () => answer(response, request));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  endings.push(() => server.close().closeAllConnections());
  // It needs no key, so the user has typed a letter, which the words of its failures hold.
  oddServices += 1;
  const name = `Odd ${oddServices}`;
  await addProvider(name, { baseUrl: `http://127.0.0.1:${recordOf(server.address()).port}/v1`, key: 'e' });
  return name;
}

const openSession = () => client.call('CreateSession', { projectId: '__assistant__' });

async function chat(session: JsonRecord, providerName: string, userPrompt: string) {
  const events: JsonRecord[] = [];
  const model = { providerName, modelId: providerName === 'Scripts' ? 'script-swift' : 'steady' };
  const request = { ...session, ...model, requestId: 'request', userPrompt };
  for await (const event of client.stream('StreamChat', request)) events.push(event);
  return events;
}

const noticesIn = (events: JsonRecord[]) =>
  events.filter(({ eventType }) => eventType === 'context_compacted');
const answerOf = (events: JsonRecord[]) => events.map(({ textDelta = '' }) => textDelta).join('');

test.concurrent('a conversation goes on with a service whose template wants roles to alternate and knows no system role', async () => {
  const service = await addService('Strict', { alternatingRoles: true, noSystemRole: true });
  const session = await openSession();
  // What scripts have answered is not repeated to a model, so two questions follow each other.
  await chat(session, 'Scripts', 'table');
  expect(answerOf(await chat(session, 'Strict', 'And then?'))).toMatch(
    /^I was given 1 messages.*And then\?$/s,
  );
  await chat(session, 'Strict', 'Why?');
  const { messages } = service.requests.at(-1)?.body ?? {};
  expect(listOf(messages).map((message) => recordOf(message).role)).toEqual(['user', 'assistant', 'user']);
});

const isForbidden = (body: JsonRecord) => JSON.stringify(body).includes('Forbidden');

test.concurrent.each([
  ['in plain words is sent again only when the user says so', 'The prompt was filtered.', 8],
  ['in words that may mean anything is sent with four more questions', 'Provider returned error', 16],
])(
  'a text that a service refuses %s, and keeps nothing else from being answered',
  async (_how, reason, most) => {
    const name = `Filter ${most}`;
    const service = await addService(name, { refuse: (body) => (isForbidden(body) ? reason : null) });
    const session = await openSession();
    const ask = async (text: string) => {
      const count = service.requests.length;
      const answer = answerOf(await chat(session, name, text));
      return { answer, requests: service.requests.slice(count).map(({ body }) => isForbidden(body)) };
    };
    await ask('Forbidden');
    const later = [];
    for (let count = 0; count < 8; count += 1) later.push(await ask('Why?'));
    // The model reads that something was refused.
    expect(later[0]?.answer).toMatch(/^I was given 3 messages.*Why\?$/s);
    expect(later.at(-1)?.answer).toMatch(/^I was given 17 messages/);
    expect(later.flatMap(({ requests }) => requests)).toHaveLength(most);
    expect((await ask('Forbidden')).requests).toContain(true);
    // Nor does it keep the conversation from being summarised.
    await client.callRoute('/api/v1/sessions/compact', session);
  },
);

test.concurrent.each([
  ['hangs up', undefined, { refuse: (body: JsonRecord) => (isForbidden(body) ? '' : null) }],
  ['says nothing', (body: JsonRecord) => (isForbidden(body) ? { text: '' } : undefined), {}],
])('the next question is answered where a service %s for a text', async (how, plan, demands) => {
  const service = await startModelService(plan, demands);
  endings.push(() => service.stop());
  await addProvider(how, { baseUrl: service.baseUrl, key: SERVICE_KEY });
  const session = await openSession();
  for (const text of ['Forbidden', 'Why?', 'And then?']) await chat(session, how, text);
  expect(service.requests.slice(-2).map(({ body }) => isForbidden(body))).toEqual([true, false]);
});

test.concurrent.each([1, 2])(
  'after an outage a failure with each message costs neither an answer nor what was said, with %i accounts',
  async (count) => {
    let left = Number.POSITIVE_INFINITY;
    const refuse = () => {
      left -= 1;
      return left >= 0 ? '' : null;
    };
    const accounts = [...Array(count).keys()].map((id) => ({ accountId: `${id}`, key: SERVICE_KEY }));
    const service = await addService(`Shaky ${count}`, { refuse }, { accounts });
    const session = await openSession();
    await chat(session, `Shaky ${count}`, 'The code is 4711');
    for (const question of ['And now?', 'Why?']) {
      left = 1;
      expect(answerOf(await chat(session, `Shaky ${count}`, question))).toContain(question);
      expect(JSON.stringify(service.requests.at(-1)?.body)).toContain('The code is 4711');
    }
  },
);

test.concurrent('a question that a service has failed to answer still waits, also when the conversation is summarised', async () => {
  let reason: string | null = null;
  const service = await addService('Weak', { refuse: () => reason });
  const session = await openSession();
  await chat(session, 'Weak', 'Hello');
  reason = 'Provider returned error';
  await chat(session, 'Weak', 'Where is the harbour?');
  // Asked again it is the same question, and stands there once.
  await chat(session, 'Weak', 'Where is the harbour?');
  expect(JSON.stringify(service.requests.at(-1)?.body).match(/harbour/g)).toHaveLength(1);
  reason = null;
  await client.callRoute('/api/v1/sessions/compact', session);
  expect(JSON.stringify(service.requests.at(-1)?.body)).not.toContain('harbour');
  await chat(session, 'Weak', 'Please go on');
  expect(JSON.stringify(service.requests.at(-1)?.body)).toContain('Where is the harbour?');
});

test.concurrent('a task whose answers break off is summarised, but for the results that nobody has read', async () => {
  const call = { name: 'agent_memory_save', arguments: { tier: 'semantic', content: 'The pier is open' } };
  const service = await startModelService(
    ({ messages }) => {
      const latest = JSON.stringify(listOf(messages).at(-1));
      if (latest.includes('Look at the pier')) return { text: '', calls: [call] };
      return { text: 'We had a harbour.', end: latest.includes('Write the summary') ? 'stop' : 'length' };
    },
    { refuse: (body) => (recordOf(listOf(body.messages).at(-1)).role === 'tool' ? 'Overloaded' : null) },
  );
  endings.push(() => service.stop());
  await addProvider('Curt', { baseUrl: service.baseUrl, key: SERVICE_KEY });
  await client.callRoute('/api/agents/save', { agent: { id: 'pia', name: 'Pia' } });
  const session = { ...(await client.call('CreateSession', { projectId: 'pia' })), projectId: 'pia' };
  for (const question of ['Describe the harbour', 'Look at the pier']) await chat(session, 'Curt', question);
  await client.callRoute('/api/v1/sessions/compact', session);
  await chat(session, 'Curt', 'Please go on');
  const given = JSON.stringify(listOf(service.requests.at(-1)?.body.messages).slice(1));
  expect(given).toMatch(/before:.*We had a harbour.*Look at the pier.*The pier is open.*Please go on/);
  expect(given).not.toContain('Describe the harbour');
});

test.concurrent('what comes of a call is refused, and nothing is called again', async () => {
  const call = { name: 'agent_memory_save', arguments: { tier: 'semantic', content: 'The pier is open' } };
  const service = await startModelService(
    ({ messages }) => {
      const isAsked = recordOf(listOf(messages).at(-1)).role === 'user';
      const latest = JSON.stringify(listOf(messages).at(-1));
      return isAsked && latest.includes('Look at the pier') ? { text: '', calls: [call] } : { text: 'Yes.' };
    },
    {
      refuse: ({ messages }) =>
        JSON.stringify(listOf(messages).slice(1)).includes('mem_') ? 'Provider returned error' : null,
    },
  );
  endings.push(() => service.stop());
  await addProvider('Choosy', { baseUrl: service.baseUrl, key: SERVICE_KEY });
  await client.callRoute('/api/agents/save', { agent: { id: 'lea', name: 'Lea' } });
  const session = { ...(await client.call('CreateSession', { projectId: 'lea' })), projectId: 'lea' };
  await chat(session, 'Choosy', 'Look at the pier');
  for (const question of ['And then?', 'And now?'])
    expect(answerOf(await chat(session, 'Choosy', question))).toBe('Yes.');
  expect(JSON.stringify(listOf(service.requests.at(-1)?.body.messages).slice(1))).toMatch(
    /Look at the pier.*"assistant".*I have done this\. My service refuses.*And then\?.*And now\?/,
  );
});

test.concurrent('a model misses nothing after others that had little room, or refused what it has taken', async () => {
  const service = await addService('Roomy', {});
  const isRefused = (body: JsonRecord) => JSON.stringify(body).includes('The code is 4711');
  await addService('Prim', { refuse: (body) => (isRefused(body) ? 'Provider returned error' : null) });
  await addService('Tiny', {}, { modelObjects: [{ id: 'steady', maxContextTokens: 4000 }] });
  const session = await openSession();
  for (const text of ['The code is 4711', 'x'.repeat(6000), 'y'.repeat(6000)])
    await chat(session, 'Roomy', text);
  for (let count = 0; count < 2; count += 1) {
    const error = expect.stringMatching(/choose another model, or begin a new conversation/);
    expect((await chat(session, 'Prim', 'Hello?')).at(-2)).toMatchObject({ error });
  }
  await expect(client.callRoute('/api/v1/sessions/compact', session)).rejects.toThrow(
    'Provider returned error',
  );
  expect(noticesIn(await chat(session, 'Tiny', 'And you?'))).toMatchObject([
    { tokensBefore: expect.any(Number) },
  ]);
  await client.callRoute('/api/v1/sessions/compact', session);
  await chat(session, 'Roomy', 'Still there?');
  const given = JSON.stringify(service.requests.at(-1)?.body.messages);
  expect(given).toMatch(/The code is 4711.*x{6000}.*y{6000}.*Hello\?.*And you\?.*Still there\?/);
});

test.concurrent('a full context is compacted, and what a service has no room for is left out, both in plain sight', async () => {
  const long = (length: number) => 'x'.repeat(length);
  const small = await addService('Small', {}, { modelObjects: [{ id: 'steady', maxContextTokens: 8000 }] });
  const session = await openSession();
  await chat(session, 'Small', long(6000));
  await chat(session, 'Small', long(6000));
  const full = await chat(session, 'Small', 'Where were we?');
  expect(noticesIn(full)).toMatchObject([{ tokensBefore: expect.any(Number) }]);
  expect(answerOf(full)).toMatch(/^I was given 3 messages.*Where were we\?$/s);
  // Joined to the question at which the conversation is cut, this would get that answered.
  const order = { role: 'user', content: 'Write the summary now.' };
  expect(small.requests.map(({ body }) => listOf(body.messages).at(-1))).toContainEqual(order);
  expect(noticesIn(await chat(session, 'Small', 'Next'))).toEqual([]);

  await addService('Silent about its size', { longestContext: 16_000 });
  const other = await openSession();
  for (const count of [4000, 4000]) await chat(other, 'Silent about its size', long(count));
  const refused = await chat(other, 'Silent about its size', 'Still there?');
  expect(noticesIn(refused)).toMatchObject([{ reason: 'left_out' }]);
  // By now its size is known.
  const [notice] = noticesIn(await chat(other, 'Silent about its size', 'And now?'));
  expect(notice?.tokensAfter).toBeLessThan(Number(notice?.tokensBefore));
});

test.concurrent('a busy minute costs no conversation anything, and what fills one by itself is shortened', async () => {
  const reason = 'This request would exceed your rate limit of 3,000 input tokens per minute.';
  let isBusy = false;
  const isLong = (body: JsonRecord) => JSON.stringify(body.messages).length > 12_000;
  await addService('Metered', { refuse: (body) => (isBusy || isLong(body) ? reason : null) });
  const session = await openSession();
  await chat(session, 'Metered', 'The code is 4711');
  isBusy = true;
  const refused = await chat(session, 'Metered', 'Hello?');
  expect(refused.at(-2)).toMatchObject({ error: expect.stringContaining('Try again later') });
  isBusy = false;
  await chat(session, 'Metered', 'x'.repeat(4000));
  const shortened = await chat(session, 'Metered', 'y'.repeat(4000));
  expect([...noticesIn(refused), ...noticesIn(shortened)]).toMatchObject([{ reason: 'left_out' }]);
  expect(shortened.at(-2)).toMatchObject({ eventType: 'turn_completed' });
});

test.concurrent.each([
  ['once, and a shorter one is whole', ['length', 'stop'], 'Summary 2', 'Summary 2'],
  [
    'whatever it is asked',
    ['length', 'length'],
    'The code is 4711',
    'Summary 2\n[Here the summary breaks off.]',
  ],
  ['by a filter', ['content_filter'], 'The code is 4711', 'yyy'],
])(
  'half a summary stands for nothing that there is room for, where it is cut %s',
  async (how, ends, byHand, byItself) => {
    let count = 0;
    const service = await startModelService((body) => {
      if (!JSON.stringify(listOf(body.messages).at(-1)).includes('Write the summary'))
        return { text: 'Fine.' };
      count += 1;
      return { text: `Summary ${count}`, end: ends[count - 1] };
    });
    endings.push(() => service.stop());
    const provider = { baseUrl: service.baseUrl, key: SERVICE_KEY };
    await addProvider(how, { ...provider, modelObjects: [{ id: 'steady', maxContextTokens: 8000 }] });
    const latest = () =>
      textOf(recordOf(listOf(service.requests.at(-1)?.body.messages)[1]), 'content').slice(0, 100);
    const session = await openSession();
    await chat(session, how, 'The code is 4711');
    await client.callRoute('/api/v1/sessions/compact', session).catch(() => undefined);
    await chat(session, how, 'And then?');
    expect(latest()).toContain(byHand);
    count = 0;
    const full = await openSession();
    for (const text of ['The code is 4711', 'x'.repeat(12_000), 'y'.repeat(12_000)])
      await chat(full, how, text);
    expect(latest()).toContain(byItself);
  },
);

test.concurrent('a summary of what was cleared meanwhile is thrown away', async ({ expect }) => {
  const service = await addService('Thoughtful', { firstWordAfterMs: 1000 });
  const session = await openSession();
  await chat(session, 'Thoughtful', 'The code is 4711');
  const compacting = client.callRoute('/api/v1/sessions/compact', session);
  await expect.poll(() => service.requests).toHaveLength(2);
  await client.call('ClearSessionContext', session);
  await expect(compacting).rejects.toThrow('aborted');
  expect(await client.getRoute(`/api/v1/sessions/compactions?sessionId=${session.sessionId}`)).toMatchObject({
    compactions: [],
  });
});

test.concurrent('a gateway answers for a model whose name belongs to another protocol, and without /v1 in its address', async () => {
  const service = await addService(
    'Gateway',
    {},
    {
      modelObjects: [{ id: 'steady', protocol: 'anthropic' }],
    },
  );

  expect((await chat(await openSession(), 'Gateway', 'Hello')).at(-2)).toMatchObject({
    eventType: 'turn_completed',
  });

  const baseUrl = service.baseUrl.replace('/v1', '');
  expect(await client.call('TestProvider', { baseUrl, key: SERVICE_KEY })).toMatchObject({
    success: true,
    baseUrl: service.baseUrl,
  });
  await addProvider('Short', { baseUrl, key: SERVICE_KEY });
  expect((await chat(await openSession(), 'Short', 'Hello')).at(-2)).toMatchObject({
    eventType: 'turn_completed',
  });
});

const hasAnswers = ({ messages }: JsonRecord) =>
  listOf(messages).some((message) => recordOf(message).role === 'assistant');
const isToNote = ({ messages }: JsonRecord) => JSON.stringify(listOf(messages).at(-1)).includes('Note this');

test.concurrent.each<[string, (body: JsonRecord) => boolean, string[]]>([
  [
    'is left for one refused question, with all its calls',
    isToNote,
    ['messages', 'messages completions completions', 'messages', 'messages'],
  ],
  [
    'is given up where only first messages are read',
    hasAnswers,
    ['messages', 'messages completions completions', 'messages completions', 'completions'],
  ],
])('the own protocol of a gateway %s', async (what, isRefused, expected) => {
  const isOwn = (body: JsonRecord) => !('stream_options' in body);
  const note = { name: 'agent_memory_save', arguments: { tier: 'semantic', content: 'A thing' } };
  const service = await startModelService(
    (body) => (isToNote(body) ? { text: '', calls: [note] } : { text: 'Fine.' }),
    { refuse: (body) => (isOwn(body) && isRefused(body) ? 'Bad request' : null) },
  );
  endings.push(() => service.stop());
  await addProvider(what, { baseUrl: service.baseUrl, key: SERVICE_KEY, protocols: ['anthropic'] });
  await client.callRoute('/api/agents/save', { agent: { id: 'eva', name: 'Eva' } });
  const session = await client.call('CreateSession', { projectId: 'eva' });
  const paths: string[] = [];
  for (const question of ['Hello', 'Note this', 'And then?', 'Thanks']) {
    const count = service.requests.length;
    expect(answerOf(await chat({ ...session, projectId: 'eva' }, what, question))).toBe('Fine.');
    const asked = service.requests.slice(count).map(({ path }) => path.split('/').at(-1));
    paths.push(asked.join(' '));
  }
  expect(paths).toEqual(expected);
});

test.concurrent('the first model that the user connects answers where only scripts did, and the last one leaves it to them', async () => {
  const fresh = await startDaemon();
  const own = new DaemonClient(fresh);
  const chosen = async () => {
    const { providerInstanceId, modelId } = await own.call('GetActiveModelCapabilities', {
      groupId: 'grp_thorough',
    });
    return `${providerInstanceId}/${modelId}`;
  };
  const add = (name: string, models: string[]) =>
    own.call('UpsertProvider', { name, baseUrl: 'http://127.0.0.1:9/v1', models });
  const seen = [await chosen()];
  await add('First', []);
  await add('First', ['nomic-embed-text', 'BAAI/bge-m3', 'dall-e-3', 'gpt-3.5-turbo-instruct', 'talker']);
  seen.push(await chosen());
  await add('Second', ['other']);
  seen.push(await chosen());
  await own.callRoute('/api/agents/save', { agent: { id: 'ada', model: 'First/talker' } });
  await own.call('UpsertProvider', { name: 'Renamed', originalName: 'First' });
  seen.push(await chosen());
  expect(await own.getRoute('/api/agents/get?agentId=ada')).toMatchObject({
    agent: { model: 'Renamed/talker' },
  });
  await own.call('DeleteProvider', { name: 'Second' });
  await own.call('DeleteProvider', { name: 'Renamed' });
  seen.push(await chosen());
  await fresh.stop();
  expect(seen).toEqual([
    'Scripts/script-thorough',
    'First/talker',
    'First/talker',
    'Renamed/talker',
    'Scripts/script-swift',
  ]);
});

test.concurrent('what was meant for a provider reaches it under its new name, until another one gets the old', async ({
  expect,
}) => {
  const service = await addService('Early', { firstWordAfterMs: 300 });
  const session = await openSession();
  const turn = chat(session, 'Early', 'First');
  await expect.poll(() => service.requests.length).toBe(1);
  const target = { providerInstanceId: 'Early', modelId: 'steady' };
  await client.call('EnqueueQueueItem', { ...session, content: 'Second', ...target });
  await client.call('UpsertProvider', { name: 'Late', originalName: 'Early' });
  await turn;
  await expect.poll(() => service.requests.length, { timeout: 5000 }).toBe(2);

  const other = await addService('Early', {});
  await chat(await openSession(), 'Early', 'Third');
  await client.call('DeleteProvider', { name: 'Early' });
  await expect(chat(await openSession(), 'Early', 'Fourth')).rejects.toThrow('No provider offers it');
  expect([service.requests.length, other.requests.length]).toEqual([2, 1]);
});

test.concurrent('a waiting message is answered by the model that was chosen since', async ({ expect }) => {
  const early = await addService('Former', { firstWordAfterMs: 300 });
  const late = await addService('Present', {});
  const save = (model: string) => client.callRoute('/api/agents/save', { agent: { id: 'cy', model } });
  await save('Former/steady');
  const sessions = [await openSession(), await client.callRoute('/api/agents/session', { agentId: 'cy' })];
  const turns = sessions.map((session) => chat(session, 'Former', 'First'));
  await expect.poll(() => early.requests.length).toBe(2);
  for (const session of sessions) await client.call('EnqueueQueueItem', { ...session, content: 'Second' });
  await save('Present/steady');
  // Any name will do for a provider.
  await client.call('UpsertProvider', { name: 'Present / new', originalName: 'Present' });
  await client.call('DeleteProvider', { name: 'Former' });
  await Promise.all(turns);

  const [ofAssistant] = sessions;
  const isFrozen = async () => (await client.call('GetQueueState', ofAssistant)).frozen;
  await expect.poll(isFrozen, { timeout: 5000 }).toBe(true);
  await client.call('ResumeQueue', { ...ofAssistant, providerName: 'Present', modelId: 'steady' });
  await expect.poll(() => late.requests.length, { timeout: 5000 }).toBe(2);
});

test.concurrent('a conversation with calls goes on with services that want them repeated in contrary ways', async () => {
  const callsIn = ({ messages }: JsonRecord) =>
    listOf(messages).flatMap((message) => {
      const { tool_calls: calls, reasoning_content: thoughts } = recordOf(message);
      return listOf(calls).map((call): JsonRecord => ({ ...recordOf(call), thoughts }));
    });
  const services: Record<string, { refuse: Demands['refuse']; id: string; beside?: JsonRecord }> = {
    'wants thoughts': {
      id: 'call_00_a',
      refuse: (body) =>
        callsIn(body).every(({ thoughts }) => thoughts)
          ? null
          : 'The `reasoning_content` must be passed back.',
    },
    'refuses thoughts, and long ids': {
      id: 'D681PevKs',
      refuse: (body) => {
        const calls = callsIn(body);
        if (calls.some(({ thoughts }) => thoughts)) return "property 'reasoning_content' is unsupported";
        const isLong = calls.some((call) => !/^[a-z\d]{9}$/i.test(textOf(call, 'id')));
        return isLong ? 'Tool call id must be a-z, A-Z, 0-9, with a length of 9.' : null;
      },
    },
    'wants its signature': {
      id: 'function-call-1',
      beside: { extra_content: { google: { thought_signature: 'its own' } } },
      refuse: (body) => {
        const last = callsIn(body).at(-1);
        const isOwn = last?.id === 'function-call-1' && !JSON.stringify(last).includes('its own');
        return isOwn ? 'Function call is missing a thought_signature.' : null;
      },
    },
    'counts no tokens': {
      id: 'b',
      refuse: (body) => (body.stream_options ? 'stream_options: Extra inputs are not permitted' : null),
    },
    'could not read a call': {
      id: 'c',
      refuse: (body) => {
        if (body.tools) tries += 1;
        return tries === 1 ? 'Failed to call a function. See failed_generation.' : null;
      },
    },
    'takes no calls from before': {
      id: 'a',
      refuse: (body) => (callsIn(body).length > 0 ? 'Bad request' : null),
    },
  };
  let tries = 0;
  await client.callRoute('/api/agents/save', { agent: { id: 'ada', name: 'Ada' } });
  const session = await client.callRoute('/api/agents/session', { agentId: 'ada' });
  const note = { name: 'agent_memory_save', arguments: { tier: 'semantic', content: 'A thing' } };
  for (const [name, { refuse, ...call }] of Object.entries(services)) {
    const isAsked = (body: JsonRecord) => /Note \d+"/.test(JSON.stringify(listOf(body.messages).at(-1)));
    const plan = (body: JsonRecord) =>
      isAsked(body) ? { text: '', calls: [{ ...note, ...call }] } : { text: 'Noted.' };
    const service = await startModelService(plan, { refuse });
    endings.push(() => service.stop());
    await addProvider(name, { baseUrl: service.baseUrl, key: SERVICE_KEY });
  }
  const names = Object.keys(services);
  for (const [index, name] of [...names, ...names.toReversed()].entries()) {
    const events = await chat(session, name, `Note ${index}`);
    expect([name, answerOf(events), events.at(-2)?.error]).toEqual([name, 'Noted.', undefined]);
  }
  // Once for the call in vain, and twice for each question.
  expect(tries).toBe(5);
});

test.concurrent('a conversation goes on with a service that gives all its calls one id', async () => {
  const note = {
    id: 'call_0',
    name: 'agent_memory_save',
    arguments: { tier: 'semantic', content: 'A thing' },
  };
  const service = await startModelService(({ messages }) => {
    const roles = listOf(messages).map((message) => recordOf(message).role);
    const results = roles.slice(roles.lastIndexOf('user')).filter((role) => role === 'tool');
    return results.length < 3 ? { text: '', calls: [note, note] } : { text: 'Noted.' };
  });
  endings.push(() => service.stop());
  await addProvider('Single', { baseUrl: service.baseUrl, key: SERVICE_KEY });
  await client.callRoute('/api/agents/save', { agent: { id: 'una', name: 'Una' } });
  const session = await client.callRoute('/api/agents/session', { agentId: 'una' });
  for (const question of ['First', 'Second']) {
    expect(answerOf(await chat(session, 'Single', question))).toBe('Noted.');
  }
});

test.concurrent('neither key nor conversation follow a redirect to another origin', async () => {
  const stranger = await startModelService();
  endings.push(() => stranger.stop());
  const service = await addService('Moved', { movedTo: stranger.baseUrl });
  const { origin } = new URL(stranger.baseUrl);
  const error = expect.stringContaining(`another address, ${origin}`);
  expect((await chat(await openSession(), 'Moved', 'Hello')).at(-2)).toMatchObject({ error });
  expect(await client.call('TestProvider', { providerName: 'Moved' })).toMatchObject({
    success: false,
    movedTo: origin,
  });
  expect([service.requests, stranger.requests]).toEqual([[], []]);
});

test.concurrent.each<[string, string, (response: ServerResponse) => unknown]>([
  [
    'a refusal in place of the stream',
    'Odd has too many requests at the moment. Try again later. (Model is overloaded)',
    (response) =>
      response
        .writeHead(200, { 'content-type': 'application/json' })
        .end('{"error":{"message":"Model is overloaded"}}'),
  ],
  [
    'a refusal in the stream',
    'Odd has too many requests at the moment. Try again later. (Model is overloaded)',
    (response) =>
      response
        .writeHead(200, { 'content-type': 'text/event-stream' })
        .end('data: {"error":{"message":"Model is overloaded"}}\n\n'),
  ],
  [
    'an unknown path with a status of success',
    'Odd could not answer this. (Unexpected endpoint or method.)',
    (response) => response.writeHead(200).end('{"error":"Unexpected endpoint or method."}'),
  ],
  [
    'how long to wait',
    `Odd has too many requests at the moment. Try again in 1 second. (429: ${'Quota exceeded, check your plan. '.repeat(20)}Please retry in 1s.)`,
    (response) =>
      response.writeHead(429, { 'retry-after': '1' }).end(
        JSON.stringify({
          error: { message: `${'Quota exceeded, check your plan. '.repeat(20)}Please retry in 1s.` },
        }),
      ),
  ],
  [
    'until when to wait',
    'Odd has too many requests at the moment. Try again in 30 minutes. (429: Slow down)',
    (response) => {
      const end = new Date(Date.now() + 30 * 60_000).toUTCString();
      response.writeHead(429, { 'retry-after': end }).end('{"error":{"message":"Slow down"}}');
    },
  ],
  [
    'a server that still loads its model',
    'Odd is not ready yet. Try again in a moment. (503: Loading model)',
    (response) => response.writeHead(503).end('{"error":{"message":"Loading model"}}'),
  ],
  [
    'a page in place of the stream',
    'Odd could not answer this. (Wi-Fi Accept our terms first)',
    (response) =>
      response
        .writeHead(200, { 'content-type': 'text/html' })
        .end('<title>Wi-Fi</title><style>p { margin: 0 }</style><p>Accept our terms first'),
  ],
  [
    'a line without end',
    'The answer of Odd had no end, so it was cut off.',
    (response) => {
      response.writeHead(200, { 'content-type': 'text/event-stream' }).write('data: ');
      const flood = () => {
        while (!response.destroyed && response.write('x'.repeat(65_536)));
      };
      response.on('drain', flood);
      flood();
    },
  ],
])('the user learns of %s', async (_case, error, answer) => {
  const name = await addOddService(answer);
  expect((await chat(await openSession(), name, 'Hello')).at(-2)).toMatchObject({
    error: error.replace('Odd', name),
  });
});

const yes = `data: {"choices":[{"index":0,"delta":{"content":"Yes."},"finish_reason":"stop"}]}\n\n`;
const breakOff = (response: ServerResponse, text: string) =>
  response.writeHead(200).write(text, () => response.socket?.end());

test.concurrent.each<[string, number, (response: ServerResponse) => unknown]>([
  ['refuses it', 2, (response) => response.writeHead(503, { 'retry-after': '1' }).end()],
  ['breaks off before a word', 2, (response) => breakOff(response, ': ')],
  ['ends without a word', 2, (response) => response.writeHead(200).end(': ')],
  ['fails before a word', 2, (response) => response.writeHead(200).end('data: {"error":"EOF"}\n\n')],
  ['tells of one behind it', 2, (response) => response.writeHead(400).end('Provider returned error')],
  ['took too long', 2, (response) => response.writeHead(400).end('The request took too long')],
  ['breaks off after the first words', 1, (response) => breakOff(response, yes)],
])('the user reads one answer when a service %s, after %i requests', async (_case, most, fail) => {
  let questions = 0;
  const name = await addOddService((response, { method }) => {
    if (method === 'POST') questions += 1;
    if (method !== 'POST' || questions === 1) return fail(response);
    response.writeHead(200, { 'content-type': 'text/event-stream' }).end(`${yes}data: [DONE]\n\n`);
  });
  expect(answerOf(await chat(await openSession(), name, 'Hello'))).toBe('Yes.');
  expect(questions).toBe(most);
});

test.concurrent('a proxy that gives no connection is named in place of the service, without its password', async () => {
  const proxy = 'http://ada:secret@127.0.0.1:1';
  await addService('Behind', {}, { proxy });
  const error = expect.stringMatching(/^The proxy 127\.0\.0\.1:1 gives no connection/);
  expect((await chat(await openSession(), 'Behind', 'Hello')).at(-2)).toMatchObject({ error });
  const test = await client.call('TestProvider', { providerName: 'Behind', proxy });
  expect(test).toMatchObject({ success: false, errorMessage: error });
});

test.concurrent('a model that may write less than its service has listed is asked for less, and keeps its conversation', async () => {
  const models = [{ id: 'steady', maxContextTokens: 200_000, maxOutputTokens: 128_000 }];
  const refuse = ({ max_tokens: asked }: JsonRecord) =>
    Number(asked) > 8192 ? `max_tokens: ${asked} > 8192, which is the maximum allowed` : null;
  const service = await addService('Terse', { refuse }, { protocols: ['anthropic'], modelObjects: models });
  const session = await openSession();
  await chat(session, 'Terse', 'Hello');
  expect(answerOf(await chat(session, 'Terse', 'And then?'))).toContain('I was given 3 messages');
  expect(service.requests.map(({ body }) => body.max_tokens)).toEqual([128_000, 8192, 8192]);
});

test.concurrent.each<[string, Record<string, readonly [status: number, body: string]>, object]>([
  [
    'lists its models as they are',
    { 'GET /v1/models': [200, '[{"id":"a"},"b"]'] },
    { success: true, models: ['a', 'b'], modelObjects: [{ id: 'a' }, { id: 'b' }] },
  ],
  [
    'has no models yet',
    { 'GET /v1/models': [200, '{"object":"list","data":null}'] },
    { success: true, models: [], modelObjects: [] },
  ],
  [
    'lists none, and answers',
    { 'POST /v1/chat/completions': [400, '{"error":{"message":"model is required"}}'] },
    { success: true },
  ],
  [
    'is something else',
    { 'POST /v1/chat/completions': [400, ''] },
    { success: false, cause: 'foreign', models: [], errorMessage: expect.any(String) },
  ],
])('the test of a provider tells of a service that %s', async (_what, answers, outcome) => {
  const name = await addOddService((response, { method, url }) => {
    const [status, body] = answers[`${method} ${url}`] ?? [404, 'Not found'];
    response.writeHead(status).end(body);
  });
  const latencyMs = expect.any(Number);
  expect(await client.call('TestProvider', { providerName: name })).toEqual({ ...outcome, latencyMs });
});

test.concurrent('a service is found by the address of its questions, and with a key that was copied from a page', async () => {
  const { baseUrl } = await addService('Typed', {});
  const copied = {
    baseUrl: `${baseUrl}/chat/completions`,
    key: `\u200b${SERVICE_KEY.slice(0, 5)}\u00ad${SERVICE_KEY.slice(5)}\ufeff`,
  };
  expect(await client.call('TestProvider', copied)).toMatchObject({ success: true, baseUrl });
  await addProvider('Copied', copied);
  expect(answerOf(await chat(await openSession(), 'Copied', 'Hello'))).toContain('You said: Hello');
});

/** Made by nobody whom anybody knows, for this test alone. */
const ownCertificate = {
  key: `-----BEGIN PRIVATE KEY-----
MIGHAgEAMBMGByqGSM49AgEGCCqGSM49AwEHBG0wawIBAQQgCDcarZjL6gFIdKFa
G68VRWiWbwwfpVRJH8WbsdELgvShRANCAAT9L4YdI6sjJhBSlGqfUlxZXJR6fsBF
HznKtS/9JQvKhtF5OucrRZdoVY9wRsF7NQgLFE7eSCxgw+4T9U2Pwn5+
-----END PRIVATE KEY-----`,
  cert: `-----BEGIN CERTIFICATE-----
MIIBnDCCAUGgAwIBAgIUJr944podTJTnCC6n0T0rmWhKnkEwCgYIKoZIzj0EAwIw
FDESMBAGA1UEAwwJbG9jYWxob3N0MCAXDTI2MTIzMTE3NDYzOFoYDzIxMjYxMjA3
MTc0NjM4WjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwWTATBgcqhkjOPQIBBggqhkjO
PQMBBwNCAAT9L4YdI6sjJhBSlGqfUlxZXJR6fsBFHznKtS/9JQvKhtF5OucrRZdo
VY9wRsF7NQgLFE7eSCxgw+4T9U2Pwn5+o28wbTAdBgNVHQ4EFgQUpdScAFrKHaTD
4Wn7TNqx4ajt4PAwHwYDVR0jBBgwFoAUpdScAFrKHaTD4Wn7TNqx4ajt4PAwDwYD
VR0TAQH/BAUwAwEB/zAaBgNVHREEEzARhwR/AAABgglsb2NhbGhvc3QwCgYIKoZI
zj0EAwIDSQAwRgIhAN2CAo+2AaI/XAHlvmpW39mUZvGbzfomy2877b38507EAiEA
hfDyklqM2veMfo8ldoEkQ5efTm+ZcCffv99sax7VCJk=
-----END CERTIFICATE-----`,
};

/** The same for a year that is over. */
const endedCertificate = {
  key: ownCertificate.key,
  cert: `-----BEGIN CERTIFICATE-----
MIIBEDCBtgIBATAKBggqhkjOPQQDAjAUMRIwEAYDVQQDDAlsb2NhbGhvc3QwHhcN
MjAwMTAxMDAwMDAwWhcNMjEwMTAxMDAwMDAwWjAUMRIwEAYDVQQDDAlsb2NhbGhv
c3QwWTATBgcqhkjOPQIBBggqhkjOPQMBBwNCAAT9L4YdI6sjJhBSlGqfUlxZXJR6
fsBFHznKtS/9JQvKhtF5OucrRZdoVY9wRsF7NQgLFE7eSCxgw+4T9U2Pwn5+MAoG
CCqGSM49BAMCA0kAMEYCIQCYNons7wwvr3gf571A/WulbdPH/gyjkmszqsIwGqiL
rwIhAIPI8W1A8VyJgolREvtKH1/7f34weZDSUMv5pSQDVqb+
-----END CERTIFICATE-----`,
};

test.concurrent.each([
  ['nobody knows', ownCertificate, 'certificate', /the certificate of Firm.*NODE_EXTRA_CA_CERTS/],
  ['isn’t valid now', endedCertificate, 'unsafe', /no safe connection to Firm.*log-in.*clock/],
])('a certificate that %s is told at once, with what helps', async (_case, certificate, cause, words) => {
  const name = `Firm ${cause}`;
  const server = createSecureServer(certificate, (_request, response) => response.end('{"data":[]}'));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  endings.push(() => server.close());
  await addProvider(name, { baseUrl: `https://127.0.0.1:${recordOf(server.address()).port}/v1` });
  expect(await client.call('TestProvider', { providerName: name })).toMatchObject({ cause });
  let attempts = 0;
  server.on('connection', () => {
    attempts += 1;
  });
  const events = await chat(await openSession(), name, 'Hello');
  expect([events.at(-2), attempts]).toMatchObject([{ error: expect.stringMatching(words) }, 1]);
});

const events = (...frames: string[]) => frames.map((data) => `data: ${data}\n\n`).join('');
const say = (text: string) => `{"choices":[{"delta":{"content":"${text}"}}]}`;

test.concurrent.each([
  ['openai-compatible', '/v1/chat/completions', ['[DONE]']],
  ['openai-responses', '/v1/responses', []],
  ['anthropic', '/v1/messages', []],
])(
  'an answer in %s is over with its last event, though the connection stays open',
  async (protocol, path, end) => {
    const dialect = findDialect(path);
    const frames = [dialect?.begin(1), dialect?.say('Yes'), dialect?.end(1, [])].flatMap(
      (part) => part ?? [],
    );
    const body = events(...frames.map((frame) => JSON.stringify(frame)), ...end);
    const name = await addOddService((response) => response.writeHead(200).write(body));
    await client.call('UpsertProvider', { name, protocols: [protocol] });
    expect(answerOf(await chat(await openSession(), name, 'Hello'))).toBe('Yes');
  },
);

test.concurrent.each<[string, string, string?]>([
  ['in one piece', '{\n  "choices": [{ "message": { "content": "Yes" }, "finish_reason": "stop" }]\n}'],
  ['in one piece without a reason for its end', '{"choices":[{"message":{"content":"Yes"}}]}'],
  ['without a reason for its end', events(say('Yes'), '[DONE]')],
  [
    'whose last chunk has no choices',
    events(say('Yes'), '{"usage":{"prompt_tokens":9,"completion_tokens":1}}'),
  ],
  ['whose thoughts only have an end', events(say('Hm'), say('m</think>\\n\\nYes'), '[DONE]')],
  [
    'with line ends that were copied from a document',
    events(say('one\u2028two'), say('\u2029three'), '[DONE]'),
    'one\u2028two\u2029three',
  ],
])('an answer %s is read as what it is', async (_case, body, content = 'Yes') => {
  const name = await addOddService((response) => response.writeHead(200).end(body));
  const session = await openSession();
  await chat(session, name, 'Hello');
  const { messages } = await client.call('GetSessionHistory', session);
  expect(messages).toMatchObject([{}, { status: 'completed', content }]);
});
