import { expect, it } from 'vitest';
import { createCapabilityBridgeStore } from './capability_bridge_store';
import { createMemoryPageStorage } from './testing/memory_storage';

it('follows which providers the daemon has and which of them are ready', () => {
  const store = createCapabilityBridgeStore(
    createMemoryPageStorage({
      'tessarin.capability_bridge.v1':
        '{"providers":{"gone":{},"kimi":{"displayName":"Kimi","models":["",7]}}}',
    }),
    new EventTarget(),
  );
  let updates = 0;
  const remove = store.subscribe(() => {
    updates += 1;
  });
  store.syncFromBackendProviders([
    { name: ' kimi ', credentialStatus: 'configured', models: ['k2', ' '] },
    { name: 'grok', loginStatus: 'logged_in', enabled: false },
    { name: 'codex', displayName: 'Codex', credentialStatus: 'expired' },
    { name: ' ', isLocal: true },
  ]);
  remove();
  const unready = { enabled: false, models: [] };
  expect(store.getProviders()).toEqual([
    { providerKey: 'kimi', displayName: 'Kimi', enabled: true, isReady: true, models: ['k2'] },
    { providerKey: 'grok', displayName: 'grok', ...unready, isReady: true },
    { providerKey: 'codex', displayName: 'Codex', ...unready, isReady: false },
  ]);

  store.syncProviderState({ providerKey: 'grok', enabled: true, isReady: true });
  expect(store.getProviders()[1]).toEqual({
    providerKey: 'grok',
    displayName: 'grok',
    enabled: true,
    isReady: true,
    models: [],
  });
  expect(store.mergeProviderDisplayNames({ codex: 'Mine', kimi: '' })).toEqual({
    kimi: 'Kimi',
    grok: 'grok',
    codex: 'Mine',
  });
  expect(updates).toBe(1);
});
