/**
 * A service for tests that speaks the protocol of model providers. The model's id says how it answers:
 *
 *   steady   word by word, after some reasoning; it tells what it was given
 *   slow     a word every 200 ms
 *   endless  goes on until it is stopped
 *   cut      the connection ends in the middle of a sentence
 *   busy     refuses as many requests as it gets
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { type JsonRecord, listOf, recordOf, textOf } from '../../shared/api/json_record';

export const SERVICE_KEY = 'sk-of-the-test-service';
const MODELS = ['steady', 'slow', 'endless', 'cut', 'busy'];

export interface ReceivedRequest {
  path: string;
  body: JsonRecord;
  /** Whether the caller ended the connection before the answer was whole. */
  wasStopped: boolean;
}

/** What a model does in answer to a request; without words it only calls the function. */
export interface PlannedAnswer {
  words: readonly string[];
  call?: { name: string; arguments: JsonRecord };
}

export interface TestModelService {
  baseUrl: string;
  requests: ReceivedRequest[];
  stop(): Promise<void>;
}

const partsOf = (message: JsonRecord): JsonRecord[] =>
  typeof message.content === 'string'
    ? [{ type: 'text', text: message.content }]
    : listOf(message.content).map(recordOf);

/** Tells what the model was given, so a test sees it in the conversation itself. */
function echo(body: JsonRecord): PlannedAnswer {
  const messages = listOf(body.messages)
    .map(recordOf)
    .filter(({ role }) => role !== 'system');
  const pictures = messages.flatMap(partsOf).filter(({ type }) => type === 'image_url');
  const latest = textOf(partsOf(messages.at(-1) ?? {}).findLast(({ type }) => type === 'text') ?? {}, 'text');
  const given = `${messages.length} messages and ${pictures.length} pictures`;
  return { words: `I was given ${given}. You said: ${latest}`.split(/(?<= )/) };
}

async function readJson(request: IncomingMessage): Promise<JsonRecord> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return chunks.length > 0 ? recordOf(JSON.parse(Buffer.concat(chunks).toString('utf8'))) : {};
}

function refuse(response: ServerResponse, status: number, message: string): void {
  response.writeHead(status, { 'content-type': 'application/json' });
  response.end(JSON.stringify({ error: { message } }));
}

async function stream(
  response: ServerResponse,
  model: string,
  { words, call }: PlannedAnswer,
): Promise<void> {
  const send = (delta: object, finish: string | null = null) =>
    response.write(
      `data: ${JSON.stringify({ id: 'c1', model, choices: [{ index: 0, delta, finish_reason: finish }] })}\n\n`,
    );
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  send({ role: 'assistant', reasoning_content: 'Let me see.' });
  const pause = model === 'slow' ? 200 : 5;
  for (let index = 0; index < words.length || model === 'endless'; index += 1) {
    if (response.destroyed) return;
    if (model === 'cut' && index === 3) {
      response.destroy();
      return;
    }
    send({ content: words[index % words.length] });
    await wait(pause);
  }
  const described = call && { name: call.name, arguments: JSON.stringify(call.arguments) };
  if (described) send({ tool_calls: [{ index: 0, id: 'call1', type: 'function', function: described }] });
  send({}, call ? 'tool_calls' : 'stop');
  const usage = { prompt_tokens: 1200, completion_tokens: 34, total_tokens: 1234 };
  response.end(`data: ${JSON.stringify({ id: 'c1', model, choices: [], usage })}\n\ndata: [DONE]\n\n`);
}

/** `plan` may answer a request in another way than by telling what was given. */
export async function startModelService(
  plan: (body: JsonRecord) => PlannedAnswer | undefined = () => undefined,
): Promise<TestModelService> {
  const requests: ReceivedRequest[] = [];

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const body = await readJson(request);
    const key = request.headers.authorization?.replace('Bearer ', '');
    if (key !== SERVICE_KEY) return refuse(response, 401, `Incorrect API key provided: ${key}`);
    if (request.url === '/v1/models') {
      response.writeHead(200, { 'content-type': 'application/json' });
      response.end(JSON.stringify({ data: MODELS.map((id) => ({ id })) }));
      return;
    }
    const received: ReceivedRequest = { path: request.url ?? '', body, wasStopped: false };
    requests.push(received);
    response.once('close', () => {
      received.wasStopped = !response.writableFinished;
    });
    const model = textOf(body, 'model');
    if (request.url !== '/v1/chat/completions') return refuse(response, 404, 'Not found');
    if (!MODELS.includes(model)) return refuse(response, 404, `The model ${model} does not exist`);
    if (model === 'busy') return refuse(response, 429, 'Rate limit reached');
    await stream(response, model, plan(body) ?? echo(body));
  }

  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => refuse(response, 500, String(error)));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  return {
    baseUrl: `http://127.0.0.1:${port}/v1`,
    requests,
    async stop() {
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
