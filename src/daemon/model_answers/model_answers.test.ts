/*
 * Runs whole conversations through a daemon against model services made for the tests, and
 * compares the streamed events, the stored history and the requests that arrived. One service, one
 * daemon and one client are started before the first test and serve to the last, so providers,
 * settings and what the daemon has learned of a model carry over between tests. A test that needs
 * a service which refuses or is late starts its own, adds a provider for it and stops it at the
 * end. Most steps go through `chat`, which plays one turn and returns its events.
 */
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { decode, encode } from 'jpeg-js';
import { PNG } from 'pngjs';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type JsonRecord, listOf, recordOf } from '../../shared/api/json_record';
import { samplePicture } from '../projects/sample_picture';
import { DaemonClient } from '../testing/daemon_client';
import {
  type PlannedAnswer,
  SERVICE_KEY,
  startModelService,
  type TestModelService,
} from '../testing/model_service';
import { startDaemon, type TestDaemon } from '../testing/start_daemon';

/**
 * Set in `beforeAll`, so they are still undefined while the tables of `test.each` are built. Read
 * them inside a test or a hook.
 */
let service: TestModelService;
let daemon: TestDaemon;
let client: DaemonClient;

/** A provider whose models are the service's, in one of the protocols. */
async function addProvider(name: string, changes: object = {}, protocol = 'openai-compatible') {
  // The model's name decides how the service behaves: the tests below count on `cut` breaking off,
  // `busy` answering 429 and `unheard` 404, although it is in this list.
  const models = ['steady', 'slow', 'endless', 'cut', 'busy', 'simple', 'unheard'];
  const modelObjects = models.map((id) => ({ id, protocol }));
  const provider = {
    baseUrl: service.baseUrl,
    protocols: [protocol],
    models,
    modelObjects,
    key: SERVICE_KEY,
  };
  // `changes` comes after the defaults, so a test can replace the address or the key, but not the
  // name. A name used again, such as Strict or Broken, gets the new values, with the defaults for
  // whatever isn't changed.
  await client.call('UpsertProvider', { ...provider, ...changes, name });
}

/** Calls a function whose arguments break off, once or whenever it is asked; then it may have nothing to add. */
function stumble(body: JsonRecord): PlannedAnswer | undefined {
  // The whole body is searched, earlier messages too. A phrase therefore keeps its effect for the
  // rest of a session, and the cases need sessions of their own.
  const said = JSON.stringify(body);
  const [, end] = /End with (\w+)/.exec(said) ?? [];
  if (end) return { text: 'Half a sentence', end };
  // The arguments are JSON that stops within a name, so they can't be parsed and the call can't be
  // carried out.
  const calls = [{ name: 'create_agent', arguments: '{"na' }];
  if (said.includes('Say nothing')) return { text: said.includes('but think') ? '<think>Hm.</think>' : '' };
  if (said.includes('Stumble at the limit')) return { text: 'Well, ', calls, end: 'length' };
  if (!said.includes('Stumble')) return undefined;
  // A tool message in the body means that the failed call has been reported back. Only "Stumble
  // on" breaks off again after that; "Stumble and stop" then gets an empty answer, and plain
  // "Stumble" the usual one. The role is named so in the openai-compatible form, which is why
  // these cases run with Local.
  if (said.includes('Stumble on') || !said.includes('"role":"tool"')) return { text: 'Well, ', calls };
  return said.includes('Stumble and stop') ? { text: '' } : undefined;
}

beforeAll(async () => {
  // Neither needs the other to start, but Local does need both: the service for its address, and
  // the daemon to be told of it.
  [service, daemon] = await Promise.all([startModelService(stumble), startDaemon()]);
  client = new DaemonClient(daemon);
  await addProvider('Local');
});

afterAll(() => Promise.all([service.stop(), daemon.stop()]));

const openSession = () => client.call('CreateSession', { projectId: '__assistant__' });

/**
 * Plays one turn and returns when its stream has ended. The next event isn't read until `react` is
 * done, so a test can steer or stop the turn at a chosen event. The event that tells how the turn
 * ended is the last but one, hence the many `at(-2)`.
 */
async function chat(request: object, react: (event: JsonRecord) => unknown = () => undefined) {
  const events: JsonRecord[] = [];
  // `request` comes last and so wins over the defaults, also with null: `providerName: null` takes
  // Local away, so that a group can decide.
  const said = { requestId: 'request', providerName: 'Local', userPrompt: 'Hello', ...request };
  for await (const event of client.stream('StreamChat', said)) {
    events.push(event);
    await react(event);
  }
  return events;
}

async function upload(session: JsonRecord, file: File): Promise<unknown> {
  const body = new FormData();
  // The owner travels as JSON text in a form field. An attachment belongs to one session, so the
  // session's members have to be in it.
  body.set('owner', JSON.stringify({ kind: 'project', projectId: '__assistant__', ...session }));
  body.set('file', file);
  const request = { method: 'POST', headers: daemon.headers, body };
  const answer = await fetch(`${daemon.endpoint.daemonUrl}/api/attachments/upload`, request);
  return recordOf(await answer.json()).attachmentId;
}

async function historyOf(session: JsonRecord): Promise<JsonRecord[]> {
  return listOf((await client.call('GetSessionHistory', session)).messages).map(recordOf);
}

test('gives a model the conversation, its pictures and what came in meanwhile', async () => {
  const session = await openSession();
  const attachmentIds = await Promise.all([
    upload(session, new File([samplePicture], 'landscape.png', { type: 'image/png' })),
    upload(session, new File(['To do: nothing'], 'notes.txt', { type: 'text/plain' })),
  ]);
  await chat({ ...session, modelId: 'steady', attachmentIds });
  expect(JSON.stringify(service.requests.at(-1)?.body)).toContain('To do: nothing');
  // The words are sent in while the slow model is still at its answer. They don't replace that
  // answer but get one of their own in the same turn, so this one `chat` adds four messages to the
  // history.
  await chat({ ...session, modelId: 'slow', userPrompt: 'And then?' }, async (event) => {
    if (event.eventType === 'turn_started')
      await client.call('SteerChat', { ...session, steerContent: 'Wait!' });
  });
  const simple = await chat({ ...session, modelId: 'simple', userPrompt: 'Look' });
  // Each answer repeats what its request held, instructions not counted. Question and answer add
  // two, so the counts go 1, 3, 5. "Look" would make it 7, but `simple` gets 3 messages and no
  // picture: the conversation was shortened for it, while the history stays whole.
  expect((await historyOf(session)).map(({ content }) => content)).toEqual([
    'Hello',
    'I was given 1 messages and 1 pictures. You said: Hello',
    'And then?',
    'I was given 3 messages and 1 pictures. You said: And then?',
    'Wait!',
    'I was given 5 messages and 1 pictures. You said: Wait!',
    'Look',
    'I was given 3 messages and 0 pictures. You said: Look',
  ]);
  expect(simple.at(-2)).toMatchObject({
    eventType: 'turn_completed',
    contextUsage: { usedTokens: 1234, provenance: 'estimated' },
  });
  // 1200 and 34 make the 1234 tokens above, so these are the totals of a single answer. If an
  // earlier test let `simple` answer under Local, they would no longer match.
  expect(await client.call('GetUsageBreakdown', { modelId: 'simple' })).toMatchObject({
    byModel: [{ providerName: 'Local', inputTokens: 1200, outputTokens: 34, cacheHitRate: 0.25 }],
  });
});

/** The Chinese font is only named, as in many invoices. */
const pdfOf = (content: string) =>
  `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Contents 4 0 R/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/C 5 0 R>>>>>> endobj
4 0 obj <</Length ${content.length}>> stream
${content}
endstream endobj
5 0 obj <</Type/Font/Subtype/Type0/BaseFont/STSong-Light/Encoding/UniGB-UCS2-H/DescendantFonts[6 0 R]>> endobj
6 0 obj <</Type/Font/Subtype/CIDFontType0/BaseFont/STSong-Light/CIDSystemInfo<</Registry(Adobe)/Ordering(GB1)/Supplement 2>>/FontDescriptor<</FontName/STSong-Light>>>> endobj
trailer <</Root 1 0 R>>`;

test('of several pictures only the one that a service refuses is left out, and the answer says so', async () => {
  const session = await openSession();
  const large = 100_000;
  // 100,000 bytes become 133,336 signs in base64 and are refused; 200 bytes become 268 and pass.
  // The files are zeros under the type of a PNG, so there is no picture in them that could be made
  // smaller, and leaving one out is what remains.
  const strict = await startModelService(undefined, {
    refuse: (body) =>
      /base64,[^"]{100000}/.test(JSON.stringify(body)) ? 'image exceeds 5 MB maximum: 7340032 bytes' : null,
  });
  await addProvider('Strict', { baseUrl: strict.baseUrl });
  const attachmentIds = await Promise.all(
    [large, 100, 200].map((size) =>
      upload(session, new File([new Uint8Array(size)], `${size}.png`, { type: 'image/png' })),
    ),
  );
  const events = await chat({ ...session, providerName: 'Strict', modelId: 'steady', attachmentIds });
  // A picture that the model didn't get shows in the stream as a `file.read` result with an error.
  const countMissed = (list: JsonRecord[]) =>
    list.filter(({ toolName, isError }) => toolName === 'file.read' && isError).length;
  expect(countMissed(events)).toBe(1);
  // The large picture is still in the conversation, but it is neither sent nor mentioned again.
  // This turn takes one request, which makes three with the refused one and its repetition in the
  // first turn.
  const next = await chat({ ...session, providerName: 'Strict', modelId: 'steady', userPrompt: 'And then?' });
  expect(countMissed(next)).toBe(0);
  const said = (await historyOf(session)).map(({ content }) => content);
  expect(said.filter((_, index) => index % 2 === 1)).toEqual([
    'I was given 1 messages and 2 pictures. You said: Hello',
    'I was given 3 messages and 2 pictures. You said: And then?',
  ]);
  // By then it was known.
  expect(strict.requests).toHaveLength(3);
  // Another one learns it anew, as this one does after a restart, and the user knows it already.
  await addProvider('Strict, too', { baseUrl: strict.baseUrl });
  // A new provider knows nothing of the refusal, so the picture is tried and left out once more.
  // The count stays 0, since this session has been told already. It is told again when the user
  // names the file, as in the next turn, or attaches it anew.
  const other = { ...session, providerName: 'Strict, too', modelId: 'steady', userPrompt: 'And now?' };
  expect(countMissed(await chat(other))).toBe(0);
  expect(countMissed(await chat({ ...other, userPrompt: 'I mean @100000.png' }))).toBe(1);
  const again = { ...session, attachmentIds };
  expect(countMissed(await chat({ ...again, providerName: 'Strict', modelId: 'steady' }))).toBe(1);
  // `simple` gets no pictures at all, so the three attached ones are reported, not just the large
  // one.
  expect(countMissed(await chat({ ...again, modelId: 'simple' }))).toBe(3);
  await strict.stop();
});

/** The picture in the latest request. */
function sentPicture({ requests }: TestModelService) {
  // Looks for a JPEG in the latest request alone, so call it before another turn is played. For a
  // picture uploaded as PNG, a match also shows that it was written anew as JPEG.
  const [, sent = ''] = /data:image\/jpeg;base64,([^"]+)/.exec(JSON.stringify(requests.at(-1)?.body)) ?? [];
  return decode(Buffer.from(sent, 'base64'));
}

test('a photo that lies on its side is sent upright, and stays as it is for the user', async () => {
  const session = await openSession();
  const data = 'Exif\0\0MM\0*\0\0\0\b\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0';
  // The pixels lie 64 wide and 32 high, at four bytes each: 64 × 32 × 4 = 8192. That the photo has
  // to be turned is told by the Exif block alone, so the request must show 32 × 64.
  const picture = {
    width: 64,
    height: 32,
    data: Buffer.alloc(8192),
    exifBuffer: Buffer.from(data, 'latin1'),
  };
  const photo = encode(picture, 90).data;
  const file = new File([new Uint8Array(photo)], 'photo.jpg', { type: 'image/jpeg' });
  const attachmentId = await upload(session, file);
  await chat({ ...session, attachmentIds: [attachmentId] });
  expect(sentPicture(service)).toMatchObject({ width: 32, height: 64 });
  const folder = join(daemon.dataDir, 'attachments', String(session.sessionId));
  // The stored file must equal the upload byte for byte, so turning it for the model may not write
  // over it.
  expect(readFileSync(join(folder, `${attachmentId}.bin`)).equals(photo)).toBe(true);
  const owner = { kind: 'project', projectId: '__assistant__', ...session };
  await client.call('DeleteAttachment', { owner, attachmentId });
  // The folder has to be empty, not just without the `.bin`: whatever else was stored for this
  // attachment must go with it.
  expect(readdirSync(folder)).toEqual([]);
});

test('a picture that is too large for a service is sent smaller, and the answer says so', async () => {
  const session = await openSession();
  const noise = new PNG({ width: 2400, height: 400 });
  // Every fourth byte is the opacity and stays at 255; the others vary between 0 and 250.
  for (const index of noise.data.keys()) noise.data[index] = index % 4 === 3 ? 255 : (index * index) % 251;
  const strict = await startModelService(undefined, {
    refuse: (body) =>
      /base64,[^"]{1500000}/.test(JSON.stringify(body)) ? 'image exceeds 1 MB maximum: 7340032 bytes' : null,
  });
  await addProvider('Frugal', { baseUrl: strict.baseUrl });
  // Without compression the file holds at least 2400 × 400 × 4 = 3,840,000 bytes, over five
  // million signs in base64 and far beyond the 1,500,000 at which this service refuses.
  const file = new File([new Uint8Array(PNG.sync.write(noise, { deflateLevel: 0 }))], 'noise.png', {
    type: 'image/png',
  });
  const attachmentIds = [await upload(session, file)];
  const events = await chat({ ...session, providerName: 'Frugal', modelId: 'steady', attachmentIds });
  const call = events.find(({ eventType }) => eventType === 'tool_result');
  // Unlike a picture left out, one that was made smaller is reported without an error, as the
  // model did get it.
  expect(call).toMatchObject({ toolName: 'file.read', isError: false });
  expect((await historyOf(session)).at(-1)?.content).toContain('1 messages and 1 pictures');
  // The proportions are kept: 400 × 2000 / 2400 = 333.3, rounded to 333.
  expect(sentPicture(strict)).toMatchObject({ width: 2000, height: 333 });
  await strict.stop();
});

// Only the last refusal speaks of pictures. The first names a field, and the second reads as if
// the conversation were too long, yet in both cases the turn has to be completed without the
// picture. The first pattern ends right after the sentence, so a reason that explains nothing
// isn't passed on to the user; the last one is, in brackets.
test.each([
  [
    "'messages.1.content' : value must be a string",
    /^The model didn’t get this picture, as its service refuses it\.$/,
  ],
  [
    "This model's maximum context length is 4096 tokens. However, you requested 9000 tokens.",
    /^The model didn’t get this picture/,
  ],
  ['This model takes no image input', /refuses it\. \(This model takes no image input\)$/],
])('a conversation goes on after a picture that is refused with: %s', async (refusal, told) => {
  const hasPicture = (body: JsonRecord) => JSON.stringify(body).includes('image_url');
  const reader = await startModelService(undefined, {
    refuse: (body) => (hasPicture(body) ? refusal : null),
  });
  await addProvider('Reader', { baseUrl: reader.baseUrl });
  const session = await openSession();
  /** How often the service was given a picture with it, and what the user was told of that. */
  const ask = async (...pictures: string[]) => {
    const files = pictures.map((name) => new File([name], name, { type: 'image/png' }));
    const attachmentIds = await Promise.all(files.map((file) => upload(session, file)));
    // Requests of earlier turns stay in the list, so only those after this count belong to the
    // turn.
    const before = reader.requests.length;
    const events = await chat({ ...session, providerName: 'Reader', modelId: 'steady', attachmentIds });
    expect(events.at(-2)).toMatchObject({ eventType: 'turn_completed' });
    const isTried = reader.requests.slice(before).some(({ body }) => hasPicture(body));
    return [
      isTried,
      events.flatMap(({ eventType, toolResult }) => (eventType === 'tool_result' ? [toolResult] : [])),
    ];
  };
  const missed = [true, [expect.stringMatching(told)]];
  // The four turns run in this order, as each `await` is done before the next begins. `b.png` is
  // still tried although `a.png` was refused, so one refusal doesn't rule out other pictures. The
  // turns without a new picture send none and tell nothing.
  expect([await ask('a.png'), await ask(), await ask('b.png'), await ask()]).toEqual([
    missed,
    [false, []],
    missed,
    [false, []],
  ]);
  // The conversation still holds both pictures. Compacting rejects when it fails, so it is enough
  // to wait for it here.
  await client.callRoute('/api/v1/sessions/compact', session);
  await reader.stop();
});

test('a PDF reaches services that take it as it is, and others as its text, of which a scan has none', async () => {
  const session = await openSession();
  // The first page has words in two fonts, and the codes in the second must come out as 发票. The
  // other page only fills a rectangle, so there is no text to be found in it.
  const files = {
    'page.pdf': 'BT /F 9 Tf (Marzipan) Tj /C 9 Tf <53d17968> Tj ET',
    'scan.pdf': '0 0 9 9 re f',
  };
  const attachmentIds = await Promise.all(
    Object.entries(files).map(([name, content]) =>
      upload(session, new File([pdfOf(content)], name, { type: 'application/pdf' })),
    ),
  );
  const isPdf = (body: JsonRecord) => JSON.stringify(body).includes('application/pdf');
  const refusing = await startModelService(undefined, {
    refuse: (body) => (isPdf(body) ? 'Bad request' : null),
  });
  const given: (readonly [isWhole: boolean, told: unknown[]])[] = [];
  // The files are attached anew for each protocol, within one session. "Bad request" doesn't
  // mention documents, so the daemon has to find out by itself that Gemini's service would take
  // the text instead.
  for (const [name, at] of [
    ['anthropic', service],
    ['gemini', refusing],
    ['openai-compatible', service],
  ] as const) {
    await addProvider(name, { baseUrl: at.baseUrl }, name);
    const events = await chat({ ...session, providerName: name, modelId: 'steady', attachmentIds });
    // Refused attempts come earlier in the list; the last request is the one that was answered.
    const { body = {} } = at.requests.at(-1) ?? {};
    given.push([isPdf(body), events.flatMap(({ toolResult = [] }) => toolResult)]);
    if (!isPdf(body))
      expect(JSON.stringify(body)).toMatch(/page\.pdf:\\n\\nMarzipan发票.*scan\.pdf holds pictures/);
  }
  // One message, not two: the scan is reported, while `page.pdf` counts as read, since its text
  // reached the model.
  const missed = [false, [expect.stringMatching(/图片|pictures of pages/)]];
  expect(given).toEqual([[true, []], missed, missed]);
  await refusing.stop();
});

test('of several PDFs only those that are too large for a service go as their text, all at once', async () => {
  const session = await openSession();
  const strict = await startModelService(undefined, {
    refuse: (body) =>
      JSON.stringify(body).length > 90_000 ? 'Request payload size exceeds the limit.' : null,
  });
  await addProvider('Strict', { baseUrl: strict.baseUrl }, 'anthropic');
  const ask = async (size: number, ...names: string[]) => {
    const attachmentIds: unknown[] = [];
    for (const name of names) {
      // Spaces after the end of the PDF make it heavy without changing its page, whose only text
      // is the file's own name.
      const text = pdfOf(`BT /F 9 Tf (${name}) Tj ET`) + ' '.repeat(size);
      attachmentIds.push(await upload(session, new File([text], name, { type: 'application/pdf' })));
    }
    const events = await chat({ ...session, providerName: 'Strict', modelId: 'steady', attachmentIds });
    // The refusal speaks of size, which could pass for a conversation that is too long. Compacting
    // it would be the wrong answer here.
    expect(events).not.toContainEqual(expect.objectContaining({ eventType: 'context_compacted' }));
  };
  await ask(0, 'light.pdf');
  await ask(90_000, 'heavy.pdf', 'other.pdf');
  await ask(0, 'late.pdf');
  const given = strict.requests.map(({ body }) => JSON.stringify(body));
  // PDFs in each request: the light one; then three, which is refused; then the light one alone,
  // as both heavy ones became text in one step; at last the light and the late one. Trying the
  // heavy ones singly would put a 2 between the 3 and the 1.
  expect(given.map((text) => text.match(/"application\/pdf"/g)?.length)).toEqual([1, 3, 1, 2]);
  expect(given.at(-1)).toContain('heavy.pdf:\\n\\nheavy.pdf');
  await strict.stop();
});

test('shows that a question was stopped before there was an answer', async () => {
  // The first word would take a minute, so the stop surely comes before there is any text. The
  // history must still get an answer, with nothing but the status in it.
  const late = await startModelService(undefined, { firstWordAfterMs: 60_000 });
  await addProvider('Late', { baseUrl: late.baseUrl });
  const session = await openSession();
  await chat({ ...session, providerName: 'Late', modelId: 'steady' }, async (event) => {
    if (event.eventType === 'step_started') await client.call('StopChat', session);
  });
  expect(await historyOf(session)).toMatchObject([
    { role: 'user' },
    { role: 'assistant', status: 'canceled', orderedParts: [{ type: 'status', status: 'stopped' }] },
  ]);
  await late.stop();
});

test.each([
  ['openai-compatible', '/v1/chat/completions'],
  ['openai-responses', '/v1/responses'],
  ['anthropic', '/v1/messages'],
  ['gemini', '/v1/models/steady:streamGenerateContent?alt=sse'],
])('speaks %s', async (protocol, path) => {
  await addProvider(protocol, {}, protocol);
  const session = await openSession();
  // No protocol knows an effort of this name, and the turn has to be completed all the same.
  const request = { providerName: protocol, modelId: 'steady', reasoningEffort: 'unheard' };
  const events = await chat({ ...session, ...request });
  const said = events.map(({ textDelta = '' }) => textDelta).join('');
  expect(said).toMatch(/^I was given \d messages and 0 pictures\. You said: /);
  expect(events.at(-2)).toMatchObject({ contextUsage: { usedTokens: 1234 } });
  // The daemon may try another protocol when a request is refused, so an answer alone proves
  // little. The path of the last request shows which one was really spoken.
  expect(service.requests.at(-1)?.path).toBe(path);
});

test('goes on with the summary that the model has written of a compacted conversation', async () => {
  const session = await openSession();
  const compacting = client.callRoute('/api/v1/sessions/compact', session);
  // This has to be awaited before the first message, as the refusal depends on the session still
  // being empty.
  await expect(compacting).rejects.toThrow('There is nothing to compact yet.');
  await chat({ ...session, modelId: 'steady', userPrompt: 'The code is 4711' });
  await client.callRoute('/api/v1/sessions/compact', session);
  await chat({ ...session, modelId: 'steady', userPrompt: 'And then?' });
  // Of the old messages only the summary is left, joined with the new question into one user
  // message. As the service repeats what it was told, its "summary" ends with the request to write
  // one.
  expect(service.requests.at(-1)?.body.messages).toEqual([
    { role: 'system', content: expect.anything() },
    {
      role: 'user',
      content: expect.stringMatching(/before:.*You said: Write the summary now\.\n\nAnd then\?$/s),
    },
  ]);
});

test('summarises a conversation whose model is gone with the one that would answer now', async () => {
  await addProvider('Passing');
  const session = await openSession();
  await chat({ ...session, providerName: 'Passing', modelId: 'steady' });
  await client.call('DeleteProvider', { name: 'Passing' });
  expect(await client.callRoute('/api/v1/sessions/compact', session)).toMatchObject({
    summary: expect.stringContaining('You said'),
  });
});

test('ends the request at the service when the turn is stopped', async () => {
  const session = await openSession();
  // This answer wouldn't end by itself, so the stream ends only if stopping works. Waiting for a
  // first piece of text makes sure that the request is under way.
  await chat({ ...session, modelId: 'endless' }, (event) =>
    event.eventType === 'text_delta' ? client.call('StopChat', session) : undefined,
  );
  // The service may notice the closed connection a little after the daemon's stream has ended,
  // hence the polling.
  await expect.poll(() => service.requests.at(-1)?.wasStopped, { timeout: 1000 }).toBe(true);
  expect(await historyOf(session)).toMatchObject([{}, { status: 'canceled', servingModelId: 'endless' }]);
});

// Broken has one account and no group, so there is nothing to go on with and the user sees the
// failure itself. Where the service repeats a part of the key, the message must show dots in its
// place.
test.each([
  ['cut', {}, 'The answer of Broken broke off.'],
  ['busy', {}, 'Broken has too many requests at the moment. Try again later. (429: Rate limit reached)'],
  ['unheard', {}, 'Broken has no model unheard. (404: The model unheard does not exist)'],
  [
    'steady',
    { key: 'sk-secret' },
    'Broken does not accept the key. Check it in the settings of the provider. (401: Incorrect API key provided: ••••)',
  ],
  [
    'steady',
    { baseUrl: 'http://127.0.0.1:9' },
    'Broken does not answer. Make sure that the service runs and that its address is right.',
  ],
])('says in words why %s fails with %o', async (modelId, changes, error) => {
  await addProvider('Broken', changes);
  const events = await chat({ ...(await openSession()), providerName: 'Broken', modelId });
  expect(events.at(-2)).toMatchObject({ eventType: 'turn_failed', error });
});

test('passes over what makes no sense in what it is told of a provider', async () => {
  const odd = { accounts: [null], baseUrl: null, key: 3, modelObjects: null, models: 'one', protocols: null };
  await client.call('UpsertProvider', { ...odd, name: 'Empty' });
  const { items } = await client.call('GetCategoryModelCatalog');
  // The call before must not fail on any of these values. Without a usable list of models, the
  // provider then adds nothing to the catalog.
  expect(listOf(items).map((model) => recordOf(model).providerInstanceId)).not.toContain('Empty');
});

test.each([
  [{ baseUrl: 'localhost:11434' }, 'The address must begin with http:// or https://.'],
  [
    { baseUrl: 'https://joe:pw@host/v1' },
    'The address can’t hold a name or password, where others would see them. Use a key.',
  ],
  [{ proxy: 'localhost:8080' }, 'The proxy must begin with http://, https:// or socks5://.'],
])('says what is wrong with %o when a provider is tested', async (changes, errorMessage) => {
  // The address of the running service is the default, so in the last row nothing but the proxy
  // can be at fault. The fault comes back as an outcome; the call itself doesn't reject.
  const outcome = await client.call('TestProvider', { baseUrl: service.baseUrl, ...changes });
  expect(outcome).toMatchObject({ success: false, errorMessage });
});

// "Well, " counts the attempts: an answer with a broken call is asked for again, and the third one
// ends the turn as failed. An empty answer after such a call completes the turn, as something was
// said before, whereas one without any words, or with mere thoughts, fails. Of the endings, `eos`
// passes for a regular one.
test.each([
  ['Stumble', /^Well, I was given/, { eventType: 'turn_completed' }],
  ['Stumble and stop', /^Well, $/, { eventType: 'turn_completed' }],
  [
    'Stumble on',
    /^(Well, ){3}$/,
    {
      eventType: 'turn_failed',
      error: 'The model steady used a tool in a way that could not be understood.',
    },
  ],
  [
    'Stumble at the limit',
    /^(Well, ){3}$/,
    { eventType: 'turn_failed', error: 'The model steady reached its output limit before it was done.' },
  ],
  [
    'End with length',
    /^Half a sentence$/,
    { eventType: 'turn_failed', error: 'The model steady reached its output limit before it was done.' },
  ],
  [
    'End with content_filter',
    /^Half a sentence$/,
    { eventType: 'turn_failed', error: 'Local withheld this answer, or a part of it.' },
  ],
  [
    'End with model_length',
    /^Half a sentence$/,
    { eventType: 'turn_failed', error: 'The model steady reached its output limit before it was done.' },
  ],
  [
    'End with sensitive',
    /^Half a sentence$/,
    { eventType: 'turn_failed', error: 'Local withheld this answer, or a part of it.' },
  ],
  [
    'End with network_error',
    /^Half a sentence$/,
    { eventType: 'turn_failed', error: 'The answer of Local broke off.' },
  ],
  ['End with eos', /^Half a sentence$/, { eventType: 'turn_completed' }],
  ['Say nothing', /^$/, { eventType: 'turn_failed', error: 'The model steady gave no answer.' }],
  ['Say nothing but think', /^$/, { eventType: 'turn_failed', error: 'The model steady gave no answer.' }],
])('takes no answer for whole that is not: %s', async (userPrompt, content, end) => {
  const session = await openSession();
  const events = await chat({ ...session, modelId: 'steady', userPrompt });
  expect(events.findLast(({ eventType }) => String(eventType).startsWith('turn_'))).toMatchObject(end);
  // The text that did arrive is kept, also when the turn has failed. The empty object lets the
  // user's message be anything.
  expect(await historyOf(session)).toMatchObject([{}, { content: expect.stringMatching(content) }]);
});

test('reaches a service through the proxy of its provider', async () => {
  const targets: string[] = [];
  // On `connect`, `url` is the host and port that the client wants to reach, not a path.
  const proxy = createServer().on('connect', ({ url = '' }, socket) => {
    targets.push(url);
    const service = connect(Number(url.split(':')[1]), '127.0.0.1', () => {
      // The client waits for this reply before it sends its request through the tunnel, so it has
      // to come before the two sockets are joined.
      socket.write('HTTP/1.1 200 OK\r\n\r\n');
      // `pipe` returns its target, so this one line joins both directions.
      service.pipe(socket).pipe(service);
    });
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await once(proxy.listen(0, '127.0.0.1'), 'listening');
  await addProvider('Proxied', { proxy: `http://127.0.0.1:${recordOf(proxy.address()).port}` });
  const events = await chat({ ...(await openSession()), providerName: 'Proxied', modelId: 'steady' });
  expect(events.at(-2)).toMatchObject({ eventType: 'turn_completed' });
  expect(targets).toEqual([new URL(service.baseUrl).host]);
  proxy.close();
});

test('goes on with the next account, then with the next model of a group', async () => {
  // The preferred account is tried first and its key is refused, so the second has to take over.
  // With that one `busy` is still too busy, and only then does the group's next model get its
  // turn.
  const accounts = [
    { accountId: 'old', key: 'sk-expired', preferred: true },
    { accountId: 'new', key: SERVICE_KEY },
  ];
  await addProvider('Pool', { accounts });
  const [busy, steady] = ['busy', 'steady'].map((modelId) => ({
    providerInstanceId: 'Pool',
    modelId,
    wireProtocol: 'openai-compatible',
  }));
  // These settings aren't taken back, so the daemon keeps them for the tests that follow.
  await client.call('SaveCategorySettings', {
    category: 'text',
    primaries: [{ id: 'grp_pool', ...busy, fallbacks: [{ ...steady, reasoningEffort: 'high' }] }],
  });
  const events = await chat({ ...(await openSession()), providerName: null, groupId: 'grp_pool' });
  expect(events).toContainEqual(
    expect.objectContaining({
      eventType: 'model_fallback',
      fallbackFromModel: 'busy',
      fallbackToProvider: 'Pool',
      fallbackToModel: 'steady',
    }),
  );
  expect(events.at(-2)).toMatchObject({ eventType: 'turn_completed', servingModelId: 'steady' });
  // The effort belongs to the fallback's own entry in the group; the request didn't name one.
  expect(service.requests.at(-1)?.body).toMatchObject({ reasoning_effort: 'high' });
});

test('says of each account why none of them could answer', async () => {
  const accounts = ['Own', 'Shared'].map((alias) => ({ accountId: alias, alias, key: `sk-${alias}` }));
  await addProvider('Spent', { accounts });
  const { error } =
    (await chat({ ...(await openSession()), providerName: 'Spent', modelId: 'steady' })).at(-2) ?? {};
  // One line for each account, beginning with its alias. The dots show that the keys are hidden
  // here, too.
  expect(String(error).split('\n')).toEqual([
    expect.stringMatching(/^Own: Spent does not accept the key.*•/),
    expect.stringMatching(/^Shared: Spent does not accept the key.*•/),
  ]);
});

test('tells a member of a group who it is and what the group always has to know', async () => {
  const post = (action: string, request: object) => client.callRoute(`/api/v1/teams/${action}`, request);
  // The other one has refused a long conversation by now.
  await addProvider('Roomy');
  const agent = { id: 'ada', name: 'Ada', systemPrompt: 'You love tables.', model: 'Roomy/simple' };
  await client.callRoute('/api/agents/save', { agent });
  const { id: teamId } = await post('create', { title: 'Press', assetFolder: daemon.dataDir });
  const { members } = await post('member/add', { teamId, agentId: 'ada', title: 'Editor' });
  const document = { teamId, kind: 'charter', loadMode: 'always', title: 'Charter' };
  await post('knowledge/create', { ...document, contentMd: 'Never lie.' });
  // The member is an editor, so this charter must stay out of the instructions, although it is
  // loaded "always" like the first.
  await post('knowledge/create', { ...document, contentMd: 'Only for printers.', roleScope: 'Printer' });
  const memberId = recordOf(listOf(members)[0]).id;
  const { sessionId } = await post('message', { teamId, memberId, message: 'Hello', mode: 'queue' });

  const session = { sessionId, projectId: 'ada' };
  // The message is only queued, and the call returns before there is an answer. The session
  // belongs to the agent, whose id serves as the project's.
  await expect
    .poll(() => historyOf(session), { timeout: 10_000 })
    .toMatchObject([{}, { status: 'completed', servingModelId: 'simple' }]);
  const instructions = JSON.stringify(listOf(service.requests.at(-1)?.body.messages)[0]);
  // In JSON the line breaks are escaped, so `.*` reaches across the whole text. The pattern also
  // fixes the order: date, agent, team, role, what the group has to know, and last the remark on
  // choosing another model.
  expect(instructions).toMatch(
    /Today is \w+day, \w+ \d{1,2}, 20\d\d\..*Ada.*You love tables\..*Press.*Editor.*Never lie\..*another model has to be chosen/,
  );
  expect(instructions).not.toContain('printers');
});
