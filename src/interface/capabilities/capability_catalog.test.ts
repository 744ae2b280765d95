/*
 * Takes the catalog through three reads of the capabilities: one fails, one succeeds, one fails
 * again. It checks that the drivers come from the separate list while there are no capabilities,
 * and that a later failure adds an error without removing what was known.
 */
import { expect, it, vi } from 'vitest';
import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import type { InstalledExtensionDto } from '../../shared/api/extension_records';
import type { ProviderDriverSpec, ProviderRecord } from '../../shared/api/provider_records';
import { activeSpaceRead } from '../stores/active_space_read';
import { createLiveRead } from '../stores/live_read';
import { createCapabilityCatalog } from './capability_catalog';

it('names the drivers of providers also without the capabilities, and keeps what it knows when a read fails', async () => {
  const what = { zh: '能力', en: 'the capabilities' };
  // One answer for each read, in order; null makes that read fail.
  const answers: (string | null)[] = [null, 'own', null];
  const capabilities = createLiveRead<CapabilitySnapshot>(what, async () => {
    const name = answers.shift();
    if (!name) throw new Error('down');
    return { tools: [{ name }], providerDrivers: [{ id: name }] };
  }, []);
  const published: (readonly ProviderDriverSpec[])[] = [];
  const catalog = createCapabilityCatalog({
    capabilities: activeSpaceRead(() => capabilities),
    extensions: createLiveRead<readonly InstalledExtensionDto[]>(what, async () => [], []),
    providers: createLiveRead(what, async (): Promise<readonly ProviderRecord[]> => [], []),
    listProviderDrivers: async () => [{ id: 'fallback' }],
    publishDrivers: (drivers) => published.push(drivers),
    publishProviders() {},
  });
  const shown = () => {
    const { snapshot, drivers, isLoading, loadError } = catalog.state.get();
    return [snapshot?.tools?.[0]?.name, drivers[0]?.id, isLoading, loadError];
  };
  // Keeps the computed state mounted, as a page that shows it would.
  catalog.state.listen(() => {});
  catalog.follow();
  await vi.waitFor(() => expect(shown()).toEqual([undefined, 'fallback', false, 'down']));
  const refreshing = catalog.refresh();
  // Looked at before the refresh has ended: the old error is gone, loading is told, and the
  // fallback drivers are still there.
  expect(shown()).toEqual([undefined, 'fallback', true, null]);
  await refreshing;
  expect(shown()).toEqual(['own', 'own', false, null]);
  await catalog.refresh();
  expect(shown()).toEqual(['own', 'own', false, 'down']);
  // The first list that other screens got is the fallback and not an empty one; the last is that
  // of the capabilities.
  expect([published[0], published.at(-1)]).toEqual([[{ id: 'fallback' }], [{ id: 'own' }]]);
});
