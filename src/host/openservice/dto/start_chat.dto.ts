import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import { resolveAssistantChatTransport } from '../../../shared/api/sessions/types';
import { normalizeFileReferences, normalizeQueueItemIds } from './chat.dto';
import { requireMode, requireModelTarget } from './model_target.dto';
import { requireText } from './request_checks';

/** An id that is passed on exactly as the window gave it. */
export function requireId(input: JsonRecord, name: string): string {
  const id = input[name];
  if (typeof id !== 'string' || id === '') throw new Error(`Invalid or missing ${name}`);
  return id;
}

/** Checks the request for a chat turn and makes of it what the daemon is asked. */
export function startChatBody(payload: unknown) {
  const input = recordOf(payload);
  const requestId = requireId(input, 'requestId');
  const sessionId = requireId(input, 'sessionId');
  if (typeof input.userPrompt !== 'string') throw new Error('Invalid or missing userPrompt');
  const { content, userPrompt, attachmentIds, hasContent } = resolveAssistantChatTransport(input);
  const fileReferences = normalizeFileReferences(input.fileReferences);
  if (!hasContent && !fileReferences) throw new Error('Invalid or missing userPrompt');
  const projectId = requireText(input, 'projectId');
  const spaceId = requireText(input, 'spaceId');
  const mode = requireMode(input);
  const { identity, resetModelToDefault } = requireModelTarget(input);

  return {
    requestId,
    sessionId,
    userPrompt,
    content: content.length > 0 ? content : userPrompt,
    spaceId,
    projectId,
    mode,
    reasoningEffort: optionalTrimmed(input.reasoningEffort),
    ...identity,
    provider: identity.providerName ?? undefined,
    model: identity.modelId ?? undefined,
    resetModelToDefault,
    attachmentIds: attachmentIds.length > 0 ? attachmentIds : null,
    fileReferences,
    queueItemIds: normalizeQueueItemIds(input.queueItemIds),
  };
}
