import type { AgUiStreamEvent } from '../../../shared/api/sessions/types';
import type { FormatMessage } from '../../texts/message_formatter';
import { type ChatMessage, type MessagePart, makeChatMessage } from '../records/chat_message';
import { toIsoTime } from '../records/iso_time';
import { changeEach, closeOpenParts, type ServingModel } from '../records/message_parts';

/** An event and the conversation that it changes. */
export interface Scene {
  messages: readonly ChatMessage[];
  /** The message that the principal agent's answer goes into. */
  assistantId: string;
  event: AgUiStreamEvent;
  sessionId: string;
  requestId: string | null;
  /** Names the messages that a turn's own account of itself holds. */
  historyKey: string;
  /** Why the turn failed, where that is known already. */
  errorText: string | null;
  t: FormatMessage;
}

export const isoTimeOr = (unixMs: unknown): string => toIsoTime(unixMs) || new Date().toISOString();

/** The first text that isn't empty; blanks count, since they stand between the words of an answer. */
export function firstText(event: AgUiStreamEvent, ...names: string[]): string {
  for (const name of names) {
    const value = event[name];
    if (typeof value === 'string' && value !== '') return value;
  }
  return '';
}

export const servingOf = (event: AgUiStreamEvent): Required<ServingModel> => ({
  servingProvider: event.servingProvider ?? null,
  servingModelId: event.servingModelId ?? null,
});

/** The event's model, else the one that the message names. */
export const latestServing = (event: AgUiStreamEvent, message: ChatMessage): Required<ServingModel> => ({
  servingProvider: event.servingProvider ?? message.servingProvider ?? null,
  servingModelId: event.servingModelId ?? message.servingModelId ?? null,
});

/** Changes a message that has something to show now, so it no longer waits for its first content. */
export function rebuild(message: ChatMessage, changes: Partial<ChatMessage>): ChatMessage {
  const next = makeChatMessage({ ...message, ...changes });
  if (message.sessionId !== undefined) next.sessionId = message.sessionId;
  return next;
}

export function changeAt(
  messages: readonly ChatMessage[],
  index: number,
  change: (message: ChatMessage) => ChatMessage,
): readonly ChatMessage[] {
  const message = messages[index];
  const changed = message && change(message);
  return changed === undefined || changed === message ? messages : messages.with(index, changed);
}

export const indexOfMessage = (messages: readonly ChatMessage[], id: string): number =>
  messages.findLastIndex((message) => message.id === id);

/** Changes the principal's answer, or the live message of the member that the event comes from. */
export function changeTarget(
  scene: Scene,
  change: (message: ChatMessage) => ChatMessage,
): readonly ChatMessage[] {
  const { messages, assistantId, event } = scene;
  if (!event.memberId) return changeAt(messages, indexOfMessage(messages, assistantId), change);

  const id = `mem_live_${assistantId}_${event.memberId}_${event.turnId}`;
  const index = indexOfMessage(messages, id);
  if (index >= 0) return changeAt(messages, index, change);
  const member = makeChatMessage({
    id,
    role: 'assistant',
    parts: [],
    createdAt: '',
    status: 'streaming',
    agentRole: 'subagent',
    parentRunId: assistantId,
    memberId: event.memberId,
    memberName: event.memberName ?? event.memberId,
    memberStatus: 'unknown',
    turnId: event.turnId,
    ...servingOf(event),
  });
  const principalIndex = indexOfMessage(messages, assistantId);
  return messages.toSpliced(principalIndex < 0 ? messages.length : principalIndex, 0, change(member));
}

/** A steer closes the answer so far and lets it go on in a new message, whose id names the closed ones. */
export const isEarlierSegment = ({ id }: ChatMessage, assistantId: string): boolean =>
  assistantId.startsWith(`${id}_steer_`);

/** Like `changeTarget`, but a call that was open when a steer came is found in the closed part of the answer. */
export function changeHolderOfCall(
  scene: Scene,
  callId: string,
  change: (message: ChatMessage) => ChatMessage,
): readonly ChatMessage[] {
  const { messages, assistantId, event } = scene;
  if (event.memberId || !assistantId.includes('_steer_')) return changeTarget(scene, change);
  const index = messages.findLastIndex(
    (message) =>
      (message.id === assistantId || isEarlierSegment(message, assistantId)) &&
      message.parts.some((part) => part.callId === callId),
  );
  return index < 0 ? changeTarget(scene, change) : changeAt(messages, index, change);
}

/** Changes the principal's answer at its end, and settles what is still open in its earlier segments. */
export function endAnswer(
  messages: readonly ChatMessage[],
  assistantId: string,
  mode: Parameters<typeof closeOpenParts>[1],
  change: (message: ChatMessage) => ChatMessage,
): readonly ChatMessage[] {
  const settled = changeEach(messages, (message) => {
    if (!isEarlierSegment(message, assistantId)) return message;
    const parts = closeOpenParts(message.parts, mode);
    return parts === message.parts ? message : { ...message, parts };
  });
  return changeAt(settled, indexOfMessage(settled, assistantId), change);
}

export const setState = (part: MessagePart, state: MessagePart['state']): MessagePart =>
  part.state === state ? part : { ...part, state };
