/*
 * Describes, as plain data, which settings of the context strategy can be edited, under which
 * label and in which steps. The grid component walks such a list and draws a control for each
 * entry, reading and writing the named member of the record it was given. The lists are typed by
 * the record they belong to, so a misspelt or removed member fails at compile time, not as an
 * empty control. Where the watermark mode matters, the mode is the key that selects the list. The
 * order of a list is the order on the screen.
 */
import type {
  ContextSchemeId,
  ContextSchemeOf,
  ContextStrategy,
  IdleCompact,
  StorageGc,
  WatermarkMode,
} from '../../../shared/api/context_strategy';
import type { MessageKey } from '../../texts/message_keys';

/** A setting in a record: a number with its step, else a switch. */
export interface TuningField<Owner> {
  /**
   * Restricted to string keys, because the name also serves as the React key and as the member
   * name in the change that is sent back.
   */
  field: keyof Owner & string;
  labelKey: MessageKey;
  /**
   * Its presence alone decides the control. A numeric setting without a step would be drawn as a
   * switch, and its first change would store a boolean.
   */
  step?: number;
  /**
   * Handed on to the number field as its lower bound. Only handoffMaxTokens sets it here, to 512,
   * the same as its step.
   */
  min?: number;
}

/**
 * These are direct members of the strategy, not of a nested record. Both modes list the same three
 * settings in the same order, once in percent and once in tokens, so a setting added to one mode
 * usually needs its counterpart in the other. Since the record is keyed by the mode type, a new
 * mode won't compile until it has a list.
 */
export const WATERMARK_FIELDS: Readonly<Record<WatermarkMode, readonly TuningField<ContextStrategy>[]>> = {
  percent: [
    { field: 'hardWatermarkPercent', labelKey: 'settings.space.ctxHardPercent', step: 1 },
    { field: 'targetAfterCompactPercent', labelKey: 'settings.space.ctxTargetPercent', step: 1 },
    { field: 'skipHandoffIfBelowPercent', labelKey: 'settings.space.ctxSkipHandoffPercent', step: 1 },
  ],
  absolute_tokens: [
    { field: 'hardWatermarkTokens', labelKey: 'settings.space.ctxHardTokens', step: 1000 },
    { field: 'targetAfterCompactTokens', labelKey: 'settings.space.ctxTargetTokens', step: 500 },
    { field: 'skipHandoffIfBelowTokens', labelKey: 'settings.space.ctxSkipHandoffTokens', step: 1000 },
  ],
};

/**
 * Direct members of the strategy that don't depend on the watermark mode. Four are token amounts
 * with steps of 256 or 1000; the last two are plain counts with a step of 1.
 */
export const BUDGET_FIELDS: readonly TuningField<ContextStrategy>[] = [
  { field: 'defaultContextWindowTokens', labelKey: 'settings.space.ctxDefaultWindow', step: 1000 },
  { field: 'reserveOutputTokens', labelKey: 'settings.space.ctxReserveOutput', step: 256 },
  { field: 'safetyBufferTokens', labelKey: 'settings.space.ctxSafetyBuffer', step: 256 },
  { field: 'protectedTailTokens', labelKey: 'settings.space.ctxTailTokens', step: 1000 },
  { field: 'protectedTailMinTurns', labelKey: 'settings.space.ctxTailMinTurns', step: 1 },
  { field: 'maxOverflowRetries', labelKey: 'settings.space.ctxOverflowRetries', step: 1 },
];

/**
 * Tied to one scheme id, so that its fields can name only members of that scheme.
 */
interface SchemeRow<Id extends ContextSchemeId> {
  nameKey: MessageKey;
  badgeKey: MessageKey;
  fields: readonly TuningField<ContextSchemeOf<Id>>[];
}

/**
 * The mapped type demands one row for each scheme id and checks each row's fields against its own
 * scheme. Adding an id to the shared type therefore breaks compilation here until a row exists,
 * and the pipeline list can look up any scheme without a fallback. The order of the rows has no
 * effect on the order of the pipeline. Entries without a step, such as supersedeReads, become
 * switches, while fractions such as pinBudgetRatio use small steps like 0.05.
 */
export const SCHEMES: { readonly [Id in ContextSchemeId]: SchemeRow<Id> } = {
  shake: {
    nameKey: 'settings.space.ctxShakeName',
    badgeKey: 'settings.space.ctxShakeBadge',
    fields: [
      { field: 'protectedToolOutputTokens', labelKey: 'settings.space.ctxProtectedToolOutput', step: 1000 },
      { field: 'minShakeItemTokens', labelKey: 'settings.space.ctxMinShakeItem', step: 16 },
      { field: 'minShakeNetGainTokens', labelKey: 'settings.space.ctxMinShakeGain', step: 500 },
      { field: 'salienceHeadLines', labelKey: 'settings.space.ctxSalienceHead', step: 1 },
      { field: 'salienceTailLines', labelKey: 'settings.space.ctxSalienceTail', step: 1 },
      { field: 'salienceShakeEnabled', labelKey: 'settings.space.ctxSalienceShake' },
      { field: 'skeletonShakeEnabled', labelKey: 'settings.space.ctxSkeletonShake' },
    ],
  },
  'soft-compact': {
    nameKey: 'settings.space.ctxSoftName',
    badgeKey: 'settings.space.ctxSoftBadge',
    fields: [
      { field: 'supersedeReads', labelKey: 'settings.space.ctxSupersedeReads' },
      { field: 'foldDeadEnds', labelKey: 'settings.space.ctxFoldDeadEnds' },
      { field: 'pruneOldThoughts', labelKey: 'settings.space.ctxPruneOldThoughts' },
    ],
  },
  'semantic-compact': {
    nameKey: 'settings.space.ctxSemanticName',
    badgeKey: 'settings.space.ctxSemanticBadge',
    fields: [
      { field: 'maxPinnedTokens', labelKey: 'settings.space.ctxMaxPinned', step: 500 },
      { field: 'pinBudgetRatio', labelKey: 'settings.space.ctxPinBudgetRatio', step: 0.05 },
      { field: 'pinThreshold', labelKey: 'settings.space.ctxPinThreshold', step: 0.1 },
      { field: 'foldThreshold', labelKey: 'settings.space.ctxFoldThreshold', step: 0.05 },
      { field: 'weightError', labelKey: 'settings.space.ctxWeightError', step: 0.1 },
      { field: 'weightPath', labelKey: 'settings.space.ctxWeightPath', step: 0.1 },
      { field: 'weightSymbol', labelKey: 'settings.space.ctxWeightSymbol', step: 0.1 },
      { field: 'weightBm25', labelKey: 'settings.space.ctxWeightBm25', step: 0.1 },
      { field: 'weightRecency', labelKey: 'settings.space.ctxWeightRecency', step: 0.1 },
      { field: 'headroomBackfillEnabled', labelKey: 'settings.space.ctxHeadroomBackfill' },
    ],
  },
  handoff: {
    nameKey: 'settings.space.ctxHandoffName',
    badgeKey: 'settings.space.ctxHandoffBadge',
    fields: [
      { field: 'reinjectMaxRecentFiles', labelKey: 'settings.space.ctxReinjectFiles', step: 1 },
      { field: 'handoffMaxTokens', labelKey: 'settings.space.ctxHandoffMaxTokens', step: 512, min: 512 },
    ],
  },
  'snap-compact': {
    nameKey: 'settings.space.ctxSnapName',
    badgeKey: 'settings.space.ctxSnapBadge',
    fields: [
      { field: 'maxUserGoalQuotes', labelKey: 'settings.space.ctxMaxGoalQuotes', step: 1 },
      { field: 'maxFileLedgerEntries', labelKey: 'settings.space.ctxMaxFileLedger', step: 1 },
    ],
  },
};

/**
 * Shared by both modes below. The const assertion keeps the field name as a literal type; widened
 * to string, it would no longer fit a field of the idle record.
 */
const WARM_DELAY = { field: 'warmDelaySeconds', labelKey: 'settings.space.ctxWarmDelay', step: 10 } as const;
const COLD_DELAY = { field: 'coldDelaySeconds', labelKey: 'settings.space.ctxColdDelay', step: 10 } as const;
/**
 * Has no step, so it is drawn as a switch.
 */
const WARM_HANDOFF = { field: 'warmAllowLlmHandoff', labelKey: 'settings.space.ctxWarmLlm' } as const;

/**
 * Each mode puts the delay before the watermark, first for warm and then for cold. Only the two
 * watermark entries differ: percent steps by 1, tokens by 1000.
 */
export const IDLE_FIELDS: Readonly<Record<WatermarkMode, readonly TuningField<IdleCompact>[]>> = {
  percent: [
    WARM_DELAY,
    { field: 'warmWatermarkPercent', labelKey: 'settings.space.ctxWarmPercent', step: 1 },
    COLD_DELAY,
    { field: 'coldWatermarkPercent', labelKey: 'settings.space.ctxColdPercent', step: 1 },
    WARM_HANDOFF,
  ],
  absolute_tokens: [
    WARM_DELAY,
    { field: 'warmWatermarkTokens', labelKey: 'settings.space.ctxWarmTokens', step: 1000 },
    COLD_DELAY,
    { field: 'coldWatermarkTokens', labelKey: 'settings.space.ctxColdTokens', step: 1000 },
    WARM_HANDOFF,
  ],
};

/**
 * Needs no split by mode. All five are numbers; the record's enabled member is missing because the
 * list entry shows it as a switch in its head.
 */
export const STORAGE_FIELDS: readonly TuningField<StorageGc>[] = [
  { field: 'maxDbSizeMb', labelKey: 'settings.space.ctxGcMaxDb', step: 1 },
  { field: 'retentionDays', labelKey: 'settings.space.ctxGcRetention', step: 1 },
  { field: 'batchDeleteLimit', labelKey: 'settings.space.ctxGcBatch', step: 50 },
  { field: 'incrementalVacuumPages', labelKey: 'settings.space.ctxGcVacuum', step: 10 },
  { field: 'minRetainRecentCompactions', labelKey: 'settings.space.ctxGcMinRetain', step: 1 },
];
