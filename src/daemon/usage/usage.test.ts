import { expect, test } from 'vitest';
import { DaemonClient } from '../testing/daemon_client';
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
  await daemon.stop();
});
