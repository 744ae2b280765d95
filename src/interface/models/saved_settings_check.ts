/*
 * Checks after a save that the settings read back match what was sent. The comparison goes from
 * the default group and default model to the voice and then to the groups, and stops at the first
 * difference, whose text ends up in the thrown error. Optional texts are compared trimmed, with
 * null, undefined and blank as equal, so a store that fills in or drops empty fields raises no
 * alarm.
 */
import type { CategorySettings, ModelFallback, ModelGroup } from '../../shared/api/category_settings';
import { inLocale } from '../texts/bilingual_text';
import type { CategoryDefaults, WrittenModelGroup } from './model_groups';
import { isCompleteIdentity, isSameIdentity } from './model_identity';

export interface CategoryWrite extends CategoryDefaults {
  /** Only when the groups have changed. */
  primaries?: WrittenModelGroup[];
  /** Of the default model; audio only. */
  voice?: string;
}

const orEmpty = (text?: string | null) => text?.trim() ?? '';

/**
 * The JSON array keeps the fields apart, so 'a' with 'bc' can't look like 'ab' with 'c'.
 */
const textOfFallback = ({
  providerInstanceId,
  modelId,
  wireProtocol,
  reasoningEffort,
  serviceTier,
}: ModelFallback) =>
  JSON.stringify([providerInstanceId, modelId, wireProtocol, orEmpty(reasoningEffort), orEmpty(serviceTier)]);

/** The daemon may keep the chain in another order. */
const textOfChain = ({ fallbacks = [] }: ModelGroup) => fallbacks.map(textOfFallback).sort().join();

/**
 * Returns the first difference in the language of the window, or null when everything sent is
 * found again.
 */
function describeDifference(sent: CategoryWrite, stored: CategorySettings): string | null {
  const storedGroupId = stored.defaultGroupId ?? null;
  if (storedGroupId !== sent.defaultGroupId) {
    return inLocale({
      zh: `defaultGroupId 期望 ${sent.defaultGroupId}，读回 ${storedGroupId}`,
      en: `the default group is ${storedGroupId}, not ${sent.defaultGroupId}`,
    });
  }
  if (!isSameIdentity(stored.defaultPrimary, sent.defaultPrimary))
    return inLocale({ zh: 'defaultPrimary 读回与提交不一致', en: 'the default model is another one' });
  // An undefined voice was not part of the write and isn't checked, while '' demands that none is
  // stored. Only the stored side is trimmed here, so the sent voice has to be trimmed already.
  if (sent.voice !== undefined && orEmpty(stored.voice) !== sent.voice)
    return inLocale({ zh: 'voice 读回与提交不一致', en: 'the voice is another one' });
  if (!sent.primaries) return null;

  // Incomplete entries are never sent, and stay in the store.
  const primaries = stored.primaries?.filter((entry) => isCompleteIdentity(entry)) ?? [];
  // The loop below only looks for sent groups in the store, so a surplus stored group shows up in
  // this count alone.
  if (primaries.length !== sent.primaries.length) {
    return inLocale({
      zh: `primaries 数量期望 ${sent.primaries.length}，读回 ${primaries.length}`,
      en: `there are ${primaries.length} model groups, not ${sent.primaries.length}`,
    });
  }
  for (const entry of sent.primaries) {
    const { id, providerInstanceId, modelId, wireProtocol } = entry;
    // The id comes first, because a group found by it may hold another first model, which the next
    // check then reports. A group without an id, or whose id isn't in the store, is sought by its
    // identity.
    const found =
      (id && primaries.find((candidate) => candidate.id === id)) ||
      primaries.find((candidate) => isSameIdentity(candidate, entry));
    if (!found)
      return inLocale({
        zh: `未读回模型组 ${providerInstanceId}/${modelId}@${wireProtocol}`,
        en: `the group of ${providerInstanceId}/${modelId}@${wireProtocol} is missing`,
      });
    if (!isSameIdentity(found, entry))
      return inLocale({
        zh: `模型组 ${modelId} 首选身份读回不一致`,
        en: `the group of ${modelId} has another first model`,
      });
    if (orEmpty(found.name) !== orEmpty(entry.name))
      return inLocale({
        zh: `模型组 ${modelId} 名称读回不一致`,
        en: `the group of ${modelId} has another name`,
      });
    const hasSameTuning =
      orEmpty(found.reasoningEffort) === orEmpty(entry.reasoningEffort) &&
      orEmpty(found.serviceTier) === orEmpty(entry.serviceTier);
    if (!hasSameTuning)
      return inLocale({
        zh: `模型组 ${modelId} 首选档位读回不一致`,
        en: `the first model of the group of ${modelId} is set otherwise`,
      });
    if (textOfChain(found) !== textOfChain(entry))
      return inLocale({
        zh: `模型组 ${modelId} 降级链读回不一致`,
        en: `the group of ${modelId} has other fallbacks`,
      });
  }
  return null;
}

/** Throws when the daemon doesn't hold what has been written. */
export function verifyReadBack(sent: CategoryWrite, stored: CategorySettings | undefined): void {
  const difference = stored
    ? describeDifference(sent, stored)
    : inLocale({ zh: '保存后未能读回分类设置', en: 'the settings could not be read after saving' });
  if (difference) throw new Error(`SAVE_VERIFY_FAILED: ${difference}`);
}
