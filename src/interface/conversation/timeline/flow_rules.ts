import type { ApprovalDecision } from '../../../shared/api/sessions/types';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { applyApprovalDecision } from '../approvals/approval_decisions';

/** Whether a line above the message marks the beginning of a turn. A notice draws a line itself. */
export const isTurnStart = (message: ChatMessage, previous: ChatMessage | undefined): boolean =>
  message.role === 'user' &&
  message.inputMode !== 'steer' &&
  (previous?.role === 'assistant' || previous?.role === 'tool');

/**
 * The answer that is still being written above a message which the user has sent meanwhile. The sign that something
 * is going on then belongs below that message.
 */
export function findOvertakenAnswer(messages: readonly ChatMessage[]): ChatMessage | undefined {
  if (messages.at(-1)?.role !== 'user') return undefined;
  return messages.findLast(({ role, status }) => role === 'assistant' && status === 'streaming');
}

/** The answer to what the user has said last, or why there is none. One that was stopped says so itself. */
export function findEndOfTurn(messages: readonly ChatMessage[]): ChatMessage | undefined {
  const latest = messages.findLast(({ role }) => role === 'assistant' || role === 'user');
  if (latest?.role !== 'assistant') return undefined;
  const isWhole = latest.status === 'complete' && latest.parts.at(-1)?.type !== 'status';
  return isWhole || latest.error ? latest : undefined;
}

/**
 * Whether the user has said something here since, and not only got another id for what was said before. What he says in
 * another window, and what the agent only now takes in, leaves him where he reads.
 */
export function isNewUserMessage(
  messages: readonly ChatMessage[],
  seenId: string | undefined,
  latestId: string | undefined,
): boolean {
  if (latestId === undefined || latestId === seenId) return false;
  if (seenId === undefined) return true;
  const latest = messages.find(({ id }) => id === latestId);
  return (
    Boolean(latest?.requestId) && latest?.inputMode !== 'steer' && messages.some(({ id }) => id === seenId)
  );
}

/** The conversation with the user's decisions on calls that are still shown as waiting. */
export function applyDecisions(
  messages: readonly ChatMessage[],
  decisions: readonly ApprovalDecision[],
): readonly ChatMessage[] {
  if (decisions.length === 0) return messages;
  const isWaiting =
    ({ callId, approvalId }: ApprovalDecision) =>
    (part: MessagePart) =>
      part.type === 'tool-approval' &&
      part.state === 'pending_approval' &&
      (part.callId === callId || part.approvalId === approvalId);
  return decisions.reduce(
    (list, decision) =>
      list.some(({ parts }) => parts.some(isWaiting(decision)))
        ? applyApprovalDecision(list, decision)
        : list,
    messages,
  );
}

const LINE_HEIGHT = 24;
/** Half of them Chinese, which take twice the room. */
const CHARACTERS_A_LINE = 64;
const TOOL_ROW = 28;
const MESSAGE_PADDING = 32;

const heights = new WeakMap<ChatMessage, number>();

/** About how high a message will be: the better the guess, the steadier the scroll bar. */
export function estimateMessageHeight(message: ChatMessage): number {
  let height = heights.get(message);
  if (height === undefined) {
    height = MESSAGE_PADDING;
    for (const part of message.parts) {
      if (part.type === 'text') height += LINE_HEIGHT * Math.ceil(part.text.length / CHARACTERS_A_LINE);
      else height += TOOL_ROW;
    }
    heights.set(message, height);
  }
  return height;
}
