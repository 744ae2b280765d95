import { extractOriginSource } from '../../conversation/executions/origin_source';
import type { ChatMessage } from '../../conversation/records/chat_message';
import type { Messages } from '../merge/message_reading';
import { type ActivityNames, summarizeAgentActivity } from './activity_summary';
import { cleanInboundUserText, isContextCheckpointMessage, joinTextParts } from './inbound_text';

/** Whose turn a message belongs to. */
const turnKeyOf = ({ sessionId, memberId, turnId, requestId, id }: ChatMessage): string =>
  [sessionId?.trim(), memberId?.trim(), turnId?.trim() || requestId?.trim() || id].join('\0');

const cleanedMessages = new WeakMap<ChatMessage, ChatMessage>();

/** The user's message without what the daemon has wrapped around it. */
function cleanUserMessage(message: ChatMessage): ChatMessage {
  const known = cleanedMessages.get(message);
  if (known) return known;
  const text = joinTextParts(message);
  const content = cleanInboundUserText(text);
  const cleaned: ChatMessage =
    content === text
      ? message
      : {
          ...message,
          parts: [
            { id: `${message.id}_clean`, type: 'text', text: content, state: 'done' },
            ...message.parts.filter(({ type }) => type !== 'text'),
          ],
        };
  cleanedMessages.set(message, cleaned);
  return cleaned;
}

/**
 * What the user and the lead have said to each other: without what schedules and connectors have set going, which
 * their own sessions show, and without what only the model reads.
 */
export function cleanLeadTranscript(messages: Messages, names: ActivityNames): Messages {
  const isFromElsewhere = (message: ChatMessage) => extractOriginSource(message) !== null;
  const hiddenTurns = new Set(messages.filter(isFromElsewhere).flatMap(({ turnId }) => turnId || []));
  let isAnswerHidden = false;
  const shown = messages.filter((message) => {
    if (isContextCheckpointMessage(message)) return false;
    const { role, turnId } = message;
    const isHidden = turnId ? hiddenTurns.has(turnId) : isFromElsewhere(message);
    if (role === 'user') isAnswerHidden = isHidden;
    return !isHidden && (Boolean(turnId) || role === 'user' || !isAnswerHidden);
  });

  const isWritten = ({ role, status }: ChatMessage) => role !== 'user' && status === 'streaming';
  const current = shown.find(isWritten);
  const currentKey = current && turnKeyOf(current);
  return shown.map((message) => {
    if (message.role === 'user') return cleanUserMessage(message);
    // The turn that the user follows needs no line about itself.
    if (!isWritten(message) || turnKeyOf(message) === currentKey) return message;
    return { ...message, liveNarrative: summarizeAgentActivity(message, names) };
  });
}
