import { map } from 'nanostores';
import type { Agent } from '../../shared/api/agent_records';
import type { CapabilitySnapshot, RendererSpec } from '../../shared/api/capability_records';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import type { AssistantSessionSummary } from '../../shared/api/sessions/types';
import type { Expert } from '../../shared/api/space_settings';
import type { Team } from '../../shared/api/team_records';
import { getSpaceCapabilities } from '../data/capability_operations';
import { listExtensionBundles, listInstalledExtensions } from '../data/extension_operations';
import { listAssistantSessions } from '../data/session_operations';
import { invalidateTeamListCache } from '../data/team_operations';
import { createReadRepeats } from './read_repeats';
import { setRendererCatalog } from './renderer_catalog';
import { spaceAgents, spaceTeams } from './space_lists';
import { showExperts, spaceExperts, spaceSettingsRead } from './space_settings_store';
import { providerList } from './text_models';
import { refreshUsageSnapshot } from './usage_snapshot_store';

const LIFETIME_MS = 15_000;
const MAX_SPACES = 3;

export interface SpaceExtensions {
  installed: InstalledExtensionDto[];
  bundles: ExtensionBundle[];
}

/** The lists of a space that several screens need. */
interface SpaceCatalog {
  capabilities: CapabilitySnapshot;
  extensions: SpaceExtensions;
  assistantSessions: AssistantSessionSummary[];
}

type Kind = keyof SpaceCatalog;

interface SpaceCatalogEntry<Data> {
  data: Data;
  readAtMs: number;
}

type SpaceEntries = { readonly [K in Kind]?: SpaceCatalogEntry<SpaceCatalog[K]> };

export type SpaceCatalogLoaders = { [K in Kind]: (spaceId: string) => Promise<SpaceCatalog[K]> };

interface SpaceCatalogSurroundings {
  loaders: SpaceCatalogLoaders;
  /** The renderers follow the capabilities that were stored last. */
  setRendererCatalog(renderers?: RendererSpec[]): void;
  refreshUsageSnapshot(): Promise<unknown>;
}

const pause = (durationMs: number) => new Promise((resolve) => setTimeout(resolve, durationMs));

/** Keeps the lists of the last few spaces, so that a screen can show them before it has read them anew. */
export function createSpaceCatalogCache(surroundings: SpaceCatalogSurroundings) {
  const { loaders } = surroundings;
  /** By space id; components subscribe to the key that they show. */
  const spaces = map<Record<string, SpaceEntries | undefined>>({});
  const loads = new Map<string, { kind: Kind; spaceId: string; end: Promise<void> }>();
  /** Space ids, the one used last at the end. */
  const recentlyUsed = new Set<string>();
  /** How often each space was dropped: a load from before may not bring it back. */
  const evictions = new Map<string, number>();

  function markUsed(spaceId: string): void {
    recentlyUsed.delete(spaceId);
    recentlyUsed.add(spaceId);
  }

  function evictOthers(keptSpaceId: string): void {
    const busy = new Set([keptSpaceId, ...[...loads.values()].map(({ spaceId }) => spaceId)]);
    for (const spaceId of recentlyUsed) {
      if (Object.keys(spaces.get()).length <= MAX_SPACES) return;
      if (!spaces.get()[spaceId] || busy.has(spaceId)) continue;
      spaces.setKey(spaceId, undefined);
      evictions.set(spaceId, (evictions.get(spaceId) ?? 0) + 1);
    }
  }

  /** The list however old it is. */
  function getCached<K extends Kind>(kind: K, spaceId: string): SpaceCatalog[K] | null {
    markUsed(spaceId);
    return spaces.get()[spaceId]?.[kind]?.data ?? null;
  }

  function setCached<K extends Kind>(kind: K, spaceId: string, data: SpaceCatalog[K]): void {
    spaces.setKey(spaceId, { ...spaces.get()[spaceId], [kind]: { data, readAtMs: performance.now() } });
    if (kind === 'capabilities') applyRenderers(spaceId);
    markUsed(spaceId);
    evictOthers(spaceId);
  }

  function applyRenderers(spaceId: string): void {
    const capabilities = spaces.get()[spaceId]?.capabilities;
    if (capabilities) surroundings.setRendererCatalog(capabilities.data.renderers);
  }

  /** Reads a list unless it is fresh. Never fails: without an answer the old list stays. */
  async function load<K extends Kind>(kind: K, spaceId: string, force = false): Promise<void> {
    const known = spaces.get()[spaceId]?.[kind];
    if (!force && known && performance.now() - known.readAtMs <= LIFETIME_MS) return;
    const key = `${kind}:${spaceId}`;
    const running = loads.get(key);
    if (running) return running.end;

    const eviction = evictions.get(spaceId);
    const read = async () => {
      try {
        const data = await loaders[kind](spaceId);
        if (evictions.get(spaceId) === eviction) setCached(kind, spaceId, data);
      } catch {
        // The screens that need the list read it themselves and say what is wrong.
      } finally {
        if (loads.get(key) === own) loads.delete(key);
      }
    };
    const own = { kind, spaceId, end: Promise.resolve().then(read) };
    loads.set(key, own);
    return own.end;
  }

  let prefetchedId = '';
  const repeats = createReadRepeats(spaces, () => readRenderers(prefetchedId));

  /** Messages need them, whatever screen shows, and tell nobody when they are missing. */
  async function readRenderers(spaceId: string): Promise<void> {
    await load('capabilities', spaceId);
    if (spaceId !== prefetchedId) return;
    if (spaces.get()[spaceId]?.capabilities) repeats.end();
    else repeats.noteFailure();
  }

  /** Reads what the screens of a space will need, a few lists at a time. */
  async function prefetchSpaceCatalog(spaceId: string): Promise<void> {
    prefetchedId = spaceId;
    const loadAll = (...kinds: Kind[]) => Promise.all(kinds.map((kind) => load(kind, spaceId)));
    await Promise.all([
      spaceTeams(spaceId).readAhead(),
      spaceAgents(spaceId).readAhead(),
      loadAll('assistantSessions'),
    ]);
    await pause(60);
    await Promise.all([
      readRenderers(spaceId),
      providerList.readAhead(),
      loadAll('extensions'),
      spaceSettingsRead.readAhead(),
    ]);
    applyRenderers(spaceId);
    await pause(120);
    surroundings.refreshUsageSnapshot();
  }

  const getterOf =
    <K extends Kind>(kind: K) =>
    (spaceId: string) =>
      getCached(kind, spaceId);
  const setterOf =
    <K extends Kind>(kind: K) =>
    (spaceId: string, data: SpaceCatalog[K]) =>
      setCached(kind, spaceId, data);
  const loaderOf = (kind: Kind) => (spaceId: string, force?: boolean) => load(kind, spaceId, force);

  return {
    spaces,
    getCachedTeams: (spaceId: string) => spaceTeams(spaceId).known.get().value,
    setCachedTeams: (spaceId: string, teams: readonly Team[]) => spaceTeams(spaceId).set(teams),
    getCachedExperts: (_spaceId: string) => spaceSettingsRead.known.get().value && spaceExperts.get(),
    setCachedExperts: (_spaceId: string, experts: Record<string, Expert>) => showExperts(experts),
    getCachedAgents: (spaceId: string) => spaceAgents(spaceId).known.get().value,
    setCachedAgents: (spaceId: string, agents: readonly Agent[]) => spaceAgents(spaceId).set(agents),
    getCachedCapabilities: getterOf('capabilities'),
    setCachedCapabilities: setterOf('capabilities'),
    getCachedExtensions: getterOf('extensions'),
    setCachedExtensions: setterOf('extensions'),
    getCachedAssistantSessions: getterOf('assistantSessions'),
    setCachedAssistantSessions: setterOf('assistantSessions'),
    getCachedProviders: (_spaceId: string) => providerList.known.get().value,
    setCachedProviders: (_spaceId: string, providers: readonly ProviderRecord[]) =>
      providerList.set(providers),
    loadTeams: (spaceId: string, force = false) => spaceTeams(spaceId)[force ? 'read' : 'readAhead'](),
    loadExperts: (_spaceId: string, force = false) => spaceSettingsRead[force ? 'read' : 'readAhead'](),
    loadExtensions: loaderOf('extensions'),
    /** Nothing where they have never been read. */
    async loadProviders(_spaceId: string, force = false): Promise<readonly ProviderRecord[] | null> {
      await providerList[force ? 'read' : 'readAhead']();
      return providerList.known.get().value;
    },
    invalidateCachedTeams: invalidateTeamListCache,
    prefetchSpaceCatalog,
  };
}

export const spaceCatalogCache = createSpaceCatalogCache({
  loaders: {
    async capabilities(spaceId) {
      const { snapshot } = await getSpaceCapabilities({ spaceId });
      if (!snapshot) throw new Error('The daemon told no capabilities.');
      return snapshot;
    },
    async extensions(spaceId) {
      const [installed, bundles] = await Promise.all([
        listInstalledExtensions(),
        listExtensionBundles({ spaceId }),
      ]);
      return { installed, bundles };
    },
    assistantSessions: listAssistantSessions,
  },
  setRendererCatalog,
  refreshUsageSnapshot,
});
export const {
  getCachedCapabilities,
  getCachedAssistantSessions,
  setCachedAssistantSessions,
  prefetchSpaceCatalog,
} = spaceCatalogCache;
