/*
 * Plays chats through a client against a started daemon and compares the usage figures with what
 * the turns are known to have done. The first test names no provider; the other two register a
 * local HTTP server as `Local`, so that its replies and token counts are in the test's hands. Each
 * chat stream is read to its end before the figures are asked for, because a turn is written down
 * when it ends.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { recordOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { SERVICE_KEY, startModelService } from '../testing/model_service';
import { startDaemon } from '../testing/start_daemon';

test('tells what the turns took, by model, tool and part of the context', async () => {
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  for await (const _event of client.stream('StreamChat', {
    ...session,
    requestId: 'r1',
    userPrompt: 'tools',
  })) {
    // To its end.
  }
  const overview = await client.call('GetUsageOverview');
  const breakdown = await client.call('GetUsageBreakdown');
  expect(overview).toMatchObject({ requestCount: 1, toolCallTotal: 4, toolErrorCount: 1, storeStatus: 'ok' });
  // An empty object matches any entry, yet the arrays must agree in length: three tools share four
  // calls, two of them `file.read`, which leaves one call for each of the others.
  expect(breakdown).toMatchObject({
    recentCalls: [
      { sessionId: session.sessionId, agentName: 'Assistant', outcome: 'success', toolCallCount: 4 },
    ],
    byTool: [{ toolName: 'file.list' }, { toolName: 'file.read', callCount: 2, errorCount: 1 }, {}],
    recentToolCalls: [{}, {}, { status: 'error', error: 'ENOENT: no such file: src/missing.ts' }, {}],
    contextComposition: { systemTokens: 420, currentUserTokens: 2 },
    executionObservability: { totalExecutions: 4, syncCount: 4 },
  });
  // A period that begins a second from now holds no call, so both lists come back empty.
  const later = await client.call('GetUsageBreakdown', { fromUnixMs: Date.now() + 1000 });
  expect(later).toMatchObject({ byModel: [], byTool: [] });
  const { availableProviders, availableAgents } = breakdown;
  // The filter empties the sums but not the choices: providers and agents stay as before, and the
  // wanted model is listed although nothing has used it.
  expect(await client.call('GetUsageBreakdown', { modelId: 'unused' })).toMatchObject({
    byModel: [],
    availableProviders,
    availableModels: [expect.stringContaining('script'), 'unused'],
    availableAgents,
  });
  await daemon.stop();
});

test('counts each call of a model, also several of one turn and those for a summary', async () => {
  // The reply hangs on the body: the first request gets a tool call, the one that carries the
  // tool's result gets text, and so does the one for the summary. That makes three requests.
  const service = await startModelService((body) =>
    /"role":"tool"|Write the summary/.test(JSON.stringify(body))
      ? { text: 'Here she is.' }
      : { text: '', calls: [{ name: 'create_agent', arguments: { name: 'Zoe' } }] },
  );
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const modelObjects = [{ id: 'steady', protocol: 'openai-compatible' }];
  const provider = { name: 'Local', baseUrl: service.baseUrl, key: SERVICE_KEY, models: ['steady'] };
  await client.call('UpsertProvider', { ...provider, modelObjects, protocols: ['openai-compatible'] });
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  const request = {
    ...session,
    requestId: 'r1',
    providerName: 'Local',
    modelId: 'steady',
    userPrompt: 'Zoe?',
  };
  for await (const _event of client.stream('StreamChat', request)) {
    // To its end.
  }
  await client.callRoute('/api/v1/sessions/compact', session);
  // Taken from the service itself, so the daemon's count is held against what really arrived.
  const requestCount = service.requests.length;
  expect([requestCount, await client.call('GetUsageOverview')]).toMatchObject([
    3,
    { requestCount, successCount: requestCount, errorCount: 0 },
  ]);
  await Promise.all([daemon.stop(), service.stop()]);
});

test('counts neither what a service has refused nor what it can’t have counted', async () => {
  // Kept as strings, because a number of this size would lose its last digits before it reached
  // the JSON below.
  const counts = { Impossible: '18446744073709551615', Fine: '9' };
  const server = createServer(async (request, response) => {
    const said = await text(request);
    const [, count] = Object.entries(counts).find(([word]) => said.includes(word)) ?? [];
    if (!count) return response.writeHead(400).end('{"error":{"message":"Refused"}}');
    const usage = `{"prompt_tokens":${count},"completion_tokens":1}`;
    response.end(
      `data: {"choices":[{"delta":{"content":"Yes"},"finish_reason":"stop"}]}\n\ndata: {"choices":[],"usage":${usage}}\n\n`,
    );
  });
  // Port 0 lets the system choose; `address()` knows the port once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const daemon = await startDaemon();
  const client = new DaemonClient(daemon);
  const baseUrl = `http://127.0.0.1:${recordOf(server.address()).port}/v1`;
  await client.call('UpsertProvider', { name: 'Local', baseUrl, models: ['m'] });
  const totals: unknown[] = [];
  for (const userPrompt of ['Fine', 'Refuse', 'Impossible']) {
    // A new session for each prompt: the server searches the whole body, and a history with "Fine"
    // in it would get the wrong reply.
    const session = await client.call('CreateSession', { projectId: '__assistant__' });
    for await (const _event of client.stream('StreamChat', { ...session, requestId: 'r', userPrompt })) {
      // To its end.
    }
    totals.push((await client.call('GetUsageOverview')).tokenTotal);
  }
  // The totals run on over the sessions: 9 + 1 = 10 after the first prompt, and still 10 after the
  // refused one.
  expect(totals.slice(0, 2)).toEqual([10, 10]);
  expect(totals[2]).toBeLessThan(5000);
  await daemon.stop();
  // Connections kept alive would otherwise hold the server open after `close()`.
  server.close().closeAllConnections();
});
