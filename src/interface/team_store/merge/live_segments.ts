import type { ChatMessage } from '../../messages/records/chat_message';
import { isAnswer, isSteer, type Messages } from '../../messages/records/message_reading';

/**
 * A steer closes the answer so far and lets it go on in a further message: one segment of the turn. The ids of the
 * live segments tell their order.
 */
const STEER_MARK = '_steer_';

/** The id of a turn's first live answer. */
export const liveAssistantId = (sessionId: string, turnId: string): string =>
  turnId === '' ? `team:${sessionId}` : `team:${sessionId}:${turnId}`;

function parseSegmentSuffix(suffix: string): number | null {
  let ordinal = 0;
  let rest = suffix;
  while (rest !== '') {
    const local = /^_steer_local_(\d+)(?:_\d+)?/.exec(rest);
    const [piece] = local ?? /^_steer_\d+/.exec(rest) ?? [];
    if (!piece) return null;
    ordinal = local ? Math.max(ordinal + 1, Number(local[1])) : ordinal + 1;
    rest = rest.slice(piece.length);
  }
  return ordinal;
}

const isOfBase = (id: string, baseId: string): boolean =>
  id === baseId || id.startsWith(`${baseId}${STEER_MARK}`);

const segmentOrdinalOf = (id: string, baseId: string): number | null =>
  isOfBase(id, baseId) ? parseSegmentSuffix(id.slice(baseId.length)) : null;

/** Which segment of the turn a live answer is, counted from 0. */
export function liveSegmentOrdinal(id: string, turnId: string | null | undefined): number | null {
  if (!turnId || !id.startsWith('team:')) return null;
  if (id.endsWith(`:${turnId}`)) return 0;
  const mark = id.indexOf(`:${turnId}${STEER_MARK}`);
  return mark < 0 ? null : parseSegmentSuffix(id.slice(mark + 1 + turnId.length));
}

/** The id under which the next output of the turn is kept: the current segment's, or a new one's after a steer. */
export function nextLiveAssistantId(live: Messages, baseId: string, splitCount = 0): string {
  const lastSteer = live.findLastIndex(isSteer);
  const last = live.findLastIndex((message) => isAnswer(message) && isOfBase(message.id, baseId));
  const current = live[last];
  const splits = Math.max(live.filter(isSteer).length, splitCount);
  if (lastSteer < 0 && splits <= 0) return current?.id ?? baseId;
  if (current && last > lastSteer) {
    const ordinal = segmentOrdinalOf(current.id, baseId);
    if (ordinal === null || ordinal >= splits) return current.id;
  }
  const id = `${baseId}_steer_local_${splits}`;
  return live.some((message) => message.id === id) ? `${id}_${live.length}` : id;
}

/** Which segment of its turn each answer of a list is. */
export function segmentIndexes(messages: Messages): ReadonlyMap<ChatMessage, number> {
  const indexes = new Map<ChatMessage, number>();
  /** In the order of their first answers or steps; `hasOutput` tells of answers since the last step. */
  const turns = new Map<string, { index: number; hasOutput: boolean; firstAnswer: number }>();
  const step = (key: string) => {
    const turn = turns.get(key);
    if (!turn) turns.set(key, { index: 0, hasOutput: false, firstAnswer: -1 });
    else if (turn.hasOutput) {
      turn.index += 1;
      turn.hasOutput = false;
    }
  };
  for (const [position, message] of messages.entries()) {
    if (message.role === 'user') {
      if (message.turnId) step(message.turnId);
      else if (isSteer(message)) {
        const open = [...turns].filter(([, { hasOutput }]) => hasOutput);
        const [latest] = open.sort(([, left], [, right]) => right.firstAnswer - left.firstAnswer);
        if (latest) step(latest[0]);
      }
    } else if (isAnswer(message)) {
      const key = message.turnId || `id:${message.id}`;
      const turn = turns.get(key) ?? { index: 0, hasOutput: false, firstAnswer: -1 };
      turns.set(key, turn);
      turn.hasOutput = true;
      if (turn.firstAnswer < 0) turn.firstAnswer = position;
      indexes.set(message, turn.index);
    }
  }
  return indexes;
}

interface SteerSplits {
  /** How often steers have split the turn's answer. */
  splits: number;
  /** The answers before the last split. */
  preSteerAssistantCount: number;
}

export function countTurnSteerSplits(history: Messages, turnId: string): SteerSplits {
  const counted = { splits: 0, preSteerAssistantCount: 0 };
  if (turnId === '') return counted;
  let answers = 0;
  let hasBegun = false;
  let hasLeft = false;
  for (const message of history) {
    const isOfTurn = message.turnId === turnId;
    if (isOfTurn) {
      hasBegun = true;
      hasLeft = false;
    } else if (message.turnId && hasBegun) hasLeft = true;
    if (isOfTurn && isAnswer(message)) answers += 1;
    if (message.role !== 'user' || hasLeft) continue;
    const isInterjection = isSteer(message);
    const isSplit = isOfTurn
      ? answers > 0 || isInterjection
      : !message.turnId && isInterjection && answers > 0;
    if (!isSplit) continue;
    counted.splits += 1;
    counted.preSteerAssistantCount = answers;
  }
  return counted;
}
