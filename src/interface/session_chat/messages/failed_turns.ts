import type { StreamFailure } from '../../../shared/api/sessions/types';
import { classifyAssistantError } from '../../messages/records/chat_errors';
import type { ChatMessage } from '../../messages/records/chat_message';
import { changeEach } from '../../messages/records/message_parts';
import { formatMessage } from '../../texts/message_formatter';
import { contentOf } from './join_history';

type Failure = Pick<ChatMessage, 'failedReason' | 'failedErrorCode' | 'rawError'>;

/** The answer below tells what went wrong; the question only offers another try. */
export const ASK_AGAIN: Failure = { failedReason: '' };

/** The conversation goes on, and with it the offer is over. */
export const withoutOffer = (messages: readonly ChatMessage[]): readonly ChatMessage[] =>
  changeEach(messages, (message) =>
    message.failedReason === ASK_AGAIN.failedReason ? { ...message, failedReason: undefined } : message,
  );

/** What a question says whose answer never came. */
export function describeFailedTurn(failure: string | StreamFailure, modelName: string | null): Failure {
  const { friendlyMessage, rawError, code } = classifyAssistantError(failure, modelName, formatMessage);
  return { failedReason: friendlyMessage, rawError, failedErrorCode: code ?? undefined };
}

const isQuestion = ({ role, inputMode }: ChatMessage): boolean => role === 'user' && inputMode !== 'steer';

/** An answer that has got as far as its error. */
const isUnspoken = ({ role, error, parts }: ChatMessage): boolean =>
  role === 'assistant' && Boolean(error) && parts.every(({ type }) => type === 'error');

/**
 * A turn that failed before its first word stands on its question, which can be asked again; once it was, the first
 * attempt is forgotten. The latest question can also be asked again when its answer broke off.
 */
export function foldFailedTurns(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const latest = messages.findLastIndex(isQuestion);
  return messages.flatMap((message, index) => {
    const previous = messages[index - 1];
    if (isUnspoken(message) && previous && isQuestion(previous)) return [];
    const answer = messages[index + 1];
    if (!isQuestion(message) || !answer?.error) return message;
    if (!isUnspoken(answer)) return index === latest ? { ...message, ...ASK_AGAIN } : message;
    const next = messages.slice(index + 2).find(isQuestion);
    if (next && contentOf(next) === contentOf(message)) return [];
    return { ...message, ...describeFailedTurn(answer.error, answer.servingModelId ?? null) };
  });
}

/** For a conversation that keeps its failures where they are: the latest question can be asked again. */
export function offerAnotherTry(messages: readonly ChatMessage[]): readonly ChatMessage[] {
  const latest = messages.findLastIndex(isQuestion);
  const question = messages[latest];
  const hasFailed = messages
    .slice(latest + 1)
    .some(({ error, parts }) => Boolean(error) || parts.some(({ type }) => type === 'error'));
  return question && hasFailed ? messages.with(latest, { ...question, ...ASK_AGAIN }) : messages;
}
