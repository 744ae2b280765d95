import { extractOriginSource } from '../../messages/executions/origin_source';
import {
  cleanInboundUserText,
  isContextCheckpointMessage,
  joinTextParts,
} from '../../messages/history/inbound_text';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { Messages } from '../../messages/records/message_reading';
import { type ActivityNames, summarizeAgentActivity } from './activity_summary';

/** Whose turn a message belongs to. */
const turnKeyOf = ({ sessionId, memberId, turnId, requestId, id }: ChatMessage): string =>
  [sessionId?.trim(), memberId?.trim(), turnId?.trim() || requestId?.trim() || id].join('\0');

interface Inspected {
  isCheckpoint: boolean;
  /** A schedule or a connector has set it going. */
  isFromElsewhere: boolean;
  /** The user's message without what the daemon has wrapped around it. */
  shown: ChatMessage;
}

function cleanUserMessage(message: ChatMessage): ChatMessage {
  const text = joinTextParts(message);
  const content = cleanInboundUserText(text);
  if (content === text) return message;
  const files = message.parts.filter(({ type }) => type !== 'text');
  return {
    ...message,
    parts: [{ id: `${message.id}_clean`, type: 'text', text: content, state: 'done' }, ...files],
  };
}

const inspected = new WeakMap<ChatMessage, Inspected>();

/** Each message once, however often its conversation changes. */
function inspect(message: ChatMessage): Inspected {
  const known = inspected.get(message);
  if (known) return known;
  const result = {
    isCheckpoint: isContextCheckpointMessage(message),
    isFromElsewhere: extractOriginSource(message) !== null,
    shown: message.role === 'user' ? cleanUserMessage(message) : message,
  };
  inspected.set(message, result);
  return result;
}

/**
 * The conversation of the user and the lead, without turns that schedules and connectors have begun, which their own
 * sessions show, and without texts for the model alone.
 */
export function cleanLeadTranscript(messages: Messages, names: ActivityNames): Messages {
  const hiddenTurns = new Set(
    messages.filter((message) => inspect(message).isFromElsewhere).flatMap(({ turnId }) => turnId || []),
  );
  let isAnswerHidden = false;
  const shown = messages.filter((message) => {
    const { role, turnId } = message;
    const { isCheckpoint, isFromElsewhere } = inspect(message);
    if (isCheckpoint) return false;
    const isHidden = turnId ? hiddenTurns.has(turnId) : isFromElsewhere;
    if (role === 'user') isAnswerHidden = isHidden;
    return !isHidden && (Boolean(turnId) || role === 'user' || !isAnswerHidden);
  });

  const isWritten = ({ role, status }: ChatMessage) => role !== 'user' && status === 'streaming';
  const current = shown.find(isWritten);
  const currentKey = current && turnKeyOf(current);
  return shown.map((message) => {
    // The turn that the user follows needs no line about itself.
    if (!isWritten(message) || turnKeyOf(message) === currentKey) return inspect(message).shown;
    return { ...message, liveNarrative: summarizeAgentActivity(message, names) };
  });
}
