/*
 * Maps the stored messages of a session and completes them from their metadata. A first pass reads
 * the metadata and leaves a completion under the message's id; `mapPublicTurnHistory` then builds
 * the plain messages, and the completion with the same id is applied to each user or assistant
 * message. Copies of drafts are dropped at the end, from the completed list. The answers share one
 * parse budget, so earlier records draw on it first.
 */
import { isRecord } from '../../../shared/api/json_record';
import { type ChatMessage, type MessagePart, makeMessagePart } from '../records/chat_message';
import { closeOpenParts } from '../records/message_parts';
import { isText, isToolCall } from '../records/message_reading';
import { dropDraftCopies } from './draft_copies';
import type { HistoryMessage } from './history_message';
import {
  type AnswerTrace,
  newParseBudget,
  readAnswerTrace,
  readUserTrace,
  type UserTrace,
} from './history_trace';
import { historyMessageId, mapPublicTurnHistory } from './public_turn_history';
import { readStoredRecord, type StoredRecord } from './stored_record';
import { taskRoutingJsonToToolParts } from './task_routing';
import { mergeDraftTool, mergeScannedCall, mergeToolDiagnostic, type StoredAnswer } from './tool_reports';
import { type HistoryImageRef, unwrapUserText } from './user_content';

/** The timeline's messages of a stored session, completed from what their metadata tells about them. */
export function mapSessionHistoryToMessages(
  records: readonly HistoryMessage[],
  sessionId: string,
): readonly ChatMessage[] {
  const budget = newParseBudget();
  const completions = new Map<string, (message: ChatMessage) => ChatMessage>();
  for (const [index, record] of records.entries()) {
    if (!isRecord(record)) continue;
    // Must equal the id that `mapPublicTurnHistory` gives the message, hence the same session id
    // and a place counted from zero; otherwise the completion is not found. When two records share
    // an id, the later completion replaces the earlier.
    const key = historyMessageId(record, sessionId, index);
    const stored = readStoredRecord(record);
    if (stored.role === 'user') {
      const trace = readUserTrace(record, key);
      completions.set(key, (message) => completeUserMessage(message, trace));
    } else if (stored.role === 'assistant') {
      const trace = readAnswerTrace(stored, key, budget);
      completions.set(key, (message) => completeAnswer(message, stored, trace));
    }
  }
  const messages = mapPublicTurnHistory(records, sessionId).map((message) => {
    // Task notices are system messages and stay as they were built, even if a completion is stored
    // under their id.
    const complete = message.role === 'system' ? undefined : completions.get(message.id);
    return { ...(complete?.(message) ?? message), sessionId };
  });
  return dropDraftCopies(messages);
}

function completeUserMessage(message: ChatMessage, trace: UserTrace): ChatMessage {
  // Content parts from the metadata replace the message's parts altogether; the unwrapped texts
  // and the image references count when there are none.
  const { contentParts, imageRefs, isSteer } = trace;
  const texts = message.parts.map((part) =>
    isText(part) ? { ...part, text: unwrapUserText(part.text) } : part,
  );
  return {
    ...message,
    ...(isSteer && { inputMode: 'steer', source: message.source ?? 'user' }),
    parts: contentParts.length > 0 ? contentParts : withImageRefs(texts, imageRefs, message.id),
  };
}

/** References take the place of the images that the message carries inline. */
function withImageRefs(
  parts: readonly MessagePart[],
  refs: readonly HistoryImageRef[],
  messageId: string,
): readonly MessagePart[] {
  if (refs.length === 0) return parts;
  const images = refs.map((ref, index) =>
    makeMessagePart({ id: `p_img_${messageId}_${index}`, type: 'image', state: 'done', ...ref }),
  );
  // Images without inline data are kept behind the references.
  return [...images, ...parts.filter((part) => part.type !== 'image' || !part.imageData)];
}

function completeAnswer(message: ChatMessage, stored: StoredRecord, trace: AnswerTrace): ChatMessage {
  const { error, hasOrderedParts, reasoning } = trace;
  // An error in the metadata overrules the stored status. An answer stored as running with the
  // error `lost` thus stops streaming and counts as failed and over in the lines below.
  const status = error ? 'error' : message.status;
  const isStreaming = stored.isStreaming && status !== 'error';
  const isCanceledOrFailed = stored.isCanceledOrFailed || status === 'error';
  const isTerminal = isCanceledOrFailed || stored.isTerminal || (status === 'complete' && !isStreaming);

  const answer: StoredAnswer = {
    parts: message.parts.flatMap((part) => routeTasks(part, message.id)),
    hasOrderedParts,
    isTerminal,
    isCanceledOrFailed,
  };
  // Reasoning goes in front, unless the answer already shows some or has an order of its own.
  if (reasoning && !hasOrderedParts && !answer.parts.some(({ type }) => type === 'reasoning')) {
    const thought = makeMessagePart({
      id: `${message.id}_thought`,
      type: 'reasoning',
      state: 'done',
      text: reasoning,
    });
    answer.parts = [thought, ...answer.parts];
  }
  // Each merge starts from the list that the one before it left, so a diagnostic can mark a call
  // as failed that came from the transcript.
  for (const call of trace.calls) answer.parts = mergeScannedCall(answer, call);
  for (const report of trace.diagnostics) answer.parts = mergeToolDiagnostic(answer, report, message.id);
  for (const report of trace.drafts) answer.parts = mergeDraftTool(answer, report, message.id);
  // Comes after the merges, as a draft can bring in a call that is still open although the turn is
  // over.
  const parts = isTerminal
    ? closeOpenParts(answer.parts, isCanceledOrFailed ? 'cancel_or_error' : 'complete')
    : answer.parts;
  return {
    ...message,
    ...(error && { error }),
    status: isStreaming ? 'streaming' : status,
    parts,
    ...(isStreaming && !isTerminal && pendingPhaseOf(parts)),
  };
}

const routeTasks = (part: MessagePart, messageId: string): readonly MessagePart[] =>
  (isText(part) && taskRoutingJsonToToolParts(part.text, messageId, part.id)) || [part];

function pendingPhaseOf(parts: readonly MessagePart[]): Pick<ChatMessage, 'pendingPhase'> {
  // Blank text does not count as an answer, so the message still says what it waits for.
  if (parts.some((part) => isText(part) && part.text.trim())) return {};
  const isUsingTool = parts.some((part) => isToolCall(part) && part.state === 'running');
  return { pendingPhase: isUsingTool ? 'tool' : 'thinking' };
}
