import type { ChatStreamEnvelope } from '../../../shared/api/sessions/types';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import { joinChunks } from '../../domainservice/stream/joined_chunks';
import type { WindowBinding } from '../window/window_binding';
import { pushToWindow } from '../window/window_push';
import type { StreamLane } from './stream_lane';

/** About what a window takes at a time without anybody noticing. */
const MAX_WAITING_LENGTH = 512 * 1024;

/**
 * Sends a piece of text as soon as the window has taken the one before. Those that wait meanwhile become one, so
 * that no answer is too fast for the window.
 */
export function sendChunk(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
  chunk: ChatStreamEnvelope,
): void {
  const joined = record.waitingChunk && joinChunks(record.waitingChunk, chunk);
  if (!joined) sendWaitingChunk(lane, binding, record);
  record.waitingChunk = joined ?? chunk;
  if (!record.isWindowBusy) void followWindow(lane, binding, record);
}

/** Answers when the window will have caught up, if it is far behind. */
export function whenCaughtUp(binding: WindowBinding, { waitingChunk }: ActiveStreamRecord) {
  const { textDelta, thinkingDelta } = waitingChunk?.type === 'event' ? waitingChunk.event : {};
  const waitingLength = (textDelta ?? thinkingDelta ?? '').length;
  return waitingLength > MAX_WAITING_LENGTH ? binding.window.page.whenTaken() : undefined;
}

/** Before anything else is sent that comes after the text. */
export function sendWaitingChunk(lane: StreamLane, binding: WindowBinding, record: ActiveStreamRecord): void {
  const { waitingChunk } = record;
  record.waitingChunk = null;
  if (waitingChunk) pushToWindow(binding, lane.events, waitingChunk);
}

async function followWindow(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
): Promise<void> {
  record.isWindowBusy = true;
  while (record.waitingChunk && !record.isTerminal) {
    sendWaitingChunk(lane, binding, record);
    await binding.window.page.whenTaken();
  }
  record.isWindowBusy = false;
}
