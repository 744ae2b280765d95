import {
  type AgUiStreamEvent,
  endsTurn,
  kindOfEvent,
  normalizeAgUiStreamEvent,
  type StreamEventKind,
} from '../../../shared/api/sessions/types';

/** A frame of the daemon, and its meaning for the stream. */
export interface ReadFrame {
  event: AgUiStreamEvent;
  isTurnEnd: boolean;
  /** The event changed the agent's plan, which the window is also told separately. */
  isPlanUpdate?: boolean;
  /** The window doesn't get it. */
  isHidden?: boolean;
}

/** The kinds of event that the assistant's page gets to see. */
const ASSISTANT_EVENT_KINDS: ReadonlySet<StreamEventKind> = new Set([
  'thinking_delta',
  'text_delta',
  'steer_pending',
  'steer_pending_cleared',
  'turn_steered',
  'tool_executing',
  'tool_result',
  'turn_suspended_for_approval',
  'turn_completed',
  'turn_failed',
  'cancelled',
  'group_fallback_applied',
  'model_fallback',
  'context_compacted',
]);

export function readChatFrame(frame: unknown): ReadFrame {
  const event = normalizeAgUiStreamEvent(frame);
  const kind = kindOfEvent(event);
  return {
    event,
    isTurnEnd: endsTurn(event) && kind !== 'turn_failed',
    isPlanUpdate: kind === 'todo_updated',
  };
}

/** Something stands in the answer also when the daemon names no reason. */
function wordsOfFailure({ isError }: AgUiStreamEvent, kind: StreamEventKind): string | undefined {
  if (kind === 'turn_failed') return 'Stream error';
  return kind === 'tool_result' && isError ? 'tool execution failed' : undefined;
}

/** For the assistant's page, which gets only some events. There a failed turn is over, too. */
export function adaptChatStreamEvent(frame: unknown): ReadFrame {
  const event = normalizeAgUiStreamEvent(frame);
  const kind = kindOfEvent(event);
  if (kind && ASSISTANT_EVENT_KINDS.has(kind)) {
    const words = event.toolResult || wordsOfFailure(event, kind);
    return {
      event: { ...event, eventType: kind, ...(words && { toolResult: words }) },
      isTurnEnd: endsTurn(event),
    };
  }
  // Any event may bring the news that another group of models answers.
  if (!event.groupFallbackApplied) return { event, isTurnEnd: false, isHidden: true };
  return { event: { ...event, eventType: 'group_fallback_applied' }, isTurnEnd: false };
}
