import { pushesBridge } from '../../../shared/api/bridge/pushes.bridge';
import type { ListenerEntry } from '../../../shared/api/bridge/table_entry';
import { hostFailures } from '../../../shared/api/failure';
import type { ChatStreamEnvelope, StreamFailure } from '../../../shared/api/sessions/types';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import {
  type ActiveStreams,
  type DrainOptions,
  drainStreamSessions,
  terminateStreamSession,
} from '../../domainservice/stream/active_stream_registry';
import type { WindowBinding } from '../window/window_binding';
import { pushToWindow } from '../window/window_push';
import { adaptChatStreamEvent, type ReadFrame, readChatFrame } from './stream_frame';
import { sendWaitingChunk } from './stream_pace';

/** Session chats and assistant chats have their own records and their own channel to the page. */
export interface StreamLane {
  streamsOf(binding: WindowBinding): ActiveStreams;
  readonly events: ListenerEntry<ChatStreamEnvelope>;
  readFrame(frame: unknown): ReadFrame;
}

export const chatLane: StreamLane = {
  streamsOf: (binding) => binding.activeChatStreams,
  events: pushesBridge.onChatStreamEvent,
  readFrame: readChatFrame,
};

export const assistantLane: StreamLane = {
  streamsOf: (binding) => binding.activeAssistantChatStreams,
  events: pushesBridge.onAssistantChatStreamEvent,
  readFrame: adaptChatStreamEvent,
};

/** The last word of a stream to its window. */
export type StreamEnd = { seq?: number } & (
  | { type: 'completed' }
  | { type: 'cancelled' }
  | ({ type: 'error' } & StreamFailure)
);

/** Ends a record once, without a word to the window when no end is given. */
export function terminateChatStream(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
  end?: StreamEnd,
): void {
  terminateStreamSession(lane.streamsOf(binding), record, () => {
    if (end) sendEnd(lane, binding, record, end);
  });
}

/** Ends every session chat of a window whose page, connection or daemon has gone. */
export function cleanupAllChatStreams(binding: WindowBinding, options: DrainOptions): void {
  cleanupLane(chatLane, binding, options);
}

export function cleanupAllAssistantChatStreams(binding: WindowBinding, options: DrainOptions): void {
  cleanupLane(assistantLane, binding, options);
}

function cleanupLane(lane: StreamLane, binding: WindowBinding, options: DrainOptions): void {
  drainStreamSessions(lane.streamsOf(binding), options, (record, error) =>
    sendEnd(lane, binding, record, { type: 'error', error, code: hostFailures.connectionLost }),
  );
}

function sendEnd(lane: StreamLane, binding: WindowBinding, record: ActiveStreamRecord, end: StreamEnd): void {
  const { requestId, sessionId } = record;
  sendWaitingChunk(lane, binding, record);
  pushToWindow(binding, lane.events, { requestId, sessionId, ...end });
}
