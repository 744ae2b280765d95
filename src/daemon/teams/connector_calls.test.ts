import { once } from 'node:events';
import { createServer } from 'node:net';
import { expect, test } from 'vitest';
import { listOf, recordOf, textOf } from '../../shared/api/json_record';
import { DaemonClient } from '../testing/daemon_client';
import { startDaemon } from '../testing/start_daemon';

const PATIENCE = { timeout: 10_000 };

test('takes calls at the address of a connector, for that one only, and there again after a restart', async () => {
  let daemon = await startDaemon();
  let client = new DaemonClient(daemon);
  const post = (action: string, request: object) => client.callRoute(`/api/v1/teams/${action}`, request);
  const { id: teamId } = await post('create', { title: 'Press', assetFolder: daemon.dataDir });
  await client.callRoute('/api/agents/save', { agent: { id: 'ada', name: 'Ada' } });
  const { members } = await post('member/add', { teamId, agentId: 'ada' });
  await post('member/lead', { teamId, memberId: recordOf(listOf(members)[0]).id });
  const connect = async (name: string, ingressEnabled: boolean) => {
    const request = { teamId, pluginId: 'hook', name, ingressEnabled, capabilities: ['ingress'] };
    return recordOf((await post('connectors/upsert', request)).connector);
  };
  const [quiet, waking] = [await connect('Quiet', false), await connect('Waking', true)];
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  const send = async (address: string, body: string) =>
    (await fetch(address, { method: 'POST', body, headers })).status;
  const heardBy = async ({ id }: typeof quiet) => {
    const { events } = await client.getRoute(
      `/api/v1/teams/connectors/events?teamId=${teamId}&connectorId=${id}`,
    );
    return listOf(events).flatMap((event) => recordOf(event).payload ?? []);
  };

  const address = textOf(quiet, 'webhookUrl');
  const other = textOf(waking, 'webhookUrl');
  const crossed = address.slice(0, address.lastIndexOf('/')) + other.slice(other.lastIndexOf('/'));
  const { origin } = new URL(address);
  expect([
    await send(address, '{"text":"Hi"}'),
    await send(address, 'no JSON, a=b'),
    await send(address, 'a=1&b=c+d'),
    await send(crossed, '{}'),
    await send(`${origin}/api/v1/teams/connectors`, '{}'),
    await send(address, 'x'.repeat(1024 * 1024 + 1)),
  ]).toEqual([200, 200, 200, 404, 404, 413]);
  const heard = [{ a: '1', b: 'c d' }, 'no JSON, a=b', { text: 'Hi' }];
  expect(await heardBy(quiet)).toEqual(heard);

  // The second one waits for the end of the first one's turn, which never comes.
  for (const text of ['silence', 'early']) await send(other, text);
  await daemon.kill();
  const occupant = createServer().listen(Number(new URL(address).port), '127.0.0.1');
  await once(occupant, 'listening');
  daemon = await startDaemon(daemon);
  client = new DaemonClient(daemon);
  occupant.close();
  await expect.poll(() => send(other, '{"late":1}').catch(() => 0), PATIENCE).toBe(200);
  expect([await heardBy(quiet), await heardBy(waking)]).toEqual([heard, [{ late: 1 }, 'early', 'silence']]);
  const { session } = await post('connectors/session', { teamId, connectorId: waking.id });
  const { sessionId } = recordOf(session);
  const questions = async () => {
    const { messages } = await client.call('GetSessionHistory', { sessionId, projectId: 'ada' });
    const asked = listOf(messages)
      .map(recordOf)
      .filter(({ role }) => role === 'user');
    return asked.map(({ content }) => /silence|early|late/.exec(String(content))?.[0]);
  };
  await expect.poll(questions, PATIENCE).toEqual(['silence', 'early', 'late']);
  await daemon.stop();
});
