/*
 * Plays one story against a scripted bridge: a local service is down at the first request and up
 * when the window gets the focus again. `isStarted` and `stored` are shared with the bridge's
 * answers, so changing them changes what the next call sees.
 */
import { expect, it, vi } from 'vitest';
import type { ProviderRecord } from '../../shared/api/provider_records';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { notify } from '../design/notify';
import { pageEvents } from '../stores/page_events';
import { capabilityCatalog } from './capability_catalog';
import { findFirstModels } from './provider_actions';

it('asks a service again when the user comes back from starting it', async () => {
  const told = vi.spyOn(notify, 'success').mockReturnValue('');
  const refused = vi.spyOn(notify, 'error').mockReturnValue('');
  let isStarted = false;
  let stored: ProviderRecord = {
    ...{ name: 'Ollama', displayName: null, type: 'ollama', providerType: 'ollama', driverKey: 'ollama' },
    ...{ protocols: ['openai-compatible'], models: [], modelObjects: [], isCustom: true, isLocal: true },
    ...{ credentialStatus: 'configured', loginStatus: null, authType: 'api_key', supportsDeviceFlow: false },
    ...{ enabled: true, routingStrategy: null, supportsQuota: false, groupCategory: null },
  };
  scriptBridge({
    getProviderDetails: async () => [stored],
    testProviderConnection: async () => ({
      ...{ success: isStarted, latencyMs: 1 },
      ...{ errorMessage: 'Down', models: ['qwen'] },
    }),
    async upsertCustomProvider(input) {
      // Keeps what was written, so that a later read of the providers returns it.
      stored = { ...stored, ...input, accounts: undefined, proxy: undefined };
      return { success: true, requiresRestart: false };
    },
  });
  // Comes first, as the provider is then asked for by its name alone.
  await capabilityCatalog.reloadProviders();
  await findFirstModels('Ollama');
  // The refusal has to arrive before the service starts, or the first request might already
  // succeed.
  await vi.waitFor(() => expect(refused.mock.calls).toEqual([['Down']]));

  isStarted = true;
  // Stands for the user coming back; nothing calls `findFirstModels` a second time here.
  pageEvents.dispatchEvent(new Event('focus'));
  await vi.waitFor(() => expect(told.mock.calls).toEqual([['已找到 1 个模型，可以开始对话了']]));
});
