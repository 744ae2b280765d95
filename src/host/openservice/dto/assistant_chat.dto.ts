import { recordOf, textOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import { ASSISTANT_PROJECT_ID, resolveAssistantChatTransport } from '../../../shared/api/sessions/types';
import { normalizeQueueItemIds } from './chat.dto';
import { targetIdentityFields } from './model_target.dto';
import { requireText } from './request_checks';
import { requireId } from './start_chat.dto';

/** Checks the request for a turn of the assistant and makes of it what the daemon is asked. */
export function startAssistantChatBody(payload: unknown) {
  const input = recordOf(payload);
  const requestId = requireId(input, 'requestId');
  const sessionId = requireId(input, 'sessionId').trim();
  if (typeof input.userPrompt !== 'string') throw new Error('Invalid userPrompt');
  const { content, userPrompt, attachmentIds, hasContent } = resolveAssistantChatTransport(input);
  if (!hasContent) throw new Error('userPrompt cannot be empty');
  const spaceId = requireText(input, 'spaceId');
  const target = targetIdentityFields(input);
  return {
    requestId,
    sessionId,
    content: content.length > 0 ? content : userPrompt,
    userPrompt,
    attachmentIds: attachmentIds.length > 0 ? attachmentIds : null,
    spaceId,
    projectId: ASSISTANT_PROJECT_ID,
    mode: 'solo',
    ...target,
    provider: target.providerName,
    model: target.modelId,
    reasoningEffort: optionalTrimmed(input.reasoningEffort),
    queueItemIds: normalizeQueueItemIds(input.queueItemIds),
  };
}

/** Either id may be missing and is then the empty text. */
export function stopAssistantChatIds(payload: unknown): { requestId: string; sessionId: string } {
  if (typeof payload === 'string') return { requestId: payload.trim(), sessionId: '' };
  const input = recordOf(payload);
  return {
    requestId: textOf(input, 'requestId', 'RequestId', 'request_id').trim(),
    sessionId: textOf(input, 'sessionId', 'SessionId', 'session_id').trim(),
  };
}
