import {
  isRecord,
  type JsonRecord,
  parseRecord,
  recordOf,
  recordsOf,
  textOf,
} from '../../../shared/api/json_record';
import { isNonBlankText, numberOrNull, textOrJson, textOrNull } from '../../../shared/api/json_value';
import type {
  AssistantHistory,
  AssistantHistoryMessage,
  AssistantToolCall,
} from '../../../shared/api/sessions/types';
import { normalizeMemberNames } from '../../common/member_names';

/** Makes the assistant's message records of a stored history. */
export function mapHistory(sessionId: string, history: unknown): AssistantHistory {
  const { messages: stored, revision } = recordOf(history);
  const messages = recordsOf(stored).flatMap((message) => mapMessage(normalizeMemberNames(message)));
  return { sessionId, revision: numberOrNull(revision) ?? messages.length, messages };
}

/** The calls of a list that name their id; null when there is none. */
function toolCallsFrom(list: unknown): AssistantToolCall[] | null {
  if (!Array.isArray(list)) return null;
  const calls = list.filter(isRecord).flatMap((call) => {
    const callId = textOf(call, 'toolCallId', 'callId', 'id');
    if (callId === '') return [];
    const argumentsJson = textOrJson(call.arguments ?? call.argumentsJson) ?? '{}';
    return [{ callId, toolName: textOf(call, 'toolName', 'name') || 'tool', argumentsJson }];
  });
  return calls.length > 0 ? calls : null;
}

function mapMessage(message: JsonRecord): AssistantHistoryMessage[] {
  const role = textOf(message, 'role');
  const metadataJson = textOrNull(message.metadataJson);
  if (role === 'system') {
    return [{ ...plainMessage, role, content: textOrNull(message.content), metadataJson }];
  }
  if (role !== 'user' && role !== 'assistant' && role !== 'tool') return [];

  const metadata = normalizeMemberNames((metadataJson && parseRecord(metadataJson)) || {});
  const shown = canonicalMessage(role, message, metadata, metadataJson);
  const hasOwnDisplay =
    role === 'user' || shown.orderedParts?.length || shown.content || shown.thought || shown.toolCalls;
  const replayed = hasOwnDisplay ? [] : replayedMessages(message, metadata);
  return replayed.length > 0 ? replayed : [shown];
}

const plainMessage = {
  thought: null,
  toolCalls: null,
  toolCallId: null,
  toolName: null,
  isError: null,
};

function canonicalMessage(
  role: 'user' | 'assistant' | 'tool',
  message: JsonRecord,
  metadata: JsonRecord,
  metadataJson: string | null,
): AssistantHistoryMessage {
  const eitherText = (name: string) => textOf(message, name) || textOf(metadata, name) || null;
  return {
    id: textOf(message, 'id') || null,
    turnId: eitherText('turnId'),
    seq: numberOrNull(message.seq),
    createdAtUnixMs: numberOrNull(message.createdAtUnixMs),
    role,
    content: textOrNull(message.content),
    thought: textOf(metadata, 'thought', 'thinking') || null,
    orderedParts: [metadata.orderedParts, message.orderedParts].find(Array.isArray) ?? null,
    inputMode: textOf(metadata, 'inputMode') || (metadata.steer === true ? 'steer' : null),
    steerId: textOf(metadata, 'steerId') || null,
    source: textOf(metadata, 'source') || textOf(message, 'source') || null,
    toolCalls: toolCallsFrom(metadata.toolDiagnostics),
    toolCallId: textOf(message, 'toolCallId') || null,
    toolName: textOf(message, 'toolName') || null,
    isError: message.isError === true || null,
    status: textOf(message, 'status') || undefined,
    servingProvider: eitherText('servingProvider'),
    servingModelId: eitherText('servingModelId'),
    servingCapability: message.servingCapability ?? metadata.servingCapability ?? null,
    metadataJson,
  };
}

/** The model's own messages of a turn that left nothing else to show. */
function replayedMessages(message: JsonRecord, metadata: JsonRecord): AssistantHistoryMessage[] {
  const replay = message.modelMessages ?? metadata._modelReplayMessages;
  if (!Array.isArray(replay)) return [];
  return replay.filter(isRecord).flatMap((replayed) => {
    const role = textOf(replayed, 'role');
    if (role !== 'assistant' && role !== 'tool') return [];
    const toolCalls = toolCallsFrom(replayed.toolCalls ?? replayed.tool_calls);
    if (role === 'assistant' && !toolCalls && !isNonBlankText(replayed.content)) return [];
    const text = textOrNull(replayed.content);
    return [
      {
        role,
        content: text ?? (role === 'tool' ? JSON.stringify(replayed.content ?? '') : null),
        thought: null,
        toolCalls,
        toolCallId: textOf(replayed, 'toolCallId', 'tool_call_id') || null,
        toolName: textOf(replayed, 'name', 'toolName') || null,
        isError: replayed.isError === true || null,
      },
    ];
  });
}
