/*
 * Reads the lists of a space ahead of its screens in two waves, and offers what the shared stores
 * know through one object. The values live in those stores, not here: the getters answer the last
 * known value, the setters hand one over, and the loaders read. What this module holds itself is
 * the following of one space, which passes the renderers of its capabilities on to the renderer
 * catalogue.
 */
import type { Agent } from '../../shared/api/agent_records';
import type { CapabilitySnapshot } from '../../shared/api/capability_records';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import type { Expert } from '../../shared/api/space_settings';
import type { Team } from '../../shared/api/team_records';
import { activeSpaceRead } from './active_space_read';
import type { LiveRead } from './live_read';
import { setRendererCatalog } from './renderer_catalog';
import {
  assistantSessionList,
  extensionCatalogue,
  installedExtensions,
  spaceAgents,
  spaceCapabilities,
  spaceTeams,
} from './space_lists';
import { showExperts, spaceExperts, spaceSettingsRead } from './space_settings_store';
import { providerList } from './text_models';
import { refreshUsageSnapshot } from './usage_snapshot_store';
import { windowNews } from './window_news';

const pause = (durationMs: number) => new Promise((resolve) => setTimeout(resolve, durationMs));

interface SpaceExtensions {
  installed: readonly InstalledExtensionDto[];
  bundles: readonly ExtensionBundle[];
}

type Reading = Pick<LiveRead<unknown>, 'read' | 'readAhead'>;

/** Never fails: without an answer the old one stays. */
const load = ({ read, readAhead }: Reading, force = false): Promise<void> => (force ? read() : readAhead());

/**
 * One for the whole module: following another space ends the former. It starts empty, so that the
 * first call has something to call.
 */
let stopRenderers = () => {};

/**
 * Messages need them, whatever screen shows, and tell nobody when they are missing: they are read until they are there,
 * and again when another window may have brought an extension or taken one away.
 */
function followRenderers(spaceId: string): void {
  stopRenderers();
  const { known, live, read } = spaceCapabilities(spaceId);
  // Empty at first, because subscribe calls its listener at once and, with a value already known,
  // that happens before any reading has been set up.
  let stopReading = () => {};
  const stopFollowing = known.subscribe(({ value }) => {
    // Until there is an answer the catalogue keeps what it had, even from another space.
    if (!value) return;
    setRendererCatalog(value.renderers);
    stopReading();
  });
  // Listening keeps the reading going; the first value ends it through stopReading, while the
  // subscription to known stays and passes on later answers.
  if (!known.get().value) stopReading = live.listen(() => {});
  const stopNews = windowNews.onChange(() => void read());
  stopRenderers = () => {
    stopReading();
    stopFollowing();
    stopNews();
  };
}

/** Reads what the screens of a space will need, a few lists at a time. */
export async function prefetchSpaceCatalog(spaceId: string): Promise<void> {
  await Promise.all(
    [spaceTeams(spaceId), spaceAgents(spaceId), assistantSessionList].map((list) => load(list)),
  );
  await pause(60);
  // Of two prefetches that overlap, the one that gets here last decides whose renderers are
  // followed.
  followRenderers(spaceId);
  await Promise.all(
    [
      spaceCapabilities(spaceId),
      providerList,
      installedExtensions,
      extensionCatalogue(spaceId),
      spaceSettingsRead,
    ].map((list) => load(list)),
  );
  await pause(120);
  // Not waited for: the prefetch can complete before the usage is there.
  void refreshUsageSnapshot();
}

/** Access to all that is known of a space, however old, under one name for each kind. */
export const spaceCatalogCache = {
  getCachedTeams: (spaceId: string) => spaceTeams(spaceId).known.get().value,
  setCachedTeams: (spaceId: string, teams: readonly Team[]) => spaceTeams(spaceId).set(teams),
  // The settings are looked at first, since spaceExperts gives an empty record when nothing has
  // been read, which would look like a space without experts.
  getCachedExperts: (_spaceId: string) => spaceSettingsRead.known.get().value && spaceExperts.get(),
  setCachedExperts: (_spaceId: string, experts: Record<string, Expert>) => showExperts(experts),
  getCachedAgents: (spaceId: string) => spaceAgents(spaceId).known.get().value,
  setCachedAgents: (spaceId: string, agents: readonly Agent[]) => spaceAgents(spaceId).set(agents),
  getCachedCapabilities: (spaceId: string) => spaceCapabilities(spaceId).known.get().value,
  setCachedCapabilities: (spaceId: string, snapshot: CapabilitySnapshot) =>
    spaceCapabilities(spaceId).set(snapshot),
  getCachedExtensions(spaceId: string): SpaceExtensions | null {
    const installed = installedExtensions.known.get().value;
    const bundles = extensionCatalogue(spaceId).known.get().value;
    // Both or nothing; an empty list counts as known.
    return installed && bundles && { installed, bundles };
  },
  // Only the bundles belong to the space: the installed extensions change for all spaces at once.
  setCachedExtensions(spaceId: string, { installed, bundles }: SpaceExtensions): void {
    installedExtensions.set(installed);
    extensionCatalogue(spaceId).set(bundles);
  },
  getCachedAssistantSessions: (_spaceId: string) => assistantSessionList.known.get().value,
  setCachedAssistantSessions: (_spaceId: string, sessions: AssistantSessionSummary[]) =>
    assistantSessionList.set(sessions),
  getCachedProviders: (_spaceId: string) => providerList.known.get().value,
  setCachedProviders: (_spaceId: string, providers: readonly ProviderRecord[]) => providerList.set(providers),
  loadTeams: (spaceId: string, force?: boolean) => load(spaceTeams(spaceId), force),
  loadExperts: (_spaceId: string, force?: boolean) => load(spaceSettingsRead, force),
  async loadExtensions(spaceId: string, force?: boolean): Promise<void> {
    await Promise.all([load(installedExtensions, force), load(extensionCatalogue(spaceId), force)]);
  },
  /** Nothing where they have never been read. */
  async loadProviders(_spaceId: string, force?: boolean): Promise<readonly ProviderRecord[] | null> {
    // A reading that fails doesn't throw here, so that the next line then answers the older list.
    await load(providerList, force);
    return providerList.known.get().value;
  },
  // Clears nothing itself, but starts a read without waiting for it.
  invalidateCachedTeams: () => void activeSpaceRead(spaceTeams).read(),
  prefetchSpaceCatalog,
};

export const { getCachedCapabilities } = spaceCatalogCache;
