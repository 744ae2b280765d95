import { afterAll, beforeAll, expect, test } from 'vitest';
import type { JsonRecord } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { SERVICE_KEY, startModelService, type TestModelService } from '../testing/model_service';
import { startDaemon, type TestDaemon } from '../testing/start_daemon';

let service: TestModelService;
let daemon: TestDaemon;
let client: DaemonClient;

beforeAll(async () => {
  [service, daemon] = await Promise.all([startModelService(), startDaemon()]);
  client = new DaemonClient(daemon);
  const models = ['steady', 'slow', 'endless', 'cut', 'busy', 'unheard'];
  const modelObjects = models.map((id) => ({ id, protocol: 'openai-compatible' }));
  const provider = { baseUrl: service.baseUrl, protocols: ['openai-compatible'], models, modelObjects };
  await client.call('UpsertProvider', { ...provider, name: 'Local', key: SERVICE_KEY });
});

afterAll(() => Promise.all([service.stop(), daemon.stop()]));

async function chat(request: object, react: (event: JsonRecord) => unknown = () => undefined) {
  const events: JsonRecord[] = [];
  const said = { requestId: 'request', providerName: 'Local', ...request };
  for await (const event of client.stream('StreamChat', said)) {
    events.push(event);
    await react(event);
  }
  return events;
}

test('gives a model the conversation and keeps what it answers', async () => {
  const session = await client.call('CreateSession', { projectId: '__assistant__' });
  for (const userPrompt of ['Hello', 'And then?']) await chat({ ...session, modelId: 'steady', userPrompt });
  const { messages } = await client.call('GetSessionHistory', session);
  expect(messages).toMatchObject([
    {},
    {
      orderedParts: [{ type: 'reasoning', text: 'Let me see.' }, { type: 'text' }],
      servingModelId: 'steady',
    },
    {},
    { content: 'I was given 3 messages and 0 pictures. You said: And then?', status: 'completed' },
  ]);
});
