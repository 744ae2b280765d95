/** The context window that a form shows as long as no other was chosen. */
export const USUAL_WINDOW_TOKENS = 200_000;

export const CONTEXT_SCHEME_IDS = [
  'shake',
  'soft-compact',
  'semantic-compact',
  'handoff',
  'snap-compact',
] as const;

export type ContextSchemeId = (typeof CONTEXT_SCHEME_IDS)[number];

export type WatermarkMode = 'percent' | 'absolute_tokens';

interface SchemeTunings {
  shake: {
    protectedToolOutputTokens: number;
    minShakeItemTokens: number;
    minShakeNetGainTokens: number;
    salienceShakeEnabled: boolean;
    salienceHeadLines: number;
    salienceTailLines: number;
    skeletonShakeEnabled: boolean;
  };
  'soft-compact': {
    supersedeReads: boolean;
    foldDeadEnds: boolean;
    pruneOldThoughts: boolean;
  };
  'semantic-compact': {
    maxPinnedTokens: number;
    pinBudgetRatio: number;
    pinThreshold: number;
    foldThreshold: number;
    weightError: number;
    weightPath: number;
    weightSymbol: number;
    weightBm25: number;
    weightRecency: number;
    headroomBackfillEnabled: boolean;
  };
  handoff: {
    summaryModelPolicy: 'same_then_fast' | 'fast_then_same';
    reinjectMaxRecentFiles: number;
    handoffMaxTokens: number;
  };
  'snap-compact': {
    maxUserGoalQuotes: number;
    maxFileLedgerEntries: number;
  };
}

export type ContextSchemeOf<Id extends ContextSchemeId> = {
  schemeId: Id;
  /** The position in the pipeline, from 1. */
  priority: number;
  enabled: boolean;
} & SchemeTunings[Id];

/** One step of the pipeline that compacts a full context. */
export type ContextScheme = { [Id in ContextSchemeId]: ContextSchemeOf<Id> }[ContextSchemeId];

/** Compaction of idle sessions: a warm pass soon after the last activity, a cold one later. */
export interface IdleCompact {
  enabled: boolean;
  watermarkMode: WatermarkMode;
  warmDelaySeconds: number;
  warmWatermarkPercent: number;
  warmWatermarkTokens: number;
  warmAllowLlmHandoff: boolean;
  coldDelaySeconds: number;
  coldWatermarkPercent: number;
  coldWatermarkTokens: number;
}

export interface StorageGc {
  enabled: boolean;
  maxDbSizeMb: number;
  retentionDays: number;
  batchDeleteLimit: number;
  incrementalVacuumPages: number;
  minRetainRecentCompactions: number;
}

/** How the daemon keeps the working memory of a space's sessions small. */
export interface ContextStrategy {
  enabled: boolean;
  /** Which of the two sets of watermarks counts. */
  watermarkMode: WatermarkMode;
  hardWatermarkPercent: number;
  targetAfterCompactPercent: number;
  skipHandoffIfBelowPercent: number;
  hardWatermarkTokens: number;
  targetAfterCompactTokens: number;
  skipHandoffIfBelowTokens: number;
  defaultContextWindowTokens: number;
  reserveOutputTokens: number;
  safetyBufferTokens: number;
  protectedTailTokens: number;
  protectedTailMinTurns: number;
  maxOverflowRetries: number;
  pipeline: ContextScheme[];
  idleCompact: IdleCompact;
  storageGc: StorageGc;
}
