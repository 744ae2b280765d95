import { isNonBlankText } from '../../../shared/api/json_value';
import { cleanInboundUserText } from '../../messages/history/inbound_text';
import { foldLateResults, isLateResult } from '../../messages/history/late_results';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { changeEach, isTextLike } from '../../messages/records/message_parts';
import {
  isAnswer,
  isFile,
  isOfUser,
  isRunning,
  isSteer,
  isToolCall,
  isToolPart,
  type Messages,
  messageText,
} from '../../messages/records/message_reading';
import { keepSameMessages } from '../../messages/records/share_unchanged';

/*
 * The history lags behind what this window has sent and followed itself, and brings it back under other ids. Both
 * become one list in which each message stays what it was on the screen.
 */

/** The messages of this window's composer and streams; all others came with the history. */
const isOwn = ({ requestId, parentRunId, id }: ChatMessage): boolean =>
  Boolean(requestId || parentRunId) || id.startsWith('system_');

const storedIdOf = ({ storedId, id }: ChatMessage): string => storedId ?? id;

/** The text and files of a user's message, by which it is recognised. */
export const contentOf = (message: ChatMessage): string =>
  JSON.stringify([
    cleanInboundUserText(messageText(message)),
    message.parts.flatMap((part) => (isFile(part) && part.attachmentId) || []),
  ]);

/** Both tell of the same: each steer has its id, and apart from those a turn has one message of the user. */
function isCounterpart(own: ChatMessage, stored: ChatMessage): boolean {
  if (own.role !== stored.role || own.role === 'system' || isSteer(own) !== isSteer(stored)) return false;
  if (isSteer(own)) return own.steerId === stored.steerId;
  if ((own.memberId ?? null) !== (stored.memberId ?? null)) return false;
  if (own.turnId && stored.turnId) return own.turnId === stored.turnId;
  return isOfUser(own) && contentOf(own) === contentOf(stored);
}

type Pairs = ReadonlyMap<ChatMessage, ChatMessage>;

/** By stored message: the same one as it is on the screen. */
function findShown(page: Messages, shown: Messages): Pairs {
  const byId = new Map(shown.map((message) => [storedIdOf(message), message]));
  const known = new Set(page.flatMap(({ id }) => byId.get(id) ?? []));
  const unknown = shown.filter(
    (message) => !known.has(message) && !message.storedId && (isOwn(message) || isRunning(message)),
  );
  return new Map(
    page.flatMap((stored): [ChatMessage, ChatMessage][] => {
      const same = byId.get(stored.id);
      if (same) return [[stored, same]];
      const index = unknown.findIndex((own) => isCounterpart(own, stored));
      return unknown.splice(index, index < 0 ? 0 : 1).map((own) => [stored, own]);
    }),
  );
}

/** The history may be the first to know which turn a question has begun. */
function withTurnIds(page: Messages, shown: Messages): Messages {
  const turnIds = new Map(
    [...findShown(page, shown)].flatMap(([{ turnId }, { requestId, turnId: known }]) =>
      turnId && requestId && !known ? [[requestId, turnId]] : [],
    ),
  );
  if (turnIds.size === 0) return shown;
  return changeEach(shown, (message) => {
    const turnId = message.turnId ? undefined : turnIds.get(message.requestId ?? '');
    return turnId ? { ...message, turnId } : message;
  });
}

const isQuestion = (message: ChatMessage): boolean => isOfUser(message) && !isSteer(message);

const hasError = ({ error, parts }: ChatMessage): boolean =>
  Boolean(error) || parts.some(({ type }) => type === 'error');

const reasonsOf = ({ error, parts }: ChatMessage): string[] =>
  [error, ...parts.map((part) => part.type === 'error' && part.errorText)].filter(isNonBlankText);

/** The history has nothing to add to what the window knows of the answer, such as that it broke off here. */
function tellsAll(own: ChatMessage, stored: ChatMessage): boolean {
  // Other windows read what the daemon has kept, and so does the agent.
  const known = reasonsOf(own);
  if (!reasonsOf(stored).every((reason) => known.includes(reason))) return false;
  const rest = messageText(stored).length - messageText(own).length;
  if (rest !== 0) return rest < 0;
  if (hasError(own) !== hasError(stored)) return hasError(own);
  const lasting = ({ parts }: ChatMessage) => parts.filter(({ type }) => type !== 'tool-approval');
  const parts = lasting(own);
  const others = lasting(stored);
  return parts.length === others.length && parts.every((part, index) => isSamePart(part, others[index]));
}

function isSamePart(part: MessagePart, other: MessagePart | undefined): boolean {
  if (!other) return false;
  if (isTextLike(part)) return isTextLike(other) && part.text.trim() === other.text.trim();
  if (!isToolPart(part)) return part.type === other.type;
  return (
    isToolPart(other) && part.callId === other.callId && Boolean(part.isError) === Boolean(other.isError)
  );
}

/** The stored parts, with what only the stream has told of their calls, and what the user has decided about them. */
const withCallDetails = (parts: ChatMessage['parts'], told: ChatMessage['parts']): ChatMessage['parts'] =>
  parts.flatMap((part) => {
    if (!isToolCall(part)) return part;
    const { callId } = part;
    const call = told.filter(isToolCall).find((each) => callId === each.callId);
    if (!call) return part;
    const hasArguments = part.argumentsJson && part.argumentsJson !== '{}';
    const isDecision = (each: MessagePart) =>
      each.type === 'tool-approval' && each.callId === callId && Boolean(each.approvalDecision);
    const decided = parts.some(isDecision) ? [] : told.filter(isDecision);
    return [
      {
        ...part,
        argumentsJson: hasArguments ? part.argumentsJson : call.argumentsJson,
        resultText: part.resultText || call.resultText,
        durationMs: part.durationMs ?? call.durationMs,
      },
      ...decided,
    ];
  });

/** A stored message as it goes on on the screen. */
function renew(
  shown: ChatMessage | undefined,
  stored: ChatMessage,
  { isAnswered, isFollowed }: { isAnswered: boolean; isFollowed: boolean },
): ChatMessage {
  if (!shown || shown.id === stored.id) return stored;
  const { id, requestId, parts, failedReason } = shown;
  // Of the files that came with a steer the stream may have told nothing.
  const isCut = isSteer(shown) && contentOf(shown) !== contentOf(stored);
  const isKept = isOfUser(shown)
    ? !isCut && !(failedReason && isAnswered)
    : isOwn(shown) && (isFollowed || isRunning(stored)) && tellsAll(shown, stored);
  const message = isKept ? shown : { ...stored, id, requestId, parts: withCallDetails(stored.parts, parts) };
  // Until its end is stored, an answer has no lasting id.
  return isRunning(stored) ? message : { ...message, storedId: stored.id };
}

/** A turn that the history has begun to tell of. The stream tells all of it but the question, and sooner. */
function joinTurn(stored: Messages, own: Messages, pairs: Pairs, isFollowed: boolean): Messages {
  const isAnswered = stored.some(isAnswer);
  const last = stored.findLast((message) => isAnswer(message) || isOfUser(message));
  const isEndStored = last !== undefined && isAnswer(last) && !isRunning(last);
  const failed = stored.find(({ failedReason }) => failedReason);
  // The daemon has kept no word of what broke off, so other windows read only why.
  if (failed && !isAnswered && own.some(hasError) && !own.some(isRunning)) {
    const { id } = pairs.get(failed) ?? failed;
    return stored.map((message) => (message === failed ? { ...failed, id, storedId: failed.id } : message));
  }
  const isAhead = isFollowed && !own.some(hasError) && (!isEndStored || own.some(isRunning));
  if (own.some(isAnswer) && (isAhead || !isAnswered)) {
    const questions = stored.filter(isQuestion).map(({ failedReason: _, ...question }) => question);
    return own.some(isQuestion) ? own : [...questions, ...own];
  }
  const paired = new Set(stored.map((message) => pairs.get(message)));
  const joined = stored.map((message) => renew(pairs.get(message), message, { isAnswered, isFollowed }));
  for (const [index, message] of own.entries()) {
    // The history never has a turn's notices, and lags behind with the rest.
    if (paired.has(message) || (message.role !== 'system' && isEndStored)) continue;
    const next = own.slice(index + 1).find((later) => paired.has(later));
    const place = joined.findIndex(({ id }) => id === next?.id);
    joined.splice(place < 0 ? joined.length : place, 0, message);
  }
  return joined;
}

/** The messages of each turn; those without one stand alone. */
function divideIntoTurns(page: Messages): Messages[] {
  const turns: ChatMessage[][] = [];
  for (const message of page) {
    const turn = turns.at(-1);
    if (message.turnId && turn?.[0]?.turnId === message.turnId) turn.push(message);
    else turns.push([message]);
  }
  return turns;
}

/** Between the turns: the question and the answer of another one stay together. */
function insertByTime(messages: ChatMessage[], message: ChatMessage): void {
  const index = messages.findIndex(
    ({ createdAt, turnId }, place) =>
      createdAt > message.createdAt && !(turnId && messages[place - 1]?.turnId === turnId),
  );
  messages.splice(index < 0 ? messages.length : index, 0, message);
}

function joinRecent(page: Messages, recent: Messages, pairs: Pairs, isBroken: IsBroken): Messages {
  const left = new Set(recent.filter(isOwn));
  const joined: ChatMessage[] = [];
  for (const turn of divideIntoTurns(page)) {
    const turnId = turn[0]?.turnId;
    const same = new Set(turn.map((message) => pairs.get(message)));
    const own = [...left].filter((message) => same.has(message) || (turnId && message.turnId === turnId));
    for (const message of own) left.delete(message);
    joined.push(...joinTurn(turn, own, pairs, !isBroken(turnId)));
  }
  const isStoredAfter = (message: ChatMessage) =>
    joined.some(({ createdAt }) => createdAt > message.createdAt);
  for (const message of left) {
    // Messages that were stored once and no longer are, were cleared.
    if (message.storedId) continue;
    if (isRunning(message)) joined.push(message);
    // The daemon may never have had the question, or have died before it kept its answer.
    else if (!isAnswer(message) || message.status === 'error' || !isStoredAfter(message)) {
      insertByTime(joined, message);
    }
  }
  return joined;
}

/** Whether the stream has lost a part of the turn, so that only the history tells all of it. */
type IsBroken = (turnId: string | null | undefined) => boolean;

/**
 * The conversation after its end was read anew. Earlier pages stay in front of it, unless so much has happened since
 * that they no longer join.
 */
export function joinNewestPage(
  { messages: page, hasMore }: { messages: Messages; hasMore: boolean },
  before: Messages,
  isBroken: IsBroken = () => false,
): { messages: Messages; keepsEarlier: boolean } {
  const shown = withTurnIds(page, before);
  const pairs = findShown(page, shown);
  const first = page.find((message) => !isLateResult(message));
  const firstShown = first && pairs.get(first);
  const joint = hasMore && firstShown ? shown.indexOf(firstShown) : 0;
  const isRecent = ({ createdAt }: ChatMessage) => createdAt >= (first?.createdAt ?? '');
  const recent = hasMore && !firstShown ? shown.filter(isRecent) : shown.slice(joint);
  const messages = [...shown.slice(0, joint), ...joinRecent(page, recent, pairs, isBroken)];
  return { messages: keepSameMessages(before, foldLateResults(messages)), keepsEarlier: joint > 0 };
}

/** The conversation with the page before its oldest message. */
export function joinEarlierPage(page: Messages, shown: Messages): Messages {
  const ids = new Set(page.map(({ id }) => id));
  return foldLateResults([...page, ...shown.filter((message) => !ids.has(storedIdOf(message)))]);
}
