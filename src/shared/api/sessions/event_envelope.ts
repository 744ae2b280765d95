/*
 * Dresses a stream event in the field names of AG-UI while its daemon fields stay readable beside
 * them. A first step settles the AG-UI type and the fields that every envelope has; a switch on
 * that type then adds what only this type carries.
 */
import { type AgUiEventType, mapEventTypeToAgUiType } from './event_types';
import type { AgUiStreamEvent, DeliveredStreamEvent } from './stream_event';

/** A stream event under the names that the AG-UI protocol gives its fields. */
export interface AgUiEventEnvelope extends DeliveredStreamEvent {
  type: AgUiEventType;
  runId?: string;
  delta?: string;
  content?: unknown;
  thought?: string;
  toolCallId?: string | null;
  toolCallName?: string | null;
  output?: unknown;
  error?: unknown;
  message?: unknown;
  name?: unknown;
}

/**
 * `sessionId` replaces the event's own `threadId`: session `s` with thread `t` gives thread `s`.
 * The fields of the type are spread last, so they win over equally named ones of the event, such
 * as `content`.
 */
export function toAgUiEventEnvelope(event: AgUiStreamEvent | DeliveredStreamEvent): AgUiEventEnvelope {
  const type = event.aguiType ?? mapEventTypeToAgUiType(event.eventType);
  return {
    ...event,
    type,
    threadId: event.sessionId ?? null,
    runId: event.turnId,
    seq: event.seq ?? event.ordinal,
    memberId: event.memberId ?? null,
    memberName: event.memberName ?? null,
    servingProvider: event.servingProvider ?? null,
    servingModelId: event.servingModelId ?? null,
    servingCapability: event.servingCapability ?? null,
    ...fieldsOfType(type, event),
  };
}

function fieldsOfType(type: AgUiEventType, event: DeliveredStreamEvent): Partial<AgUiEventEnvelope> {
  const toolCall = { toolCallId: event.callId ?? null, toolCallName: event.toolName ?? null };
  switch (type) {
    case 'TEXT_MESSAGE_CONTENT': {
      const text = event.textDelta ?? '';
      return { delta: text, content: text };
    }
    case 'REASONING_MESSAGE_CONTENT': {
      const thought = event.thinkingDelta ?? '';
      return { delta: thought, thought };
    }
    case 'TOOL_CALL_START':
      return { ...toolCall, argumentsJson: event.argumentsJson ?? '{}' };
    case 'TOOL_CALL_RESULT': {
      const result = event.toolResult ?? '';
      return { ...toolCall, content: result, output: result, isError: event.isError ?? false };
    }
    case 'RUN_ERROR': {
      // A failed turn has its error text in `toolResult`.
      const message = event.toolResult ?? null;
      return { error: message, message, isError: true };
    }
    case 'STATE_DELTA':
      return { items: event.items ?? null };
    case 'CUSTOM':
      // `CUSTOM` alone tells nothing, so the daemon's type becomes the name.
      return { name: event.eventType };
    default:
      return {};
  }
}
