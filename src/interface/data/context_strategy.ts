/*
 * Turns stored context strategies, which may be partial or hold members of the wrong kind, into
 * complete records, and merges one editor's changes into a newer stored strategy. Given values are
 * laid over the defaults, and the pipeline is brought to hold every known scheme once. After that
 * the place in the array is what counts: priorities are rewritten from it. The merge relies on
 * this by handing over schemes without a priority, in the order that should win.
 */
import {
  CONTEXT_SCHEME_IDS,
  type ContextScheme,
  type ContextSchemeId,
  type ContextSchemeOf,
  type ContextStrategy,
  type IdleCompact,
  type StorageGc,
  USUAL_WINDOW_TOKENS,
} from '../../shared/api/context_strategy';
import { isRecord, listOf, recordOf } from '../../shared/api/json_record';
import { withOwnChanges } from './own_changes';

/** The choices for a manual compaction: the whole ladder, or one scheme of it. */
export const CONTEXT_COMPACT_STRATEGIES = ['auto', ...CONTEXT_SCHEME_IDS] as const;

/** How a provider spreads its requests over its accounts. */
export const RUNTIME_ROUTING_STRATEGIES = ['smart', 'order', 'round_robin', 'least_used'] as const;

export const DEFAULT_IDLE_COMPACT: Readonly<IdleCompact> = {
  enabled: true,
  watermarkMode: 'percent',
  warmDelaySeconds: 240,
  warmWatermarkPercent: 55,
  warmWatermarkTokens: 96_000,
  warmAllowLlmHandoff: true,
  coldDelaySeconds: 900,
  coldWatermarkPercent: 35,
  coldWatermarkTokens: 64_000,
};

export const DEFAULT_STORAGE_GC: Readonly<StorageGc> = {
  enabled: true,
  maxDbSizeMb: 64,
  retentionDays: 30,
  batchDeleteLimit: 500,
  incrementalVacuumPages: 200,
  minRetainRecentCompactions: 3,
};

const DEFAULT_LIMITS: Readonly<Omit<ContextStrategy, 'pipeline' | 'idleCompact' | 'storageGc'>> = {
  enabled: true,
  watermarkMode: 'percent',
  hardWatermarkPercent: 85,
  targetAfterCompactPercent: 30,
  skipHandoffIfBelowPercent: 50,
  hardWatermarkTokens: 160_000,
  targetAfterCompactTokens: 48_000,
  skipHandoffIfBelowTokens: 80_000,
  defaultContextWindowTokens: USUAL_WINDOW_TOKENS,
  reserveOutputTokens: 8192,
  safetyBufferTokens: 4096,
  protectedTailTokens: 24_000,
  protectedTailMinTurns: 4,
  maxOverflowRetries: 2,
};

/**
 * The priority 0 is only a placeholder that `defaultContextScheme` replaces. The mapped type
 * demands an entry for each scheme id, so a new id doesn't compile until it has defaults here.
 */
const DEFAULT_SCHEMES: { readonly [Id in ContextSchemeId]: Readonly<ContextSchemeOf<Id>> } = {
  shake: {
    enabled: true,
    protectedToolOutputTokens: 40_000,
    minShakeItemTokens: 64,
    minShakeNetGainTokens: 16_000,
    salienceShakeEnabled: true,
    salienceHeadLines: 8,
    salienceTailLines: 12,
    skeletonShakeEnabled: true,
    schemeId: 'shake',
    priority: 0,
  },
  'soft-compact': {
    enabled: true,
    supersedeReads: true,
    foldDeadEnds: true,
    pruneOldThoughts: true,
    schemeId: 'soft-compact',
    priority: 0,
  },
  'semantic-compact': {
    enabled: true,
    maxPinnedTokens: 12_000,
    pinBudgetRatio: 0.25,
    pinThreshold: 2.5,
    foldThreshold: 0.8,
    weightError: 3,
    weightPath: 1.5,
    weightSymbol: 1.2,
    weightBm25: 0.8,
    weightRecency: 0.6,
    headroomBackfillEnabled: true,
    schemeId: 'semantic-compact',
    priority: 0,
  },
  handoff: {
    enabled: true,
    summaryModelPolicy: 'same_then_fast',
    reinjectMaxRecentFiles: 8,
    handoffMaxTokens: 4096,
    schemeId: 'handoff',
    priority: 0,
  },
  'snap-compact': {
    enabled: true,
    maxUserGoalQuotes: 8,
    maxFileLedgerEntries: 20,
    schemeId: 'snap-compact',
    priority: 0,
  },
};

/** The given members over the defaults; one that is empty or of another kind says nothing. */
function withDefaults<Defaults extends object>(
  defaults: Defaults,
  given: object | null | undefined,
): Defaults {
  // The shared defaults are copied first, since the loop writes into the result.
  const result = { ...defaults };
  for (const [name, value] of Object.entries(given ?? {})) {
    const isKnown = name in result;
    // A known name needs a value of the default's `typeof`: 0 and false pass, while the text '85'
    // for a number is ignored. Ranges aren't checked. An unknown name is kept unless its value is
    // undefined or null.
    const isUsable = isKnown ? typeof value === typeof Reflect.get(result, name) : value !== undefined;
    if (value !== null && isUsable) Object.assign(result, { [name]: value });
  }
  return result;
}

export function defaultContextScheme(schemeId: ContextSchemeId, priority: number): ContextScheme {
  return { ...DEFAULT_SCHEMES[schemeId], priority };
}

/** Priorities are positions: 1, 2, 3 and so on. */
export function renumberPipeline(pipeline: readonly ContextScheme[]): ContextScheme[] {
  return pipeline.map((scheme, index) => ({ ...scheme, priority: index + 1 }));
}

export function reorderPipeline(
  pipeline: readonly ContextScheme[],
  from: number,
  to: number,
): ContextScheme[] {
  const reordered = [...pipeline];
  // An index outside the list finds nothing here, so the order stays and the result is merely a
  // renumbered copy.
  const moved = reordered[from];
  if (moved && reordered[to] && from !== to) {
    // Removing comes before inserting, so `to` is the index in the finished list: moving 0 to 2 in
    // a, b, c, d gives b, c, a, d.
    reordered.splice(from, 1);
    reordered.splice(to, 0, moved);
  }
  return renumberPipeline(reordered);
}

/** Every scheme exactly once: the stored ones in their order, then those that are missing. */
export function normalizeContextPipeline(stored?: readonly unknown[] | null): ContextScheme[] {
  const schemes = new Map<ContextSchemeId, ContextScheme>();
  const entries = (stored ?? []).flatMap((entry, index) => {
    if (!isRecord(entry)) return [];
    // The place is counted in the stored list, with unusable entries included: a record without
    // priority at index 1 gets order 2 even if index 0 was dropped.
    return { entry, order: typeof entry.priority === 'number' ? entry.priority : index + 1 };
  });
  // The sort is stable, so entries of equal priority keep their stored order.
  for (const { entry } of entries.sort((left, right) => left.order - right.order)) {
    const schemeId = CONTEXT_SCHEME_IDS.find((id) => id === entry.schemeId);
    // Of repeated schemes the one with the lowest order wins; unknown ids are skipped.
    if (!schemeId || schemes.has(schemeId)) continue;
    // A stored priority may overwrite the 0 here, which does no harm because the final renumbering
    // replaces it.
    schemes.set(schemeId, withDefaults(defaultContextScheme(schemeId, 0), entry));
  }
  // A map keeps the order of insertion, so the missing schemes land behind the stored ones.
  for (const schemeId of CONTEXT_SCHEME_IDS) {
    if (!schemes.has(schemeId)) schemes.set(schemeId, defaultContextScheme(schemeId, 0));
  }
  return renumberPipeline([...schemes.values()]);
}

/** The complete record in its fixed order, so that two of them can be compared. */
export function normalizeContextStrategy(stored?: Partial<ContextStrategy> | null): ContextStrategy {
  const given = recordOf(stored);
  // Only the names of the limits are picked, which drops unknown members at the top level. Their
  // order comes from `DEFAULT_LIMITS`, whatever the order in the stored record.
  const known = Object.keys(DEFAULT_LIMITS).map((name) => [name, given[name]]);
  return {
    ...withDefaults(DEFAULT_LIMITS, Object.fromEntries(known)),
    pipeline: normalizeContextPipeline(listOf(given.pipeline)),
    idleCompact: withDefaults(DEFAULT_IDLE_COMPACT, recordOf(given.idleCompact)),
    storageGc: withDefaults(DEFAULT_STORAGE_GC, recordOf(given.storageGc)),
  };
}

/** The strategy as it is stored now, with what was changed of it since it was `before`. */
export function withChangedStrategy(
  latest: ContextStrategy,
  before: ContextStrategy,
  own: ContextStrategy,
): ContextStrategy {
  // The priority is taken out, so that a scheme that was only moved doesn't look like one whose
  // tuning was changed.
  const schemesOf = ({ pipeline }: ContextStrategy) =>
    Object.fromEntries(pipeline.map(({ priority: _place, ...scheme }) => [scheme.schemeId, scheme]));
  const orderOf = ({ pipeline }: ContextStrategy) => pipeline.map(({ schemeId }) => schemeId);
  const schemes = withOwnChanges(schemesOf(latest), schemesOf(before), schemesOf(own));
  // Order is merged as a whole: if the editor moved anything, its full order wins, otherwise the
  // latest stored order stays.
  const isReordered = orderOf(own).join() !== orderOf(before).join();
  // The `pipeline` below must come after the spread, because it replaces the one that the general
  // merge yields.
  return {
    ...withOwnChanges(latest, before, own),
    pipeline: normalizeContextPipeline(orderOf(isReordered ? own : latest).map((id) => schemes[id])),
  };
}
