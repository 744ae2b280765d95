import type { AgUiStreamEvent } from '../../../shared/api/sessions/types';
import type { FormatMessage } from '../../texts/message_formatter';
import { type ChatMessage, makeChatMessage } from '../records/chat_message';
import { toIsoTime } from '../records/iso_time';
import type { ServingModel } from '../records/message_parts';
import { isOfCall } from '../records/message_reading';
import type { ConversationRules } from './conversation_rules';

/** An event and the conversation that it changes. */
export interface Scene {
  messages: readonly ChatMessage[];
  /** The message that the principal agent's answer goes into. */
  assistantId: string;
  event: AgUiStreamEvent;
  sessionId: string;
  requestId: string | null;
  rules: ConversationRules;
  /** Names the messages that a turn's own account of itself holds. */
  historyKey: string;
  /** Why the turn failed, where that is known already. */
  errorText: string | null;
  t: FormatMessage;
}

/** The conversation after an event. */
export interface Reduction {
  messages: readonly ChatMessage[];
  /** After a steer: the message in which the answer goes on, where that isn't the same. */
  nextAssistantMessageId?: string;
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

/** The ids of the closed part of an answer and of the one that goes on, once a steer has come between them. */
export const idsAfterSteer = ({ assistantId, event, rules }: Scene): [closed: string, next: string] =>
  rules.answerKeepsId
    ? [`${assistantId}_seg_${event.ordinal}`, assistantId]
    : [assistantId, `${assistantId}_steer_${event.ordinal}`];

/** Whether a message is the answer, or a part of it that a steer has closed. */
export const isOfAnswer = ({ id }: ChatMessage, answerId: string): boolean =>
  id === answerId || id.startsWith(`${answerId}_seg_`) || answerId.startsWith(`${id}_steer_`);

/** Like `changeTarget`, but a call that was open when a steer came is found in the closed part of the answer. */
export function changeHolderOfCall(
  scene: Scene,
  callId: string,
  change: (message: ChatMessage) => ChatMessage,
): readonly ChatMessage[] {
  const { messages, assistantId, event } = scene;
  const index = event.memberId
    ? -1
    : messages.findLastIndex(
        (message) => isOfAnswer(message, assistantId) && message.parts.some(isOfCall(callId)),
      );
  return index < 0 ? changeTarget(scene, change) : changeAt(messages, index, change);
}
