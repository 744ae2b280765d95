import { type AgUiStreamEvent, normalizeAgUiStreamEvent } from '../../../shared/api/sessions/types';
import type { ReadFrame } from './stream_relay';

const turnEndTypes: ReadonlySet<string> = new Set(['turn_completed', 'chat_stream_done', 'RUN_FINISHED']);

/** What a frame of a session chat means for its stream. */
export function readChatFrame(frame: unknown): ReadFrame {
  const event = normalizeAgUiStreamEvent(frame);
  return { event, isTurnEnd: isTurnEnd(event), isPlanUpdate: isPlanUpdate(event) };
}

/** A project-group member's turn ends inside that of the principal agent. */
function isTurnEnd({ eventType, aguiType, memberId }: AgUiStreamEvent): boolean {
  return (memberId ?? null) === null && (aguiType === 'RUN_FINISHED' || turnEndTypes.has(eventType));
}

function isPlanUpdate({ eventType, aguiType }: AgUiStreamEvent): boolean {
  return aguiType === 'STATE_DELTA' || eventType === 'todo_updated' || eventType === 'STATE_DELTA';
}
