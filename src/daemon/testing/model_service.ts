/**
 * A service for tests that speaks the protocols of model providers. The model's id says how it answers:
 *
 *   steady   word by word, after some reasoning; it tells what it was given
 *   slow     a word every 200 ms
 *   endless  goes on until it is stopped
 *   cut      the connection ends in the middle of a sentence
 *   busy     refuses as many requests as it gets
 *   simple   takes neither pictures nor functions, and five messages at most
 *
 * All of them may be made harder to get on with, as local servers often are: see `Demands`.
 */
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { isRecord, type JsonRecord, listOf, recordOf, textOf } from '../../shared/api/json_record';
import { type Dialect, findDialect, type PlannedCall } from './model_dialects';

export const SERVICE_KEY = 'sk-of-the-test-service';
const MODELS = ['steady', 'slow', 'endless', 'cut', 'busy', 'simple'];
const WORDS_BEFORE_THE_CUT = 3;
const FEWEST_TOKENS = 1200;

interface ReceivedRequest {
  path: string;
  body: JsonRecord;
  /** Whether the caller ended the connection before the answer was whole. */
  wasStopped: boolean;
}

/** A model's answer to one request, as the test wants it. */
export interface PlannedAnswer {
  text: string;
  calls?: readonly PlannedCall[];
  /** How the service says that the answer has ended, where it isn't the usual way. */
  end?: string;
}

/** A service's demands on its callers; by itself it asks for nothing but a key. */
export interface Demands {
  /** Refuses a conversation in which neighbouring messages are of one role, as many templates do. */
  alternatingRoles?: boolean;
  /** Refuses instructions in a message of their own. */
  noSystemRole?: boolean;
  /** How long callers wait for the first sign of an answer. */
  firstWordAfterMs?: number;
  /** Refuses a request whose messages have more characters. */
  longestContext?: number;
  /** Tells the room of its running model, as Ollama does, in tokens. */
  runsWith?: number;
  /** Why it refuses a request; null when it doesn't, and an empty text where it hangs up. */
  refuse?: (body: JsonRecord) => string | null;
  /** Sends all callers to the same path of another service. */
  movedTo?: string;
}

export interface TestModelService {
  baseUrl: string;
  requests: ReceivedRequest[];
  stop(): Promise<void>;
}

const partsOf = ({ content }: JsonRecord): JsonRecord[] =>
  typeof content === 'string' ? [{ type: 'text', text: content }] : listOf(content).map(recordOf);

const countPictures = (body: JsonRecord): number =>
  listOf(body.messages)
    .map(recordOf)
    .flatMap(partsOf)
    .filter(({ type }) => type === 'image_url').length;

/** Tells what the model was given, so that the conversation itself shows it. */
function echo(body: JsonRecord): PlannedAnswer {
  const said = listOf(body.messages)
    .map(recordOf)
    .filter(({ role }) => role !== 'system');
  const texts = partsOf(said.at(-1) ?? {}).filter(({ type }) => type === 'text');
  const given = `${said.length} messages and ${countPictures(body)} pictures`;
  return { text: `I was given ${given}. You said: ${textOf(texts.at(-1) ?? {}, 'text')}` };
}

const lengthOf = (body: JsonRecord): number =>
  listOf(body.messages)
    .map(recordOf)
    .flatMap(partsOf)
    .reduce((sum, part) => sum + textOf(part, 'text').length, 0);

/** Why a template can't take a conversation; null when it can. Calls and their results don't count as turns. */
function findRefusal(body: JsonRecord, demands: Demands): string | null {
  const messages = listOf(body.messages).map(recordOf);
  const { alternatingRoles, noSystemRole, longestContext = Number.POSITIVE_INFINITY } = demands;
  if (noSystemRole && messages.some(({ role }) => role === 'system')) return 'System role not supported';
  const turns = messages.filter(({ role, tool_calls: calls }) =>
    role === 'user' ? true : role === 'assistant' && !calls,
  );
  if (alternatingRoles && turns.some(({ role }, index) => (role === 'user') !== (index % 2 === 0))) {
    return 'Conversation roles must alternate user/assistant/user/assistant/...';
  }
  const length = lengthOf(body);
  return length > longestContext
    ? `This model's maximum context length is ${longestContext}. Your messages resulted in ${length}.`
    : null;
}

async function readJson(request: IncomingMessage): Promise<JsonRecord> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  return chunks.length > 0 ? recordOf(JSON.parse(Buffer.concat(chunks).toString('utf8'))) : {};
}

function answerJson(response: ServerResponse, status: number, value: object): void {
  response.writeHead(status, { 'content-type': 'application/json' });
  response.end(JSON.stringify(value));
}

const refuse = (response: ServerResponse, status: number, message: string): void =>
  answerJson(response, status, { error: { message } });

async function stream(
  response: ServerResponse,
  dialect: Dialect,
  model: string,
  { text, calls = [], end }: PlannedAnswer,
  length: number,
): Promise<void> {
  const tokens = Math.max(FEWEST_TOKENS, Math.ceil(length / 4));
  const send = (frames: object[] = []) => {
    for (const frame of frames) response.write(`data: ${JSON.stringify(frame)}\n\n`);
  };
  const words = text.split(/(?<= )/);
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  send(dialect.begin(tokens));
  if (text) send(dialect.think?.('Let me see.'));
  for (let index = 0; index < words.length || model === 'endless'; index += 1) {
    if (response.destroyed) return;
    if (model === 'cut' && index === WORDS_BEFORE_THE_CUT) {
      response.destroy();
      return;
    }
    send(dialect.say(words[index % words.length] ?? ''));
    await wait(model === 'slow' ? 200 : 5);
  }
  send(dialect.end(tokens, calls, end));
  response.end('data: [DONE]\n\n');
}

function keyOf({ headers }: IncomingMessage): string {
  const key = headers['x-api-key'] ?? headers['x-goog-api-key'] ?? headers.authorization ?? '';
  return String(key).replace('Bearer ', '');
}

/** `plan` may have a model answer in another way than by telling what it was given, or call a function. */
export async function startModelService(
  plan: (body: JsonRecord) => PlannedAnswer | undefined = () => undefined,
  demands: Demands = {},
): Promise<TestModelService> {
  const requests: ReceivedRequest[] = [];

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const body = await readJson(request);
    const path = request.url ?? '';
    if (demands.movedTo) {
      response.writeHead(307, { location: new URL(path, demands.movedTo).href }).end();
      return;
    }
    const key = keyOf(request);
    if (key !== SERVICE_KEY) return refuse(response, 401, `Incorrect API key provided: ${key}`);
    if (path === '/api/ps' && demands.runsWith)
      return answerJson(response, 200, { models: [{ name: 'steady', context_length: demands.runsWith }] });
    if (path === '/v1/models') return answerJson(response, 200, { data: MODELS.map((id) => ({ id })) });

    if (request.method === 'GET') return refuse(response, 404, 'Not found');

    const received: ReceivedRequest = { path, body, wasStopped: false };
    requests.push(received);
    response.once('close', () => {
      received.wasStopped = !response.writableFinished;
    });
    const dialect = findDialect(path);
    if (!dialect) return refuse(response, 404, 'Not found');
    const model = textOf(body, 'model') || (/models\/(\w+):/.exec(path)?.[1] ?? '');
    if (!MODELS.includes(model)) return refuse(response, 404, `The model ${model} does not exist`);
    if (model === 'busy') return refuse(response, 429, 'Rate limit reached');
    if (model === 'simple') {
      if (countPictures(body) > 0) return refuse(response, 400, 'This model takes no image input');
      if (body.tools) return refuse(response, 400, 'This model does not support tools');
      if (listOf(body.messages).length > 5) return refuse(response, 400, 'The prompt is too long');
    }
    const refusal = demands.refuse?.(body) ?? findRefusal(body, demands);
    if (refusal === '') return void request.socket.destroy();
    if (refusal !== null) return refuse(response, 400, refusal);
    await wait(demands.firstWordAfterMs ?? 0);
    await stream(response, dialect, model, plan(body) ?? echo(body), lengthOf(body));
  }

  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => refuse(response, 500, String(error)));
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  const address = server.address();
  return {
    baseUrl: `http://127.0.0.1:${isRecord(address) ? address.port : ''}/v1`,
    requests,
    async stop() {
      server.close();
      server.closeAllConnections();
    },
  };
}
