/*
 * Checks the relay's port and address rules, then how its operations behave without the desktop:
 * first with no transport at all, then with the client that asks the page's server through a
 * scripted fetch. The transport is state of the operations module, so it has to be reset between
 * tests.
 */
import { afterEach, describe, expect, it } from 'vitest';
import {
  buildRelayWsUrl,
  createEmptyRelayStatus,
  validateRelayPort,
} from '../../shared/api/browser_relay_address';
import { createBrowserRelayClient } from './browser_relay_client';
import {
  exportBrowserRelayExtension,
  getBrowserRelayPairingInfo,
  getBrowserRelayStatus,
  setBrowserRelayTransport,
  updateBrowserRelayPort,
} from './browser_relay_operations';
import { removeBridge } from './testing/scripted_bridge';

// A transport left in place would win over the bridge in the tests that follow.
afterEach(() => setBrowserRelayTransport(null));

it('knows the ports and addresses of the relay', () => {
  // Both ends of the range are valid, and a fraction is not.
  expect([1023, 1024, 65_535, 65_536, 2000.5].map(validateRelayPort)).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
  // Port 80 is out of range and the host is blank, so the second address falls back to both
  // defaults; the third shows that a host is trimmed.
  expect([buildRelayWsUrl(), buildRelayWsUrl(80, ' '), buildRelayWsUrl(2000, ' h ')]).toEqual([
    'ws://127.0.0.1:19820/relay/ws',
    'ws://127.0.0.1:19820/relay/ws',
    'ws://h:2000/relay/ws',
  ]);
  expect(createEmptyRelayStatus(80, 'h')).toMatchObject({
    port: 80,
    host: 'h',
    wsUrl: 'ws://h:19820/relay/ws',
  });
});

describe('without the desktop', () => {
  it('answers that the relay is off', async () => {
    removeBridge();
    expect(await getBrowserRelayStatus()).toEqual(createEmptyRelayStatus());
    expect(await getBrowserRelayPairingInfo()).toBeNull();
    expect(await exportBrowserRelayExtension({ targetDir: '/x' })).toMatchObject({
      ok: false,
      targetDir: '/x',
    });
    await expect(updateBrowserRelayPort(2000)).rejects.toThrow('当前桌面桥接尚未就绪');
    // Port 1 gets the message about the number, not the one about the desktop, which pins down
    // that the port is checked first.
    await expect(updateBrowserRelayPort(1)).rejects.toThrow('请输入 1024 到 65535 之间的有效端口号');
  });

  it('asks the server of the page through the client', async () => {
    const requests: unknown[] = [];
    // Served in order: the first status read gets the listening state, the activation gets 404,
    // and later requests find the queue empty and throw 'offline'.
    const answers = [Response.json({ state: 'listening' }), new Response(null, { status: 404 })];
    removeBridge({
      fetch: async (address, options) => {
        requests.push([address, options?.body]);
        const answer = answers.shift();
        if (!answer) throw new Error('offline');
        return answer;
      },
    });
    setBrowserRelayTransport(createBrowserRelayClient());
    expect(await getBrowserRelayStatus()).toEqual({ state: 'listening' });
    const client = createBrowserRelayClient();
    expect(await client.activateTab({ tabId: 3 })).toEqual({ ok: false, error: 'HTTP 404' });
    expect(await client.detachTab({ all: true })).toEqual({ ok: false, error: 'offline' });
    // The same 'offline' error that the detachment reports is turned into the empty status here.
    expect(await client.getStatus()).toEqual(createEmptyRelayStatus());
    await expect(getBrowserRelayPairingInfo()).rejects.toThrow('Browser relay bridge unavailable');
    expect(requests.slice(0, 3)).toEqual([
      ['/api/v1/browser/relay/status', undefined],
      ['/api/v1/browser/relay/tabs/activate', '{"tabId":3}'],
      ['/api/v1/browser/relay/tabs/detach', '{"all":true}'],
    ]);
  });
});
