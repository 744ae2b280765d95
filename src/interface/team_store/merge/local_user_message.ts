/*
 * Puts what the user has just sent at the end of a conversation before the history has it. The
 * last answer is settled on the way: a blank one is taken out, any other is marked as finished.
 * The list passed in is never changed, and it comes back as it is when there is nothing to add.
 * The ids made here share one prefix, by which such messages are known again later.
 */
import type { TeamAttachment } from '../../../shared/api/team_records';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { isAnswer, isOfUser, type Messages } from '../../messages/records/message_reading';
import { isImageAttachment } from '../../resources/attachment_kind';

const LOCAL_ID = 'local-steer-';
/**
 * The text must be the placeholder and nothing else: "（图片 a.png）" matches, "（图片 a.png） look" does
 * not.
 */
const IMAGE_PLACEHOLDER = /^[(（]图片\s+[^)）]+[)）]$/;

/**
 * Tells apart the ids of messages sent in the same session within the same millisecond.
 */
let localCount = 0;
const nextNumber = (): number => {
  localCount += 1;
  return localCount;
};

/** A message of this window that the history need not hold yet. */
export const isLocalUserMessage = (message: ChatMessage): boolean =>
  isOfUser(message) && message.id.startsWith(LOCAL_ID);

/** Whether an answer has nothing to show so far. */
const isBlank = ({ parts }: ChatMessage): boolean =>
  parts.every(({ type, text }) => type === 'text' && !text?.trim());

/**
 * Only a streaming answer becomes complete; any other status stays, while parts still streaming
 * are closed in either case.
 */
function completeAnswer(message: ChatMessage): ChatMessage {
  return {
    ...message,
    ...(message.status === 'streaming' && { status: 'complete' }),
    parts: message.parts.map((part) => (part.state === 'streaming' ? { ...part, state: 'done' } : part)),
  };
}

/** The conversation with what the user has just sent below it. */
export function appendLocalUserMessage(
  messages: Messages,
  sessionId: string,
  text: string,
  sentAtMs = Date.now(),
  attachments: readonly TeamAttachment[] = [],
  steerId = '',
): Messages {
  const content = text.trim();
  const steer = steerId.trim();
  if (content === '' && attachments.length === 0) return messages;
  // A steer id that is already there adds nothing, so the same steer can be passed again. Without
  // an id, equal texts are added each time.
  if (steer && messages.some((message) => isOfUser(message) && message.steerId === steer)) return messages;

  const parts: MessagePart[] = attachments.map(({ attachmentId, name, mimeType }, index) => ({
    id: `${LOCAL_ID}part-att-${sessionId}-${sentAtMs}-${index}`,
    type: isImageAttachment({ name, mimeType }) ? 'image' : 'attachment',
    attachmentId,
    name,
    mimeType,
    state: 'done',
  }));
  // The placeholder is left out only beside attachments; alone it stays as text, or the message
  // would have no parts.
  if (content !== '' && !(parts.length > 0 && IMAGE_PLACEHOLDER.test(content))) {
    const id = `${LOCAL_ID}part-${sessionId}-${sentAtMs}-${nextNumber()}`;
    parts.push({ id, type: 'text', text: content, state: 'done' });
  }

  // Without an answer the position is -1, which reads as undefined, and the list is kept whole.
  const position = messages.findLastIndex(isAnswer);
  const answer = messages[position];
  const isAnswerBlank = answer !== undefined && isBlank(answer);
  const before =
    answer === undefined
      ? messages
      : isAnswerBlank
        ? messages.toSpliced(position, 1)
        : messages.with(position, completeAnswer(answer));
  // The turn is taken over only from an answer that stays in the list.
  const message: ChatMessage = {
    id: `${LOCAL_ID}${sessionId}-${sentAtMs}-${nextNumber()}`,
    sessionId,
    role: 'user',
    status: 'complete',
    inputMode: 'steer',
    source: 'user',
    createdAt: new Date(sentAtMs).toISOString(),
    parts,
    ...(steer && { steerId: steer }),
    ...(answer && !isAnswerBlank && answer.turnId && { turnId: answer.turnId }),
  };
  return [...before, message];
}
