/*
 * Holds the English wording for the context window of a conversation: how full it is, what fills
 * it, and the notices when older messages were compacted, left out or cleared.
 */
import type { context as reference } from '../../zh_cn/chat/context';

/**
 * The name in double braces marks where a value is put in and must stay the same as in the code
 * that passes it; the type checks keys, not these names. The compaction notice has two forms, so
 * that without a usage no empty brackets are left: "Context compacted" and, say, "Context
 * compacted (82%)".
 */
export const context: typeof reference = {
  toolTokens: 'Tools & Results',
  contextCompactedNotice: 'Context compacted',
  contextCompactedWithUsageNotice: 'Context compacted ({{usage}})',
  contextLeftOutNotice: 'Older messages were left out',
  contextLeftOutTooltip:
    'The model had no room for the whole conversation, so this answer was given without the older messages',
  contextCompactedTooltip: 'Earlier context was compacted so the conversation can go on smoothly',
  contextUsage: 'Context Window Usage',
  contextUnknownCapacity: 'Capacity unknown',
  contextProvenanceAccurate: 'Accurate',
  contextEstimatedWarning: 'Context usage is estimated; advisory only',
  contextUnknownWarning:
    'Context usage is unknown; advisory only. Model capacity may not be covered by the metadata source',
  contextExceeded: 'Context capacity exceeded; send blocked',
  contextCellsLegend: '100 cells (1 cell ≈ 1%)',
  contextCurrentUserTokens: 'Current input',
  contextReferenceTokens: 'References & attachments',
  contextOtherTokens: 'Framing & images',
  contextReservedOutput: 'Reserved output',
  contextCalculationMethod: 'Tokenizer',
  contextClear: 'Clear Context',
  contextClearConfirm:
    'Are you sure you want to clear the context for this session? This will remove the conversation history fed to the model and cannot be undone.',
  contextCleared: 'Context cleared',
  systemPromptTokens: 'System Prompt',
  historyTokens: 'Messages History',
  remainingTokens: 'Remaining Capacity',
};
