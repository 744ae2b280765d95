import { expect, test } from 'vitest';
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
  expect(breakdown).toMatchObject({
    recentCalls: [
      { sessionId: session.sessionId, agentName: 'Assistant', outcome: 'success', toolCallCount: 4 },
    ],
    byTool: [{ toolName: 'file.list' }, { toolName: 'file.read', callCount: 2, errorCount: 1 }, {}],
    recentToolCalls: [{}, {}, { status: 'error', error: 'ENOENT: no such file: src/missing.ts' }, {}],
    contextComposition: { systemTokens: 420, currentUserTokens: 2 },
    executionObservability: { totalExecutions: 4, syncCount: 4 },
  });
  const later = await client.call('GetUsageBreakdown', { fromUnixMs: Date.now() + 1000 });
  expect(later).toMatchObject({ byModel: [], byTool: [] });
  const { availableProviders, availableAgents } = breakdown;
  expect(await client.call('GetUsageBreakdown', { modelId: 'unused' })).toMatchObject({
    byModel: [],
    availableProviders,
    availableModels: [expect.stringContaining('script'), 'unused'],
    availableAgents,
  });
  await daemon.stop();
});

test('counts each call of a model, also several of one turn and those for a summary', async () => {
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
  const requestCount = service.requests.length;
  expect([requestCount, await client.call('GetUsageOverview')]).toMatchObject([
    3,
    { requestCount, successCount: requestCount, errorCount: 0 },
  ]);
  await Promise.all([daemon.stop(), service.stop()]);
});
