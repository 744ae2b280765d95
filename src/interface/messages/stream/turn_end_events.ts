import { recordOf, textOf } from '../../../shared/api/json_record';
import type { AgUiStreamEvent } from '../../../shared/api/sessions/types';
import { recordsOf } from '../history/history_message';
import { mapPublicTurnHistory } from '../history/public_turn_history';
import { formatChatErrorText } from '../records/chat_errors';
import { type ChatMessage, type MessagePart, makeMessagePart } from '../records/chat_message';
import { changeEach, closeOpenParts, isOpen } from '../records/message_parts';
import { changeTarget, endAnswer, latestServing, rebuild, type Scene, setState } from './scene';

type ErrorCode = 'TurnFailed' | 'MemberTurnFailed' | 'IncompleteStream' | 'StreamError';

const isEmptyText = ({ type, text }: MessagePart) => type === 'text' && !text;

/** The parts as they stand when the turn broke off, and below them why. */
export function breakOff(
  parts: readonly MessagePart[],
  errorText: string,
  errorCode: ErrorCode,
): readonly MessagePart[] {
  const idBase = errorCode === 'MemberTurnFailed' ? `p_err_mem_${Date.now()}` : `p_err_${Date.now()}`;
  const sameMoment = parts.filter(({ id }) => id.startsWith(idBase)).length;
  const id = sameMoment > 0 ? `${idBase}_${sameMoment}` : idBase;
  return [
    ...closeOpenParts(parts, 'cancel_or_error').filter((part) => !isEmptyText(part)),
    makeMessagePart({ id, type: 'error', state: 'error', errorText, errorCode }),
  ];
}

export function failTurn(scene: Scene): readonly ChatMessage[] {
  const { messages, assistantId, event, t } = scene;
  const errorText = formatChatErrorText(
    scene.errorText || textOf(event, 'toolResult', 'message', 'error'),
    t,
  );
  const fail = (message: ChatMessage, errorCode: ErrorCode, changes: Partial<ChatMessage> = {}) =>
    rebuild(message, {
      status: 'error',
      parts: breakOff(message.parts, errorText, errorCode),
      ...latestServing(event, message),
      ...changes,
    });
  if (event.memberId) {
    return changeTarget(scene, (message) => fail(message, 'MemberTurnFailed', { memberStatus: 'failed' }));
  }
  return endAnswer(messages, assistantId, 'cancel_or_error', (message) => fail(message, 'TurnFailed'));
}

export function completeTurn(scene: Scene): readonly ChatMessage[] {
  const { messages, assistantId, event, historyKey } = scene;
  const { generatedMessages } = recordOf(event.completed);
  const complete = (
    message: ChatMessage,
    parts: readonly MessagePart[],
    changes: Partial<ChatMessage> = {},
  ) => rebuild(message, { status: 'complete', parts, ...latestServing(event, message), ...changes });
  if (event.memberId) {
    return changeTarget(scene, (message) =>
      complete(message, completeMemberParts(message, event), { memberStatus: 'completed' }),
    );
  }
  const results = Array.isArray(generatedMessages)
    ? indexResults(mapPublicTurnHistory(recordsOf(generatedMessages), historyKey))
    : undefined;
  return endAnswer(messages, assistantId, 'complete', (message) =>
    complete(
      message,
      changeEach(message.parts, (part) => (results ? settleByResult(part, results) : setState(part, 'done'))),
    ),
  );
}

type Results = ReadonlyMap<string, Pick<MessagePart, 'resultText' | 'isError'>>;

/** The turn's own account of its calls, for results whose events got lost. */
function indexResults(messages: readonly ChatMessage[]): Results {
  return new Map(
    messages
      .flatMap(({ parts }) => parts)
      .filter(({ type, callId, resultText }) => type === 'tool-call' && callId && resultText !== undefined)
      .map(({ callId = '', resultText, isError }) => [callId, { resultText, isError: isError === true }]),
  );
}

function settleByResult(part: MessagePart, results: Results): MessagePart {
  const result = part.type === 'tool-call' ? results.get(part.callId ?? '') : undefined;
  if (result) return { ...part, ...result, state: result.isError ? 'error' : 'success' };
  const isTool = part.type === 'tool-call' || part.type === 'tool-result';
  const isLeftOpen = part.state === 'streaming' || (isTool && part.state === 'running');
  return isLeftOpen ? setState(part, 'done') : part;
}

/** A member's text may come only with its end. */
function completeMemberParts({ parts }: ChatMessage, event: AgUiStreamEvent): readonly MessagePart[] {
  const settled = changeEach(parts, (part) => setState(part, 'done'));
  const generated = recordsOf(recordOf(event.completed).generatedMessages);
  const last = generated.findLast(({ content }) => typeof content === 'string' && content !== '');
  const text =
    typeof last?.content === 'string' ? last.content : parts.length === 0 ? event.toolResult : null;
  if (!text) return settled;

  const index = settled.findIndex(({ type }) => type === 'text');
  const part = settled[index];
  const servingProvider =
    event.servingProvider ?? (textOf(last ?? {}, 'servingProvider') || part?.servingProvider || null);
  const servingModelId =
    event.servingModelId ?? (textOf(last ?? {}, 'servingModelId') || part?.servingModelId || null);
  const id = `p_txt_mem_${event.memberId}_${event.turnId}_${settled.length}`;
  const serving = { servingProvider, servingModelId };
  if (part) return settled.with(index, { ...part, ...serving, text });
  return [...settled, makeMessagePart({ id, type: 'text', state: 'done', text, ...serving })];
}

export type StreamEnd = 'completed' | 'cancelled' | 'error';

/** The stream has ended; with an error text, before the turn had said that it is over. */
export function endStream(
  messages: readonly ChatMessage[],
  assistantId: string,
  end: StreamEnd,
  errorText: string | null,
): readonly ChatMessage[] {
  const mode = end === 'completed' && errorText === null ? 'complete' : 'cancel_or_error';
  const cancelOpenPart = (part: MessagePart) => (isOpen(part) ? setState(part, 'canceled') : part);
  return endAnswer(messages, assistantId, mode, (message) => {
    const parts = end === 'cancelled' ? changeEach(message.parts, cancelOpenPart) : message.parts;
    if (errorText !== null) {
      const errorCode = end === 'error' ? 'StreamError' : 'IncompleteStream';
      return rebuild(message, { status: 'error', parts: breakOff(parts, errorText, errorCode) });
    }
    if (end !== 'cancelled' && message.status !== 'streaming') return message;
    return rebuild(message, { status: 'complete', parts: closeOpenParts(parts, mode) });
  });
}
