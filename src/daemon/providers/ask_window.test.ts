/*
 * Lets `askWindow` question a local HTTP server that answers from a small table of routes, and
 * checks whether it returns a number, null for a service that never tells, or undefined for one to
 * be asked again.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { expect, test } from 'vitest';
import { recordOf } from '../../shared/api/json_record';
import { askWindow } from './ask_window';

const running = { models: [{ name: 'gemma:latest', context_length: 4096 }] };
/**
 * Without a size in `model`, `askWindow` has to go on to the second list.
 */
const listed = (model: object) => ({ '/v1/models': { data: [{ id: 'gemma', ...model }] } });

test.each<[string, Record<string, object>, number | null | undefined]>([
  ['a loaded model of Ollama', { '/api/ps': running }, 4096],
  ['one that is loaded for it', { '/api/ps': { models: [] }, '/api/generate': running }, 4096],
  ['a model of llama.cpp', listed({ meta: { n_ctx: 8192, n_ctx_train: 131_072 } }), 8192],
  [
    'a loaded model of LM Studio',
    { ...listed({}), '/api/v0/models': { data: [{ id: 'gemma', loaded_context_length: 4096 }] } },
    4096,
  ],
  [
    'one that is not loaded yet',
    { ...listed({}), '/api/v0/models': { data: [{ id: 'gemma', max_context_length: 131_072 }] } },
    undefined,
  ],
  ['a service that never tells', listed({}), null],
  ['a service that is not ready', {}, undefined],
])('learns the room of %s', async (_what, routes, tokens) => {
  // A copy, as a POST adds to it and the table of cases should stay as written.
  const answers = { ...routes };
  const server = createServer((request, response) => {
    const answer = answers[request.url ?? ''];
    // A loaded model shows from then on.
    if (answer && request.method === 'POST') answers['/api/ps'] = answer;
    // A route that is not in the table fails, which makes `askWindow` try its next address.
    response.writeHead(answer ? 200 : 404).end(JSON.stringify(answer ?? {}));
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const baseUrl = `http://127.0.0.1:${recordOf(server.address()).port}/v1`;
  // `isWanted` permits the loading that the second case depends on.
  expect(await askWindow(fetch, { name: 'Local', baseUrl }, 'gemma', { isWanted: true })).toBe(tokens);
  server.close().closeAllConnections();
});
