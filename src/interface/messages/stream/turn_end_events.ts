/*
 * Brings a conversation to rest when a turn or its stream ends, whether completed, failed, stopped
 * or broken off. An event with a `memberId` closes that member's message and sets its
 * `memberStatus`; without one, the answer named by `assistantId` is ended. A completed turn also
 * reports what was said and done, and this fills gaps the stream left in tool results and members'
 * texts. `endStream` works without an event and puts an error only on an answer that is still
 * streaming.
 */
import { recordOf, recordsOf, textOf } from '../../../shared/api/json_record';
import { isNonBlankText } from '../../../shared/api/json_value';
import type { AgUiStreamEvent } from '../../../shared/api/sessions/types';
import { mapPublicTurnHistory } from '../history/public_turn_history';
import { isCanceledStatus } from '../history/stored_record';
import { formatChatErrorText } from '../records/chat_errors';
import { type ChatMessage, type MessagePart, makeMessagePart } from '../records/chat_message';
import { changeEach } from '../records/message_parts';
import { isText, isToolCall } from '../records/message_reading';
import { closeMessage, endAnswer, failAnswer, stopAnswer, withError } from './answer_end';
import { changeTarget, indexOfMessage, isOfAnswer, latestServing, type Scene } from './scene';
import { reasonOfFailure } from './stream_terminal_state';

export function failTurn(scene: Scene): readonly ChatMessage[] {
  const { messages, assistantId, event, t } = scene;
  // An error text already worked out for the scene goes before the event's own reason.
  const errorText = formatChatErrorText(scene.errorText || reasonOfFailure(event), t);
  if (!event.memberId) {
    const error = { id: `p_err_${Date.now()}`, errorCode: 'TurnFailed', errorText };
    const failed = failAnswer(messages, assistantId, error);
    // The second change must start from `failed`; on the scene's own messages it would lose the
    // error just added.
    return changeTarget({ ...scene, messages: failed }, (answer) => ({
      ...answer,
      ...latestServing(event, answer),
    }));
  }
  return changeTarget(scene, (message) => ({
    ...withError(closeMessage(message, 'cancel_or_error'), {
      id: `p_err_mem_${Date.now()}`,
      errorCode: 'MemberTurnFailed',
      errorText,
    }),
    ...latestServing(event, message),
    memberStatus: 'failed',
  }));
}

/** Somebody has stopped the turn. */
export const cancelTurn = (scene: Scene): readonly ChatMessage[] =>
  scene.event.memberId
    ? changeTarget(scene, (message) => ({
        ...closeMessage(message, 'cancel_or_error'),
        memberStatus: 'canceled',
      }))
    : stopAnswer(scene.messages, scene.assistantId);

export function completeTurn(scene: Scene): readonly ChatMessage[] {
  const { messages, assistantId, event, historyKey } = scene;
  const { generatedMessages, status } = recordOf(event.completed);
  // A completed event may report a cancelled turn. This is asked before the member branch, as
  // `cancelTurn` tells members and the whole answer apart itself.
  if (isCanceledStatus(status)) return cancelTurn(scene);
  if (event.memberId) {
    return changeTarget(scene, (message) => {
      // Closed first, so that the reported texts are compared with the finished parts and the
      // spread below doesn't bring the old ones back.
      const closed = closeMessage(message, 'complete');
      const parts = completeMemberParts(closed.parts, event);
      return { ...closed, parts, ...latestServing(event, message), memberStatus: 'completed' };
    });
  }
  const reported = Array.isArray(generatedMessages)
    ? withReportedResults(
        messages,
        assistantId,
        mapPublicTurnHistory(recordsOf(generatedMessages), historyKey),
      )
    : messages;
  return endAnswer(reported, assistantId, 'complete', (answer) => ({
    ...answer,
    ...latestServing(event, answer),
  }));
}

/** Fills in, from the turn's own account of its calls, the results whose events got lost. */
function withReportedResults(
  messages: readonly ChatMessage[],
  assistantId: string,
  account: readonly ChatMessage[],
): readonly ChatMessage[] {
  // An empty result text still counts as a result; only an undefined one is left out. If a call is
  // listed twice, the later entry wins.
  const results = new Map(
    account
      .flatMap(({ parts }) => parts.filter(isToolCall))
      .filter(({ callId, resultText }) => callId && resultText !== undefined)
      .map(({ callId, resultText, isError = false }) => [callId, { resultText, isError }]),
  );
  // The turn's account also replaces a result that did arrive, together with its state.
  const fillIn = (part: MessagePart): MessagePart => {
    const result = isToolCall(part) ? results.get(part.callId) : undefined;
    return result ? { ...part, ...result, state: result.isError ? 'error' : 'success' } : part;
  };
  return changeEach(messages, (message) => {
    if (!isOfAnswer(message, assistantId)) return message;
    const parts = changeEach(message.parts, fillIn);
    return parts === message.parts ? message : { ...message, parts };
  });
}

/** A member's words may come only with its end, a text for each of its messages. */
function completeMemberParts(parts: readonly MessagePart[], event: AgUiStreamEvent): readonly MessagePart[] {
  const generated = recordsOf(recordOf(event.completed).generatedMessages).filter(({ content }) =>
    isNonBlankText(content),
  );
  // A member that streamed nothing and reports no messages may still have its words in
  // `toolResult`. If it has parts, `told` stays empty and those parts stand.
  const told = generated.length > 0 || parts.length > 0 ? generated : [{ content: event.toolResult }];
  // Streamed 'Hel' and 'lo' equal a reported 'Hello' once joined. Matched one by one, the first
  // would become 'Hello' with 'lo' left behind it.
  const texts = parts.filter(isText);
  // The stream may have split one message into several parts.
  if (texts.map(({ text }) => text).join('') === told.map(({ content }) => content).join('')) return parts;
  const completed = [...parts];
  // Texts are matched by position: streamed A, B beside reported A, C, D keeps A, turns B into C
  // and appends D.
  for (const [index, record] of told.entries()) {
    const text = textOf(record, 'content');
    const known = texts[index];
    if (text === '' || known?.text === text) continue;
    const serving = {
      servingProvider:
        event.servingProvider ?? (textOf(record, 'servingProvider') || known?.servingProvider || null),
      servingModelId:
        event.servingModelId ?? (textOf(record, 'servingModelId') || known?.servingModelId || null),
    };
    // The length grows with each appended part, which keeps the ids of several new texts apart.
    const id = `p_txt_mem_${event.memberId}_${event.turnId}_${completed.length}`;
    if (known) completed[completed.indexOf(known)] = { ...known, ...serving, text };
    else completed.push(makeMessagePart({ id, type: 'text', state: 'done', text, ...serving }));
  }
  return completed;
}

/**
 * The stream has ended, with an error text when it broke off. What happens to it after its turn no longer concerns the
 * answer.
 */
export function endStream(
  messages: readonly ChatMessage[],
  assistantId: string,
  end: 'completed' | 'cancelled' | 'error',
  errorText: string | null,
): readonly ChatMessage[] {
  if (end === 'cancelled') return stopAnswer(messages, assistantId);
  // An answer that has already ended, or isn't found, is not running, so a later break of the
  // stream adds no error to it.
  const isRunning = messages[indexOfMessage(messages, assistantId)]?.status === 'streaming';
  if (errorText === null || !isRunning) return endAnswer(messages, assistantId, 'complete');
  // An error text on a stream that closed normally means that it ended before its turn did.
  const errorCode = end === 'error' ? 'StreamError' : 'IncompleteStream';
  return failAnswer(messages, assistantId, { id: `p_err_${Date.now()}`, errorCode, errorText });
}
