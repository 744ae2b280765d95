import { type JsonRecord, recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import {
  normalizeAttachmentId,
  normalizeChatContentParts,
  QUEUE_CONSUMPTION_MODES,
} from '../../../shared/api/sessions/types';
import { normalizeFileReferences, normalizeQueueItemIds } from './chat.dto';
import { targetIdentityFields } from './model_target.dto';

function requireMember(input: JsonRecord, inputName: string, name: string): string {
  const text = optionalTrimmed(input[name]);
  if (text === null) throw new Error(`Invalid ${inputName}: ${name} is required.`);
  return text;
}

/** The session whose queue a request means. */
export function queueScope(payload: unknown) {
  const input = recordOf(payload);
  return {
    sessionId: requireMember(input, 'QueueStateInput', 'sessionId'),
    projectId: requireMember(input, 'QueueStateInput', 'projectId'),
  };
}

export function queueItemBody(payload: unknown) {
  return {
    ...queueScope(payload),
    queueItemId: requireMember(recordOf(payload), 'QueueItemInput', 'queueItemId'),
  };
}

export function queueEnqueueBody(payload: unknown) {
  const scope = queueScope(payload);
  const input = recordOf(payload);
  const { content, attachmentIds } = input;
  const usableIds = Array.isArray(attachmentIds)
    ? attachmentIds.map(normalizeAttachmentId).filter((id) => id !== null)
    : [];
  if (typeof content !== 'string' || (content.trim() === '' && usableIds.length === 0)) {
    throw new Error('Invalid QueueEnqueueInput: content or an attachment is required.');
  }
  const { groupId, providerInstanceId, modelId, wireProtocol } = targetIdentityFields(input);
  const contentParts = normalizeChatContentParts(input.contentParts);
  return {
    ...scope,
    content,
    ...(contentParts.length > 0 && { contentParts }),
    degradedFromSteer: input.degradedFromSteer === true,
    sourceSteerId: optionalTrimmed(input.sourceSteerId),
    sourceSteerRequestId: optionalTrimmed(input.sourceSteerRequestId),
    attachmentIds: usableIds.length > 0 ? usableIds : null,
    fileReferences: normalizeFileReferences(input.fileReferences),
    groupId,
    providerInstanceId,
    modelId,
    wireProtocol,
  };
}

export function queueEditBody(payload: unknown) {
  const item = queueItemBody(payload);
  const { content } = recordOf(payload);
  if (optionalTrimmed(content) === null) throw new Error('Invalid QueueEditInput: content is required.');
  return { ...item, content };
}

export function queueReserveBody(payload: unknown) {
  return {
    ...queueScope(payload),
    reservingRequestId: requireMember(recordOf(payload), 'QueueReserveInput', 'reservingRequestId'),
  };
}

export function queueReleaseBody(payload: unknown) {
  const scope = queueScope(payload);
  const input = recordOf(payload);
  const queueItemIds = normalizeQueueItemIds(input.queueItemIds);
  if (!queueItemIds) throw new Error('Invalid QueueReleaseInput: queueItemIds must be a non-empty array.');
  return { ...scope, queueItemIds, reason: requireMember(input, 'QueueReleaseInput', 'reason') };
}

export function queueModeBody(payload: unknown) {
  const scope = queueScope(payload);
  const mode = QUEUE_CONSUMPTION_MODES.find((known) => known === recordOf(payload).mode);
  if (!mode)
    throw new Error(`Invalid consumption mode: expected one of ${QUEUE_CONSUMPTION_MODES.join(', ')}.`);
  return { ...scope, mode };
}

export function queueReorderBody(payload: unknown) {
  const scope = queueScope(payload);
  const { orderedIds } = recordOf(payload);
  const usableIds = Array.isArray(orderedIds)
    ? orderedIds.map(optionalTrimmed).filter((id) => id !== null)
    : [];
  return { ...scope, orderedIds: usableIds };
}

export function queueResumeBody(payload: unknown) {
  const scope = queueScope(payload);
  const input = recordOf(payload);
  const { groupId, providerInstanceId, modelId, wireProtocol } = targetIdentityFields(input);
  return {
    ...scope,
    spaceId: optionalTrimmed(input.spaceId),
    modelId,
    providerName: providerInstanceId,
    providerInstanceId,
    groupId,
    wireProtocol,
    workspaceRoot: optionalTrimmed(input.workspaceRoot),
    sharedAssetRoot: optionalTrimmed(input.sharedAssetRoot),
    teamId: optionalTrimmed(input.teamId),
  };
}
