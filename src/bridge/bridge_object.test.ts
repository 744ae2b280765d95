/*
 * Tests the object that the page gets as its bridge, with a recording transport in place of the
 * desktop. Calls go in through the bridge's members, and the tests compare the channels and
 * payloads that arrive at the transport, or what the answer does to the location. The location is
 * a plain object with a hash, so no browser is needed.
 */
import { describe, expect, it } from 'vitest';
import { bridgeTable } from '../shared/api/bridge/bridge_table';
import type { PageTransport } from '../shared/api/page_transport';
import { createBridgeObject } from './bridge_object';

/**
 * Every invoke resolves to the same given answer. Both invoke and send record into one list, so
 * the order across the two can be compared.
 */
function createTransport(answer: unknown = null) {
  const sent: [channel: string, payload: unknown][] = [];
  const transport: PageTransport = {
    operatingSystem: 'freebsd',
    invoke: async (channel, payload) => {
      sent.push([channel, payload]);
      return answer;
    },
    send: (channel, payload) => sent.push([channel, payload]),
    subscribe: () => () => {},
    // Throws so that the bridge has to use its fallback for paths.
    getPathForFile: () => {
      throw new Error('no path');
    },
  };
  return { transport, sent };
}

describe('the bridge object', () => {
  it('has every member and names other systems linux', () => {
    const bridge = createBridgeObject(createTransport().transport, { hash: '' });
    // The members that are not functions are taken out first; what remains, with the relay's own
    // members, must yield "function" as its only type.
    const { isDesktop, platform, browserRelay, ...members } = bridge;
    const kinds = [members, browserRelay].flatMap(Object.values).map((member) => typeof member);
    expect(new Set(kinds)).toEqual(new Set(['function']));
    // Extra members are allowed here, but a name from the table that the bridge lacks fails.
    expect(Object.keys(bridge)).toEqual(expect.arrayContaining(Object.keys(bridgeTable)));
    expect([isDesktop, platform]).toEqual([true, 'linux']);
  });

  it('packs the payloads of the members that take more than they forward', async () => {
    const { transport, sent } = createTransport();
    const bridge = createBridgeObject(transport, { hash: '' });
    await bridge.getCurrentTurnContext('s1');
    await bridge.getCurrentTurnContext({ sessionId: 's2' });
    await bridge.listProjectTodos('p1');
    // A project named in the filter wins over the first argument, so p2 is sent.
    await bridge.listProjectTodos('p1', { status: 'open', projectId: 'p2' });
    // With an object as the first argument the second is ignored: no status is sent.
    await bridge.listProjectTodos({ projectId: 'p1' }, { status: 'open' });
    await bridge.ensureTeamConnectorSession('team', 'connector');
    // A missing address is sent as null, while an empty one stays an empty string.
    await bridge.newInAppBrowserTab();
    await bridge.newInAppBrowserTab('');
    await bridge.browserRelay.updatePort(5);
    bridge.minimizeWindow();
    expect(sent).toEqual([
      ['desktop:get-current-turn-context', { sessionId: 's1' }],
      ['desktop:get-current-turn-context', { sessionId: 's2' }],
      ['desktop:project-todos-list', { projectId: 'p1' }],
      ['desktop:project-todos-list', { projectId: 'p2', status: 'open' }],
      ['desktop:project-todos-list', { projectId: 'p1' }],
      ['desktop:team-connector-session-ensure', { teamId: 'team', connectorId: 'connector' }],
      ['desktop:browser-new-tab', null],
      ['desktop:browser-new-tab', ''],
      ['desktop:browser-relay-update-port', { port: 5 }],
      ['desktop:window-minimize', undefined],
    ]);
  });

  // Only an answer with a non-empty tabId, for an input that doesn't ask to stay, moves the hash
  // from #work to #browser. An answer of null must leave it alone without throwing.
  it.each([
    ['an opened tab', 'https://a.example', { tabId: 't1' }, '#browser'],
    ['a tab that leaves the route alone', { url: 'x', stayOnCurrentRoute: true }, { tabId: 't1' }, '#work'],
    ['a refused tab', 'https://a.example', { tabId: '' }, '#work'],
    ['an address for another program', 'mailto:a@b.example', null, '#work'],
  ])('shows the browser after %s only where it should', async (_name, input, answer, hash) => {
    const location = { hash: '#work' };
    await createBridgeObject(createTransport(answer).transport, location).openInAppBrowserTab(input);
    expect(location.hash).toBe(hash);
  });

  // The transport throws for both objects: the first still has a path of its own, the second gives
  // an empty string instead of an error.
  it('falls back to the path of a file object, then to nothing', () => {
    const bridge = createBridgeObject(createTransport().transport, { hash: '' });
    expect([bridge.getPathForFile({ path: '/a' }), bridge.getPathForFile({})]).toEqual(['/a', '']);
  });
});
