import { beforeEach, expect, test, vi } from 'vitest';
import { adaptBrowserSessionStatus } from './session_status_adapter';

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
  return () => vi.useRealTimers();
});

const unknown = {
  running: true,
  url: null,
  title: null,
  tabId: null,
  proxyLabel: null,
  profilePath: '',
  passkeySupported: false,
  loading: null,
  sessionId: null,
  timeline: null,
  updatedAtUnixMs: 1000,
};

test.each<[string, unknown, object | undefined]>([
  ['nothing known', {}, unknown],
  ['a list', [{}], undefined],
  [
    'the status inside the event',
    {
      running: true,
      sessionId: 's',
      payloadJson: ' {"url":"","running":false,"driver":"relay","browserName":"","timeline":[1]}',
    },
    { ...unknown, running: false, url: '', sessionId: 's', driver: 'relay', timeline: [1] },
  ],
  ['no JSON inside', { payloadJson: '[1]', loading: true, tabId: 5 }, { ...unknown, loading: true }],
  [
    'a proxy password',
    {
      payload: { activeUrl: 'http://u:p@host/', title: 'http://u:p@host/', proxyLabel: 'SOCKS5://u:p@h:1' },
    },
    { ...unknown, url: 'http://u:***@host/', title: 'http://u:p@host/', proxyLabel: 'SOCKS5://u:***@h:1' },
  ],
])('%s', (_name, payload, status) => {
  expect(adaptBrowserSessionStatus(payload)).toEqual(status);
});
