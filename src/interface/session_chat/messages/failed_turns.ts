import type { StreamFailure } from '../../../shared/api/sessions/types';
import { extractOriginSource } from '../../messages/executions/origin_source';
import { isCancelNotice } from '../../messages/history/record_parts';
import { classifyAssistantError } from '../../messages/records/chat_errors';
import type { ChatMessage } from '../../messages/records/chat_message';
import { changeEach } from '../../messages/records/message_parts';
import { formatMessage } from '../../texts/message_formatter';
import { contentOf } from './join_history';

export type Failure = Pick<ChatMessage, 'failedReason' | 'failedErrorCode' | 'rawError'>;

/** The answer below tells what went wrong; the question only offers another try. */
export const ASK_AGAIN: Failure = { failedReason: '' };

/** The conversation goes on, and with it the offer is over. */
export const withoutOffer = (
  messages: readonly ChatMessage[],
  latestQuestion?: ChatMessage,
): readonly ChatMessage[] =>
  changeEach(messages, (message) =>
    message.failedReason === ASK_AGAIN.failedReason && message !== latestQuestion
      ? { ...message, failedReason: undefined }
      : message,
  );

/** The same where it may have gone on in another window. */
export const withoutOldOffers = (messages: readonly ChatMessage[]): readonly ChatMessage[] =>
  withoutOffer(messages, messages.findLast(isQuestion));

/** The reason that stands below a question without an answer. */
export function describeFailedTurn(failure: string | StreamFailure, modelName: string | null): Failure {
  const { friendlyMessage, rawError, code } = classifyAssistantError(failure, modelName, formatMessage);
  return { failedReason: friendlyMessage, rawError, failedErrorCode: code ?? undefined };
}

const beginsTurn = ({ role, inputMode }: ChatMessage): boolean => role === 'user' && inputMode !== 'steer';
/** Schedules and connectors may say the same again without repeating a failed attempt. */
const isQuestion = (message: ChatMessage): boolean =>
  beginsTurn(message) && extractOriginSource(message) === null;

/** A turn that ended before its first word: its answer tells only how. */
export const isUnspoken = ({ role, status, error, parts }: ChatMessage): boolean =>
  role === 'assistant' &&
  status !== 'streaming' &&
  (Boolean(error) || parts.length > 0) &&
  parts.every((part) => part.type === 'error' || part.type === 'status' || isCancelNotice(part));

/** Once a question was asked again, its attempts without an answer are forgotten. */
export function withoutOldAttempts(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const kept: ChatMessage[] = [];
  for (const message of messages) {
    const unspoken = kept.at(-1);
    const start = kept.length - (unspoken && isUnspoken(unspoken) ? 2 : 1);
    const question = kept[start];
    const isAskedAgain =
      question && isQuestion(question) && isQuestion(message) && contentOf(question) === contentOf(message);
    if (isAskedAgain) kept.splice(start);
    kept.push(message);
  }
  return kept;
}

const comesFromOutside = (message: ChatMessage): boolean =>
  beginsTurn(message) && extractOriginSource(message) !== null;

/** For a conversation with a schedule or a connector. */
export const offerAnotherRun = (messages: readonly ChatMessage[]): readonly ChatMessage[] =>
  offerAnotherTry(messages, comesFromOutside);

/** The latest question can be asked again when it has got no answer, or one that broke off. */
export function offerAnotherTry(
  messages: readonly ChatMessage[],
  isAskable = isQuestion,
): readonly ChatMessage[] {
  const latest = messages.findLastIndex(isAskable);
  const question = messages[latest];
  const next = messages.findIndex((message, index) => index > latest && beginsTurn(message));
  const answers = messages.slice(latest + 1, next < 0 ? undefined : next);
  const [answer] = answers;
  if (!question || question.failedReason !== undefined) return messages;
  const hasFailed = answers.some(
    ({ error, parts }) => Boolean(error) || parts.some(({ type }) => type === 'error'),
  );
  return !answer || hasFailed || isUnspoken(answer)
    ? messages.with(latest, { ...question, ...ASK_AGAIN })
    : messages;
}

/** The same for a conversation in which a turn that failed before its first word stands on its question. */
export function foldFailedTurns(stored: readonly ChatMessage[]): readonly ChatMessage[] {
  const folded: ChatMessage[] = [];
  for (const message of withoutOldAttempts(stored)) {
    const question = folded.at(-1);
    if (question && isQuestion(question) && message.error && isUnspoken(message)) {
      const failure = describeFailedTurn(message.error, message.servingModelId ?? null);
      folded[folded.length - 1] = { ...question, ...failure };
    } else folded.push(message);
  }
  return offerAnotherTry(folded);
}

/** The conversation without a question that is asked once more; one that has got an answer stays, and offers nothing. */
export function withoutAttempt(
  messages: readonly ChatMessage[],
  questionId: string | undefined,
): readonly ChatMessage[] {
  const index = messages.findIndex(({ id }) => id === questionId);
  if (index < 0) return messages;
  const answer = messages[index + 1];
  if (answer?.role !== 'assistant') return messages.filter(({ id }) => id !== questionId);
  if (isUnspoken(answer)) return messages.toSpliced(index, 2);
  return changeEach(messages, (message) =>
    message.id === questionId && message.failedReason !== undefined
      ? { ...message, failedReason: undefined }
      : message,
  );
}
