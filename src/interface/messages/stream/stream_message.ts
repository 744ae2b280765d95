import {
  type AgUiEventEnvelope,
  type ChatStreamEnvelope,
  isAgUiEventType,
} from '../../../shared/api/sessions/types';

/** News for a conversation: the host's envelope, or an event of the AG-UI protocol by itself. */
export type StreamMessage = ChatStreamEnvelope | AgUiEventEnvelope;

export const isBareEvent = (message: StreamMessage): message is AgUiEventEnvelope =>
  isAgUiEventType(message.type);

/** `fallbackRequestId` stands in where a bare event names no request, thread or session. */
export function toEnvelope(message: StreamMessage, fallbackRequestId: string): ChatStreamEnvelope {
  if (!isBareEvent(message)) return message;
  const { requestId, threadId, sessionId } = message;
  return {
    type: 'event',
    requestId: (typeof requestId === 'string' && requestId) || threadId || sessionId || fallbackRequestId,
    sessionId: sessionId || threadId || '',
    event: message,
  };
}
