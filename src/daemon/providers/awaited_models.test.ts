/*
 * Runs a whole daemon against a small local service to see when a provider without models gets its
 * first ones. One test starts the service only after the provider was added and later empties the
 * list of models; the other starts the daemon twice on the same data folder. In both, an empty
 * list is filled as long as no models were ever found, and stays empty afterwards.
 */
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { listOf, recordOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

test('a service that runs only after it was added answers where scripts did; one whose models were removed stays empty', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const server = createServer((request, response) => {
    request.resume();
    const answer =
      'data: {"choices":[{"delta":{"content":"Yes"},"finish_reason":"stop"}]}\n\ndata: [DONE]\n\n';
    // A GET is answered with the list of models, and a chat request with a streamed reply.
    response.end(request.method === 'GET' ? '{"data":[{"id":"late"}]}' : answer);
  });
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const port = Number(recordOf(server.address()).port);
  // Frees the port but keeps its number: the provider can be added with an address where nobody
  // answers yet, and the server can listen there later.
  server.close();
  await client.callRoute('/api/agents/save', { agent: { id: 'ada', name: 'Ada' } });
  const session = await client.callRoute('/api/agents/session', { agentId: 'ada' });
  // The daemon's own hints arrive as text of the answer, just like the words of a model, so one
  // helper reads both.
  const ask = async (userPrompt: string) => {
    let answer = '';
    for await (const { textDelta = '' } of client.stream('StreamChat', {
      ...session,
      requestId: 'r',
      userPrompt,
    }))
      answer += textDelta;
    return answer;
  };
  await client.call('UpsertProvider', { name: 'Painter', models: ['paint'], protocols: ['openai-images'] });
  // A provider that only paints doesn't count as one to talk with, so the hint still asks for a
  // provider.
  expect(await ask('Hello')).toContain('add a provider under Capabilities');
  const protocols = ['openai-compatible'];
  await client.call('UpsertProvider', { name: 'Late*', baseUrl: `http://127.0.0.1:${port}/v1`, protocols });
  // A window has asked the service while it had no model yet.
  await client.call('UpsertProvider', { name: 'Late*', models: [], modelObjects: [], protocols: [] });
  // The hint is Markdown, so the star in the name has to arrive escaped.
  expect(await ask('Hello')).toContain('- **Late\\*** does not answer. Start the service');
  // The hint follows the language of the question.
  expect(await ask('你好')).toContain('- **Late\\*** 没有响应。');

  await once(server.listen(port, '127.0.0.1'), 'listening');
  // Nothing was saved since the service came up, so the question itself must lead to the model.
  expect(await ask('And now?')).toBe('Yes');

  const listed = async () =>
    listOf((await client.call('GetCategoryModelCatalog')).items).map((model) => recordOf(model).modelId);
  expect(await listed()).toContain('late');
  // The same call as before the service ran, but now there are models to remove, so the empty list
  // has to last.
  await client.call('UpsertProvider', { name: 'Late*', models: [], modelObjects: [], protocols: [] });
  expect(await listed()).not.toContain('late');
  const { providers } = await client.call('ListProviders');
  // The empty `protocols` of that call have not replaced the ones given at first.
  expect(providers).toContainEqual(expect.objectContaining({ name: 'Late*', protocols }));
  // The service still runs and lists `late`, yet the model isn't fetched again.
  expect(await ask('Hello?')).toContain('- **Late\\*** has no model that one can talk with.');
  server.close().closeAllConnections();
  await daemon.stop();
});

test('a provider that an earlier version has kept without models gets its first ones, unless there were some before', async () => {
  const server = createServer((_request, response) => response.end('{"data":[{"id":"late"}]}'));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const baseUrl = `http://127.0.0.1:${recordOf(server.address()).port}/v1`;
  const dataDir = mkdtempSync(join(tmpdir(), 'tessarin-daemon-'));
  const folder = join(dataDir, 'plugin/datas/@tessarin.core');
  mkdirSync(folder, { recursive: true });
  const listModels = async () => {
    const provider = { name: 'Old', baseUrl, models: [], modelObjects: [], protocols: [] };
    // Each round writes the same provider without models, so the second start can differ only by
    // what the first has left elsewhere in the data folder.
    writeFileSync(join(folder, 'config.json'), JSON.stringify({ providers: [provider] }));
    const daemon = await startDaemon({ dataDir });
    const { providers } = await new DaemonClient(daemon).call('ListProviders');
    await daemon.stop();
    // The provider from the file is second in the daemon's list.
    return recordOf(listOf(providers)[1]).models;
  };
  expect(await listModels()).toEqual(['late']);
  expect(await listModels()).toEqual([]);
  server.close().closeAllConnections();
});
