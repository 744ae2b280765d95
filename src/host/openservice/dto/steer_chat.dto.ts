import { recordOf } from '../../../shared/api/json_record';
import { optionalTrimmed } from '../../../shared/api/json_value';
import { chatContentTransport, normalizeChatOutgoingContent } from '../../../shared/api/sessions/types';

/** Checks what the user says into a running turn, and splits off what the daemon is told of it anyway. */
export function checkSteerInput(payload: unknown) {
  const input = recordOf(payload);
  const sessionId = optionalTrimmed(input.sessionId);
  const { parts, text } = normalizeChatOutgoingContent({
    parts: input.parts ?? input.content,
    attachmentIds: input.attachmentIds,
    text: textMember(input.steerContent ?? input.text, 'steerContent'),
  });
  const { userPrompt, attachmentIds, hasContent } = chatContentTransport(parts, text);
  if (sessionId === null || !hasContent) {
    throw new Error('Invalid SteerChatInput: sessionId and content are required.');
  }
  return {
    input,
    projectId: textMember(input.projectId, 'projectId'),
    body: {
      sessionId,
      modelId: optionalTrimmed(input.modelId) ?? undefined,
      providerName: optionalTrimmed(input.providerName) ?? undefined,
      steerContent: userPrompt,
      content: parts.length > 0 ? parts : undefined,
      attachmentIds: attachmentIds.length > 0 ? attachmentIds : undefined,
      source: input.source ?? 'user',
    },
  };
}

function textMember(value: unknown, name: string): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string') throw new Error(`Invalid SteerChatInput: ${name} must be a text.`);
  return value.trim();
}
