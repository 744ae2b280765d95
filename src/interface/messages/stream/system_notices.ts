/*
 * Puts system messages into a conversation when an event tells of a change behind the answer: a
 * group of models that was replaced, a compacted context, or another model answering. Each builder
 * takes an id, a kind and translated texts from the scene's event and hands them to one shared
 * insertion step. The given list is not altered: without news the same array comes back, otherwise
 * a copy with the notice in it.
 */
import { isRecord, type JsonRecord, recordOf, textOf } from '../../../shared/api/json_record';
import { lowered, numberOrNull } from '../../../shared/api/json_value';
import { formatTokenCount } from '../../texts/formats';
import { type ChatMessage, makeChatMessage, makeMessagePart } from '../records/chat_message';
import { indexOfMessage, isoTimeOr, type Scene } from './scene';

interface Notice {
  id: string;
  kind: string;
  text: string;
  tooltip: string | null;
}

/** Adds a notice once: to the end, or above the answer that is about to begin. */
function addNotice(
  { messages, event, assistantId }: Scene,
  { id, kind, text, tooltip }: Notice,
): readonly ChatMessage[] {
  // The ids are built from the event's own fields, so an event that arrives twice yields the same
  // id and its second notice is dropped.
  if (messages.some((message) => message.id === id)) return messages;
  const notice = makeChatMessage({
    id,
    role: 'system',
    parts: [makeMessagePart({ id: `${id}_part`, type: 'status', state: 'done', text })],
    createdAt: isoTimeOr(event.timestampUnixMs),
    status: 'complete',
    turnId: event.turnId,
    memberId: event.memberId ?? null,
    memberName: event.memberName ?? null,
    systemKind: kind,
    systemTooltip: tooltip,
  });
  // An answer without parts has shown nothing yet, so the notice goes above it. Once it has a
  // part, or isn't found, the index is -1 and the notice goes to the end.
  const unspoken = messages.findIndex((message) => message.id === assistantId && message.parts.length === 0);
  return messages.toSpliced(unspoken < 0 ? messages.length : unspoken, 0, notice);
}

/** Any event may say that the chosen group of models was gone and another one answers. */
export function noticeGroupFallback(scene: Scene): readonly ChatMessage[] {
  const { groupFallbackApplied: fallback, turnId } = scene.event;
  if (!isRecord(fallback)) return scene.messages;
  const reason = textOf(fallback, 'reason');
  // The id leaves out the ordinal: however many events of a turn repeat the fallback, one notice
  // stands for each requested group. A reason other than 'group_deleted' is shown as it came.
  return addNotice(scene, {
    id: `system_group_fallback_${turnId || 't'}_${fallback.requestedGroupId}`,
    kind: 'group_fallback',
    text: scene.t('chat.groupFallbackNotice'),
    tooltip: reason === 'group_deleted' ? scene.t('chat.groupFallbackReasonDeleted') : reason || null,
  });
}

export function noticeCompaction(scene: Scene): readonly ChatMessage[] {
  const { event, t } = scene;
  // With the ordinal in the id, two compactions in one turn get a notice each.
  const id = `system_compact_${event.turnId || 't'}_${event.ordinal}`;
  const kind = 'context_compact';
  if (event.reason === 'left_out') {
    const [text, tooltip] = [t('chat.contextLeftOutNotice'), t('chat.contextLeftOutTooltip')];
    return addNotice(scene, { id, kind, text, tooltip });
  }
  const usage = describeUsage(event);
  return addNotice(scene, {
    id,
    kind,
    text: usage ? t('chat.contextCompactedWithUsageNotice', { usage }) : t('chat.contextCompactedNotice'),
    tooltip: t('chat.contextCompactedTooltip'),
  });
}

/**
 * The count afterwards decides: alone it is shown by itself, with the earlier count the two are
 * joined by an arrow. Without it the text is empty, even if the earlier count is known, and the
 * caller falls back to the plain notice.
 */
function describeUsage(event: JsonRecord): string {
  const before = numberOrNull(event.beforeTokens) ?? numberOrNull(event.tokensBefore);
  const after =
    numberOrNull(event.afterTokens) ??
    numberOrNull(event.tokensAfter) ??
    numberOrNull(recordOf(event.contextUsage).usedTokens);
  if (after === null) return '';
  return before === null
    ? formatTokenCount(after)
    : `${formatTokenCount(before)} → ${formatTokenCount(after)}`;
}

/**
 * 'p' and 'm' become 'p/m'. If either is missing the name is empty, which `noticeSwitch` takes as
 * unknown and stays silent.
 */
const nameModel = (...names: readonly unknown[]): string => (names.every(Boolean) ? names.join('/') : '');

export const noticeModelFallback = (scene: Scene): readonly ChatMessage[] =>
  noticeSwitch(
    scene,
    nameModel(scene.event.fallbackFromProvider, scene.event.fallbackFromModel),
    nameModel(scene.event.fallbackToProvider, scene.event.fallbackToModel),
  );

/** The composer may have named a model that can't answer any more. */
export function noticeOtherModel(scene: Scene): readonly ChatMessage[] {
  const { event, messages, assistantId } = scene;
  if (event.memberId) return messages;
  // This must see the answer before the event's serving names are written into it; afterwards both
  // names would be equal and no switch would show.
  const answer = messages[indexOfMessage(messages, assistantId)];
  return noticeSwitch(
    scene,
    nameModel(answer?.servingProvider, answer?.servingModelId),
    nameModel(event.servingProvider, event.servingModelId),
  );
}

function noticeSwitch(scene: Scene, from: string, to: string): readonly ChatMessage[] {
  const { event, t } = scene;
  if (!from || !to || lowered(from) === lowered(to)) return scene.messages;
  return addNotice(scene, {
    id: `system_fallback_${event.turnId}_${event.ordinal}`,
    kind: 'model_fallback',
    text: t('chat.modelFallbackNotice', { from, to }),
    tooltip: t('chat.modelFallbackTooltip'),
  });
}
