import { applyExecutionTaskToMessages } from '../executions/execution_parts';
import {
  type ChatMessage,
  type MessagePart,
  makeMessagePart,
  type ToolCallPart,
} from '../records/chat_message';
import { isToolCall, isToolPart, type Messages } from '../records/message_reading';

/** A result that stands as a message of its own, since its call is not on the same page of the history. */
export const isLateResult = ({ role, task }: ChatMessage): boolean => role === 'tool' || task !== undefined;

/** Brings such results to their calls once the pages are joined. */
export function foldLateResults(messages: Messages): Messages {
  let folded = messages;
  for (const message of messages.filter(isLateResult)) {
    const others = folded.filter((other) => other !== message);
    const merged = message.task
      ? applyExecutionTaskToMessages(others, message.task)
      : giveResult(others, message.parts);
    if (merged !== others) folded = merged;
  }
  return folded;
}

function giveResult(messages: Messages, [result]: readonly MessagePart[]): Messages {
  if (!result || !isToolPart(result) || !result.callId) return messages;
  const isCall = (part: MessagePart): part is ToolCallPart =>
    isToolCall(part) && part.callId === result.callId;
  const index = messages.findIndex(({ parts }) => parts.some(isCall));
  const message = messages[index];
  if (!message) return messages;
  const { resultText, isError, truncated, state } = result;
  const parts = message.parts.map((part) =>
    isCall(part) ? makeMessagePart({ ...part, resultText, isError, truncated, state }) : part,
  );
  return messages.with(index, { ...message, parts });
}
