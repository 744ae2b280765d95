import { type JsonRecord, recordsOf } from '../../shared/api/json_record';
import type { AttachmentStore } from '../attachments/attachment_store';
import { Refusal } from '../common/refusal';
import { textList } from '../common/request_fields';

/** The job that a message comes from, in the words by which clients know it. */
export interface MessageOrigin {
  originSourceType: 'schedule' | 'connector';
  originSourceId: string;
}

/** A question for the agent: a text and the files that came with it. */
export interface ChatMessage {
  text: string;
  attachmentIds: string[];
  /** The message's parts in order, as history shows them; only when it has more than text. */
  contentParts?: object[];
  /** Absent when somebody has said it. */
  origin?: MessageOrigin;
  /** The agent who has said it; absent when it was the user. */
  senderId?: string;
  /** Nobody is there to be asked about what comes of it, as it mostly is with what has an origin. */
  isUnattended?: boolean;
  /** It begins a job or a trigger, also by hand: those who begin one don't wait for questions. */
  isJob?: boolean;
  /** An agent has said it who had heard only the user. */
  isOwn?: boolean;
}

const isText = (part: object): part is { text: string } => 'text' in part && typeof part.text === 'string';

/** The parts with another text; files that stood before the first words stay there. */
export function replaceText(parts: readonly object[], text: string): object[] {
  const place = parts.findIndex(isText);
  const files = parts.filter((part) => !isText(part));
  return files.toSpliced(place < 0 ? files.length : place, 0, { type: 'text', text });
}

/** Several messages as one, in which each begins a paragraph. */
export function joinMessages(messages: readonly ChatMessage[]): ChatMessage {
  const joined = {
    text: messages.map(({ text }) => text).join('\n\n'),
    attachmentIds: messages.flatMap(({ attachmentIds }) => attachmentIds),
  };
  if (messages.every(({ contentParts }) => !contentParts)) return joined;
  const contentParts: object[] = [];
  for (const { text, contentParts: parts = [{ type: 'text', text }] } of messages) {
    const [first, ...others] = parts;
    const before = contentParts.at(-1);
    if (first && before && isText(first) && isText(before)) {
      contentParts.splice(-1, 1, { ...before, text: `${before.text}\n\n${first.text}` }, ...others);
    } else contentParts.push(...parts);
  }
  return { ...joined, contentParts };
}

/** Checks that a message has content and that its attachments were uploaded for this session. */
export function readMessage(
  request: JsonRecord,
  text: unknown,
  sessionId: string,
  attachments: AttachmentStore,
): ChatMessage {
  const message = typeof text === 'string' ? text : '';
  const attachmentIds = textList(request, 'attachmentIds');
  const files = attachmentIds.map((id) => attachments.require(sessionId, id));
  const references: unknown[] = Array.isArray(request.fileReferences) ? request.fileReferences : [];
  if (message.trim() === '' && files.length === 0 && references.length === 0) {
    throw new Refusal('invalid_argument', { zh: '消息是空的。', en: 'The message is empty.' });
  }
  if (files.length === 0) return { text: message, attachmentIds };

  const sent = recordsOf(request.content);
  const fileParts = files.map(({ id, name, mime_type: mimeType }) => ({
    type: mimeType.startsWith('image/') ? 'image' : 'file',
    attachmentId: id,
    name,
    mimeType,
  }));
  const textPart = message.trim() === '' ? [] : [{ type: 'text', text: message }];
  // Clients that name no order show the files first.
  return { text: message, attachmentIds, contentParts: sent.length > 0 ? sent : [...fileParts, ...textPart] };
}
