import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import {
  callIdsOf,
  isAnswer,
  isThought,
  isToolCall,
  type Messages,
} from '../../messages/records/message_reading';
import { liveSegmentOrdinal } from './live_segments';

/**
 * Names an output of a turn in the same way in the history and in the live list. A turn's answers before a later
 * message of the user are numbered; those after the last one are its tail.
 */
type SegmentKey = string;

/** A segment's number; the tail comes after all of them. */
const TAIL = Number.POSITIVE_INFINITY;

const segmentKey = (turnId: string, order: number): SegmentKey =>
  `turn:${turnId}:${order === TAIL ? 'tail' : `pre:${order}`}`;

function parseSegmentKey(key: SegmentKey): { turnId: string; order: number } | null {
  const [, turnId, order] = /^turn:(.*):(?:pre:(\d+)|tail)$/s.exec(key) ?? [];
  return turnId === undefined ? null : { turnId, order: order === undefined ? TAIL : Number(order) };
}

export interface SegmentKeys {
  /** One for each position; none for what is no answer. */
  pulledKeys: readonly (SegmentKey | undefined)[];
  liveKeys: readonly (SegmentKey | undefined)[];
}

/** The positions of a turn's answers in a list. */
interface TurnPlaces {
  pre: number[];
  tail: number[];
}

function findTurns(messages: Messages): Map<string, TurnPlaces> {
  const lastUser = messages.findLastIndex(({ role }) => role === 'user');
  const turns = new Map<string, TurnPlaces>();
  for (const [position, message] of messages.entries()) {
    if (!isAnswer(message) || !message.turnId) continue;
    const places = turns.get(message.turnId) ?? { pre: [], tail: [] };
    turns.set(message.turnId, places);
    (position < lastUser ? places.pre : places.tail).push(position);
  }
  return turns;
}

const NOWHERE: TurnPlaces = { pre: [], tail: [] };

export function matchHistoryAndLive(pulled: Messages, live: Messages): SegmentKeys {
  const keyOfLoose = (message: ChatMessage) =>
    isAnswer(message) && !message.turnId ? `id:${message.id}` : undefined;
  const pulledKeys = pulled.map(keyOfLoose);
  const liveKeys = live.map(keyOfLoose);
  const pulledTurns = findTurns(pulled);
  const liveTurns = findTurns(live);

  for (const turnId of new Set([...pulledTurns.keys(), ...liveTurns.keys()])) {
    const stored = pulledTurns.get(turnId) ?? NOWHERE;
    const shown = liveTurns.get(turnId) ?? NOWHERE;
    const give = (keys: (SegmentKey | undefined)[], positions: readonly number[], order?: number) => {
      for (const [index, position] of positions.entries())
        keys[position] = segmentKey(turnId, order ?? index);
    };
    give(pulledKeys, stored.pre);
    give(pulledKeys, stored.tail, TAIL);
    give(liveKeys, shown.pre);
    give(liveKeys, shown.tail, TAIL);
    if (stored.pre.length === 0) {
      // The history doesn't know yet what the user said in between.
      give(pulledKeys, stored.tail.slice(0, shown.pre.length));
    } else if (shown.pre.length === 0) {
      // Or the live list never heard of it.
      for (const position of shown.tail) {
        const message = live[position];
        const ordinal = message && liveSegmentOrdinal(message.id, turnId);
        const isCurrent = message?.status === 'streaming' && shown.tail.length === 1;
        if (typeof ordinal === 'number' && ordinal < stored.pre.length && !isCurrent) {
          liveKeys[position] = segmentKey(turnId, ordinal);
        }
      }
    }
  }
  return { pulledKeys, liveKeys };
}

/** What the earlier segments of a turn already show. */
interface SegmentCoverage {
  callIds: ReadonlySet<string>;
  reasoningTexts: readonly string[];
}

const thoughtsOf = ({ parts }: ChatMessage): string[] =>
  parts.flatMap((part) => (isThought(part) && part.text?.trim()) || []);

export function segmentCoverage(
  pulled: Messages,
  keys: SegmentKeys['pulledKeys'],
): ReadonlyMap<SegmentKey, SegmentCoverage> {
  const turns = new Map<string, Map<number, ChatMessage[]>>();
  for (const [position, message] of pulled.entries()) {
    const segment = parseSegmentKey(keys[position] ?? '');
    if (!segment) continue;
    const { turnId, order } = segment;
    const orders = turns.get(turnId) ?? new Map<number, ChatMessage[]>();
    turns.set(turnId, orders.set(order, [...(orders.get(order) ?? []), message]));
  }
  const coverage = new Map<SegmentKey, SegmentCoverage>();
  for (const [turnId, orders] of turns) {
    let covered: SegmentCoverage = { callIds: new Set(), reasoningTexts: [] };
    for (const [order, messages] of [...orders].sort(([left], [right]) => left - right)) {
      coverage.set(segmentKey(turnId, order), covered);
      covered = {
        callIds: new Set([...covered.callIds, ...messages.flatMap(callIdsOf)]),
        reasoningTexts: [...covered.reasoningTexts, ...messages.flatMap(thoughtsOf)],
      };
    }
  }
  return coverage;
}

/** The parts that the coverage leaves; none when it takes nothing away. */
export function stripCoveredParts(
  { parts }: ChatMessage,
  { callIds, reasoningTexts }: SegmentCoverage,
): readonly MessagePart[] | null {
  const isCovered = (part: MessagePart): boolean => {
    if (isToolCall(part)) return part.callId !== undefined && callIds.has(part.callId);
    const text = isThought(part) ? part.text?.trim() : undefined;
    return !!text && reasoningTexts.some((covered) => covered.includes(text));
  };
  const left = parts.filter((part) => !isCovered(part));
  return left.length === parts.length ? null : left;
}
