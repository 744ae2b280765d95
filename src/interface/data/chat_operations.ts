/*
 * Passes chat calls and stream listeners to the bridge members of the same names. Calls reject
 * where the member is missing; only stopping an assistant chat also prepares its input.
 */
import type { StopAssistantChatInput, StopAssistantChatResult } from '../../shared/api/sessions/types';
import {
  bridgeNotAvailable,
  listenerOperation,
  memberUnavailable,
  requestOperation,
  requireRequest,
} from './bridge_operation';

export const startChat = requestOperation('startChat', bridgeNotAvailable);
export const stopChat = requestOperation('stopChat', bridgeNotAvailable);
export const steerChat = requestOperation('steerChat', bridgeNotAvailable);
export const onChatStreamEvent = listenerOperation('onChatStreamEvent');

export const startAssistantChat = requestOperation('startAssistantChat', memberUnavailable);
export const steerAssistantChat = requestOperation('steerAssistantChat', bridgeNotAvailable);
export const onAssistantChatStreamEvent = listenerOperation('onAssistantChatStreamEvent');

/** Takes a request id, or a record with either id. */
export async function stopAssistantChat(target?: StopAssistantChatInput): Promise<StopAssistantChatResult> {
  const stop = requireRequest('stopAssistantChat', memberUnavailable);
  // A bare string counts as a request id. Both ids are trimmed, so ' r1 ' goes out as request 'r1'
  // with a blank session.
  const given = typeof target === 'string' ? { requestId: target } : target;
  const sessionId = given?.sessionId?.trim() ?? '';
  const requestId = given?.requestId?.trim() ?? '';
  // One id is enough. The member was required above, so a missing bridge is reported before a bad
  // input.
  if (sessionId === '' && requestId === '') throw new Error('Invalid StopAssistantChatInput');
  return stop({ sessionId, requestId });
}
