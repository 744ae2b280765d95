import type { ChatMessage } from '../../messages/records/chat_message';
import {
  createdAtMs,
  isAnswer,
  isDraftOrStreaming,
  isOfUser,
  isSteer,
  type Messages,
} from '../../messages/records/message_reading';
import { isLocalUserMessage } from './local_user_message';
import { dropDraftDuplicates, fillToolCallFields, messageRichness } from './message_copies';
import { matchHistoryAndLive, type SegmentKeys, segmentCoverage, stripCoveredParts } from './segment_keys';
import { settledSteerIds } from './settled_messages';
import { isNewerTurn, isOlderTurn, mayBeNewerTurn } from './turn_order';

/** Orders the messages of each session by their numbers, where they have any. */
export function sortMessagesBySeq(messages: Messages): Messages {
  if (messages.length <= 1) return messages;
  return messages.toSorted((left, right) => {
    const isComparable =
      left.sessionId === right.sessionId && Number.isFinite(left.seq) && Number.isFinite(right.seq);
    return isComparable ? (left.seq ?? 0) - (right.seq ?? 0) : 0;
  });
}

interface Matched {
  /** The history with the better copy of each answer. */
  messages: ChatMessage[];
  /** The live answers that the history has a copy of. */
  matched: ReadonlySet<ChatMessage>;
}

/** Told of each message that both lists hold, under an id in each. */
type OnSame = (storedId: string, liveId: string) => void;

function takeBetterCopies(pulled: Messages, live: Messages, onSame?: OnSame): Matched {
  const keys = matchHistoryAndLive(pulled, live);
  const liveByKey = groupByKey(live, keys.liveKeys);
  // Of long conversations mostly the last turn alone is live.
  const liveTurns = new Set(live.map(({ turnId }) => turnId));
  const isOfLiveTurn = (position: number) => liveTurns.has(pulled[position]?.turnId);
  const coverage = segmentCoverage(
    pulled,
    keys.pulledKeys.map((key, position) => (isOfLiveTurn(position) ? key : undefined)),
  );
  const seen = new Map<string, number>();
  const matched = new Set<ChatMessage>();
  const messages = pulled.map((stored, position) => {
    const key = keys.pulledKeys[position];
    if (key === undefined) return stored;
    const index = seen.get(key) ?? 0;
    seen.set(key, index + 1);
    const shown = liveByKey.get(key)?.[index];
    if (!shown) return stored;
    matched.add(shown);
    onSame?.(stored.id, shown.id);
    const covered = coverage.get(key);
    const left = covered && stripCoveredParts(shown, covered);
    if (left?.length === 0) return stored;
    const candidate = left ? { ...shown, parts: left } : shown;
    if (messageRichness(candidate) <= messageRichness(stored)) return fillToolCallFields(stored, candidate);
    const winner = fillToolCallFields(candidate, stored);
    return createdAtMs(stored) > 0 ? { ...winner, createdAt: stored.createdAt } : winner;
  });
  return { messages, matched };
}

function groupByKey(messages: Messages, keys: SegmentKeys['liveKeys']): Map<string, ChatMessage[]> {
  const groups = new Map<string, ChatMessage[]>();
  for (const [position, message] of messages.entries()) {
    const key = keys[position];
    if (key !== undefined) groups.set(key, [...(groups.get(key) ?? []), message]);
  }
  return groups;
}

/** The history ends with what the user said or with an unfinished answer: what comes next is still to be stored. */
const awaitsAnswer = (pulled: Messages): boolean =>
  !pulled
    .slice(pulled.findLastIndex(isOfUser) + 1)
    .some((message) => isAnswer(message) && !isDraftOrStreaming(message));

/**
 * The conversation of a session from what the daemon has stored, which lags behind, and what this window has seen
 * and sent itself. `inFlight` tells that something of the live list is not stored yet.
 */
export function mergeHistoryWithLive(
  history: Messages,
  live: Messages,
  { inFlight, onSame }: { inFlight: boolean; onSame?: OnSame },
): Messages {
  const pulled = dropDraftDuplicates(history);
  if (live.length === 0) return pulled;
  const { messages, matched } = takeBetterCopies(pulled, live, onSame);
  const isTailOpen = inFlight || awaitsAnswer(pulled);
  const lastMatched = live.findLastIndex((message) => matched.has(message));

  const turnIds = new Set(pulled.flatMap(({ turnId }) => turnId || []));
  const lastTurnId = pulled.findLast(({ turnId }) => turnId)?.turnId ?? '';
  const lastCreatedAt = pulled.map(createdAtMs).findLast((time) => time > 0) ?? 0;
  const matchedTurnId = live[lastMatched]?.turnId ?? '';
  const referenceTurnId =
    matchedTurnId === '' || isNewerTurn(lastTurnId, matchedTurnId) ? lastTurnId : matchedTurnId;

  /** Answers of turns that began after everything that the history holds. */
  const newer = new Set(
    live.filter((message, position) => {
      const { turnId } = message;
      if (!isAnswer(message) || position <= lastMatched || !turnId || turnIds.has(turnId)) return false;
      const createdAt = createdAtMs(message);
      const isEarlier = createdAt > 0 && createdAt < lastCreatedAt;
      return referenceTurnId !== '' && !isEarlier && mayBeNewerTurn(turnId, referenceTurnId);
    }),
  );
  const newerTurnIds = new Set([...newer].map(({ turnId }) => turnId));

  const settled = settledSteerIds(pulled, live);
  for (const [liveId, storedId] of settled) onSame?.(storedId, liveId);
  const isLeft = (message: ChatMessage, position: number): boolean => {
    if (isLocalUserMessage(message) || isSteer(message)) return !settled.has(message.id);
    const isAfterMatched = position > lastMatched;
    if (isOfUser(message)) {
      const turnId = message.turnId ?? '';
      const isForeign = isOlderTurn(turnId, referenceTurnId) || turnIds.has(turnId) || !isAfterMatched;
      return !isForeign && (newerTurnIds.has(turnId) || newer.size > 0 || isTailOpen);
    }
    return isAnswer(message) && !matched.has(message) && (isTailOpen || newer.has(message));
  };
  const ids = new Set(messages.map(({ id }) => id));
  for (const [position, message] of live.entries()) {
    if (!isLeft(message, position) || ids.has(message.id)) continue;
    ids.add(message.id);
    messages.push(message);
  }
  return messages;
}
