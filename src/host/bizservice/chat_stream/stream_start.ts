import { streamFailure } from '../../../shared/api/sessions/types';
import type { StreamHandlers, StreamSubscription } from '../../call/connect_rpc/daemon_channel';
import type { ActiveStreamRecord } from '../../domainservice/stream/active_stream_record';
import type { WindowBinding } from '../window/window_binding';
import { isWindowUsable } from '../window/window_push';
import { type StreamLane, terminateChatStream } from './stream_lane';

type OpenStream = (handlers: StreamHandlers) => StreamSubscription;

/**
 * Registers the record, waits for the daemon and opens the stream. What becomes of the record during
 * the wait decides whether the stream is opened at all.
 */
export async function startChatStream(
  lane: StreamLane,
  binding: WindowBinding,
  record: ActiveStreamRecord,
  handlers: StreamHandlers,
  connect: () => Promise<OpenStream>,
): Promise<void> {
  const streams = lane.streamsOf(binding);
  if (streams.has(record.requestId)) {
    throw new Error(`Request '${record.requestId}' is already active in this window.`);
  }
  streams.set(record.requestId, record);
  try {
    const open = await connect();
    if (record.isTerminal) return;
    if (!isWindowUsable(binding)) {
      terminateChatStream(lane, binding, record);
      return;
    }
    const subscription = open(handlers);
    if (record.isTerminal) subscription.dispose();
    else record.subscription = subscription;
  } catch (error) {
    // The user has stopped the chat; that it could not have started either is no news to anyone.
    if (record.stopOutcome !== null) return;
    terminateChatStream(lane, binding, record, { type: 'error', ...streamFailure(error) });
    throw error;
  }
}
