/*
 * Compares two copies of the same answer and settles what is shown of them. Richness ranks the
 * copies, and the winner then takes from the loser what its tool calls lack. Within the history
 * alone, a draft and its final form are paired by turn, segment and content, and one of them is
 * dropped. Inputs are not changed, and where nothing differs the same object or list is returned,
 * so callers can compare by identity.
 */
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { changeEach } from '../../messages/records/message_parts';
import {
  callIdsOf,
  isAnswer,
  isDraft,
  isToolCall,
  joinedText,
  type Messages,
  messageText,
} from '../../messages/records/message_reading';
import { segmentIndexes } from './live_segments';

const isEmptyText = (text: string | undefined): boolean => !text?.trim();
const hasNoArguments = ({ argumentsJson }: MessagePart): boolean =>
  isEmptyText(argumentsJson) || argumentsJson === '{}';

/** How much a copy of an answer has to show. */
export function messageRichness({ parts }: ChatMessage): number {
  // One character of text weighs 10000 and a call without text at most 1200, so text decides first
  // and call details mostly break ties. A call with arguments, result and duration gives 100 + 500
  // + 500 + 100.
  const richnessOf = (part: MessagePart): number => {
    const text = 10_000 * (part.text?.length ?? 0);
    if (!isToolCall(part)) return text;
    const details = [
      !hasNoArguments(part) && 500,
      !isEmptyText(part.resultText) && 500,
      (part.durationMs ?? 0) > 0 && 100,
    ];
    // A detail that is missing is false here and counts as 0.
    return details.reduce<number>((sum, value) => sum + Number(value), text + 100);
  };
  return parts.reduce((sum, part) => sum + richnessOf(part), parts.length);
}

/**
 * Fills gaps only: a value that the part has is never replaced, and a duration of 0 counts as
 * known. The state moves from unset or running to a settled one, never back.
 */
function fillToolCall(part: MessagePart, other: MessagePart): MessagePart {
  const filled: Partial<MessagePart> = {};
  if (hasNoArguments(part) && other.argumentsJson && other.argumentsJson !== '{}') {
    filled.argumentsJson = other.argumentsJson;
  }
  if (!part.resultText && other.resultText) filled.resultText = other.resultText;
  if (!part.errorText && other.errorText) filled.errorText = other.errorText;
  if (part.durationMs === undefined && other.durationMs !== undefined) filled.durationMs = other.durationMs;
  if ((part.state === undefined || part.state === 'running') && other.state && other.state !== 'running') {
    filled.state = other.state;
  }
  return Object.keys(filled).length > 0 ? { ...part, ...filled } : part;
}

/** The copy that is shown, with what only the other one tells of its tool calls. */
export function fillToolCallFields(winner: ChatMessage, other: ChatMessage): ChatMessage {
  // Calls are paired by their call id, not by position; a call without an id is left as it is.
  const parts = changeEach(winner.parts, (part) => {
    const same =
      isToolCall(part) && part.callId
        ? other.parts.find((candidate) => isToolCall(candidate) && candidate.callId === part.callId)
        : undefined;
    return same ? fillToolCall(part, same) : part;
  });
  return parts === winner.parts ? winner : { ...winner, parts };
}

const holdsAll = (ids: readonly string[], { parts }: ChatMessage): boolean =>
  ids.every((id) => parts.some((part) => isToolCall(part) && part.callId === id));

/** Whether a finished answer of the history holds everything that the live copy shows. */
export function isSupersededBy(live: ChatMessage, pulled: ChatMessage): boolean {
  const liveText = joinedText(live);
  const pulledText = joinedText(pulled);
  // The stored text must be strictly longer: "Hello" supersedes "Hel" but not another "Hello".
  if (liveText !== '') return pulledText.length > liveText.length && pulledText.startsWith(liveText);
  const callIds = callIdsOf(live);
  // Without text the calls decide, and all of them must be held. A live copy with neither gives
  // way to any text or call.
  return callIds.length > 0 ? holdsAll(callIds, pulled) : pulledText !== '' || pulled.parts.some(isToolCall);
}

function draftMatches(draft: ChatMessage, final: ChatMessage): boolean {
  const text = messageText(draft);
  const finalText = messageText(final);
  // Either copy may be ahead of the other. A final copy without text matches too, since every text
  // starts with the empty one.
  if (text !== '') return text.startsWith(finalText) || finalText.startsWith(text);
  const callIds = callIdsOf(draft);
  return callIds.length > 0 && holdsAll(callIds, final);
}

/** While an answer is being stored, the history may hold it twice: as a draft and in its final form. */
export function dropDraftDuplicates(pulled: Messages): Messages {
  const drafts = pulled.filter((message) => isAnswer(message) && isDraft(message));
  if (drafts.length === 0) return pulled;
  // Steers split a turn into several answers, so the turn alone is not enough: a draft of segment
  // 1 must not be paired with the final answer of segment 0.
  const segments = segmentIndexes(pulled);
  const dropped = new Set<ChatMessage>();
  for (const draft of drafts) {
    const final = pulled.find(
      (message) =>
        isAnswer(message) &&
        !isDraft(message) &&
        draft.turnId &&
        message.turnId === draft.turnId &&
        segments.get(message) === segments.get(draft) &&
        draftMatches(draft, message),
    );
    if (!final) continue;
    // The longer text stays, and the final copy wins a tie. A draft "Hello wor" thus outlives a
    // final "Hello".
    dropped.add(messageText(final).length >= messageText(draft).length ? draft : final);
  }
  return dropped.size > 0 ? pulled.filter((message) => !dropped.has(message)) : pulled;
}
