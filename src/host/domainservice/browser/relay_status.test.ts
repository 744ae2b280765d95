import { beforeEach, expect, test, vi } from 'vitest';
import { adaptHubBrowserRelayEvent, normalizeRelayConnectionStatus } from './relay_status';

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
  return () => vi.useRealTimers();
});

const offline = {
  state: 'offline',
  listening: false,
  host: '127.0.0.1',
  port: 19820,
  wsUrl: 'ws://127.0.0.1:19820/relay/ws',
  connectedBrowsers: [],
  attachedTabs: [],
  activeTabId: null,
  lastError: null,
  updatedAt: 1000,
};

test('a status keeps what can be read', () => {
  const status = normalizeRelayConnectionStatus({
    state: 'connected',
    listening: 1,
    host: ' localhost ',
    port: 80,
    connectedBrowsers: [
      { connectionId: ' c ', browserKind: 'opera', browserName: ' ', capabilities: ['tabs', 1], tabCount: 2 },
      { browserId: ' ' },
      null,
    ],
    attachedTabs: [
      { tabId: ' 12 ', connectionId: 'c', browserKind: 'edge', title: 't', sessionId: '', active: false },
      { tabId: '12a' },
      { tabId: 0 },
      { tabId: 1.5 },
    ],
    activeTabId: '12',
    updatedAt: 5,
  });
  expect(status).toEqual({
    ...offline,
    state: 'connected',
    host: 'localhost',
    port: 80,
    wsUrl: 'ws://localhost:80/relay/ws',
    connectedBrowsers: [
      {
        browserId: 'c',
        connectionId: 'c',
        browserKind: 'unknown',
        browserName: 'Chrome',
        capabilities: ['tabs'],
        attachedTabCount: 2,
      },
    ],
    attachedTabs: [
      {
        tabId: 12,
        browserId: 'c',
        connectionId: 'c',
        browserKind: 'edge',
        title: 't',
        url: '',
        active: false,
        debuggerAttached: true,
      },
    ],
    updatedAt: 5,
  });
});

const listening = { ...offline, state: 'listening' };
test.each<[string, unknown, object | undefined]>([
  ['BrowserRelayUpdated', {}, offline],
  ['browser.relay_updated', { data: { state: 'listening' }, state: 'error' }, listening],
  [
    'ProjectEventChanged',
    { topic: 'browser_relay_updated', payloadJson: '{"state":"listening"}' },
    listening,
  ],
  ['ProjectEventChanged', { topic: 'browser_relay_updated', payloadJson: '{' }, undefined],
  ['ProjectEventChanged', { eventType: 'queue_updated', topic: 'browser_relay_updated' }, undefined],
  ['QueueUpdated', { topic: 'browser_relay_updated' }, undefined],
  ['BrowserRelayUpdated', [], undefined],
])('%s %o', (name, payload, status) => {
  expect(adaptHubBrowserRelayEvent(name, payload)).toEqual(status);
});
