/*
 * Holds the English wording for choosing a model or a named group of models, with the warnings for
 * a choice that can't be used and the notices of a return to the default.
 */
import type { modelChoice as reference } from '../../zh_cn/chat/model_choice';

/**
 * The fallback summary puts the number after the word, so one form serves "Fallbacks: 1" and
 * "Fallbacks: 3" alike. The names in braces, `count`, `name` and `error`, belong to the callers
 * and must not be translated or changed.
 */
export const modelChoice: typeof reference = {
  modelGroupSectionTitle: 'Named Model Groups',
  modelDirectSectionTitle: 'Direct Models',
  modelGroupFallbackSummary: 'Fallbacks: {{count}}',
  modelGroupAliasOnly: 'Alias only',
  modelSelectorSearchPlaceholder: 'Search models or groups…',
  modelSelectorEmpty: 'No matching models or groups found',
  modelGroupBrokenDeleted: '[Invalid] {{name}} (Group removed)',
  modelGroupEmptyDraft: 'Draft (No primary)',
  modelGroupEmptyDraftTooltip: 'This model group has no primary model configured and cannot be selected',
  modelGroupPrimaryUnavailableWarning: 'The primary provider for this model group is disabled',
  modelDefaultBadge: 'Default',
  modelSelectedBadge: 'Selected',
  modelCatalogUnavailable: 'Unable to load configured model catalog',
  modelNotConfiguredWarning:
    'Model not configured as usable primary; sending will fail. Please check settings or switch back to follow default',
  emptyPrimariesPool: 'No primary models configured',
  emptyPrimariesPoolNotice: 'No text primary models configured in space; cannot start turn.',
  groupFallbackNotice: 'Switched back to the default model group',
  groupFallbackReasonDeleted:
    'The previous model group was deleted or is unavailable, so the default is used',
  selectModel: 'Select Model',
  primariesLoadFailed: 'Couldn’t load this space’s models: {{error}}',
  goToSettings: 'Settings',
  resetToDefault: 'Follow default',
  openModelSettings: 'Open model settings',
};
