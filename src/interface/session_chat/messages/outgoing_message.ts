/*
 * Turns what the user has written into the shapes that sending and showing need, and back again.
 * beginTurn derives a question and its still empty answer from one request id, with
 * outgoingMessageParts building the question's parts. submissionOfMessage goes the other way, from
 * the parts of a shown message to a new submission. toQueued and pendingSteerText reduce an
 * OutgoingMessage to a queue entry and to a line of text.
 */
import type { ChatContentPart } from '../../../shared/api/sessions/types';
import type { ComposerSubmission } from '../../composer/draft/draft_parts';
import { type ChatMessage, type MessagePart, makeMessagePart } from '../../messages/records/chat_message';
import type { ServingModel } from '../../messages/records/message_parts';
import { isFile, isText } from '../../messages/records/message_reading';
import { inLocale } from '../../texts/bilingual_text';
import { answerIdOf, userMessageIdOf } from '../chat_state';

/**
 * toQueued passes content on only when attachmentIds has entries, so files in content need their
 * ids listed there too.
 */
export interface OutgoingMessage {
  sessionId: string;
  spaceId: string;
  text: string;
  content: ChatContentPart[];
  attachmentIds: string[];
}

/**
 * Blank text yields no parts, though the text field still carries it as typed.
 */
export const textSubmission = (text: string): ComposerSubmission => ({
  text,
  parts: text.trim() === '' ? [] : [{ type: 'text', text }],
  attachmentIds: [],
});

/** The text and files of a message of the user, to send them once more. */
export function submissionOfMessage({ parts }: ChatMessage): ComposerSubmission {
  const content = parts.flatMap((part): ChatContentPart[] => {
    if (isText(part)) return part.text ? [{ type: 'text', text: part.text }] : [];
    // A file without an attachmentId has nothing to refer to when sent again, so it is dropped, as
    // are empty texts.
    if (!isFile(part) || !part.attachmentId) return [];
    const { type, attachmentId, name, mimeType } = part;
    return [
      {
        type: type === 'image' ? 'image' : 'file',
        attachmentId,
        name: name ?? null,
        mimeType: mimeType ?? null,
      },
    ];
  });
  // Both fields are derived from the filtered content, so they agree with it. Texts are joined
  // without a separator: 'a' and 'b' become 'ab'.
  return {
    text: content.map((part) => (part.type === 'text' ? part.text : '')).join(''),
    parts: content,
    attachmentIds: content.flatMap((part) => (part.type === 'text' ? [] : part.attachmentId)),
  };
}

/** A message as it waits in a queue. */
export const toQueued = ({ text, content, attachmentIds }: OutgoingMessage) => ({
  content: text,
  ...(attachmentIds.length > 0 && { attachmentIds, contentParts: content }),
});

/**
 * slice(2, 9) skips the leading '0.' and keeps at most seven base-36 digits; a random value of 0.5
 * is '0.i' and leaves just 'i'.
 */
export const makeRequestId = (): string => `req_${Date.now()}_${Math.random().toString(36).slice(2, 9)}`;

/** The question as the conversation shows it at once, with an empty answer that names its model. */
export function beginTurn(
  requestId: string,
  content: readonly ChatContentPart[],
  sentAtUnixMs = Date.now(),
  serving: ServingModel | null = null,
): [question: ChatMessage, answer: ChatMessage] {
  // Question and answer share this time, so sorting by createdAt alone can't tell them apart;
  // their order in the tuple does. The wait for the answer is counted from the call instead, even
  // when sentAtUnixMs is earlier.
  const createdAt = new Date(sentAtUnixMs).toISOString();
  const id = userMessageIdOf(requestId);
  return [
    {
      id,
      role: 'user',
      parts: outgoingMessageParts(content, id),
      createdAt,
      status: 'complete',
      requestId,
      inputMode: 'start',
      source: 'user',
    },
    {
      id: answerIdOf(requestId),
      role: 'assistant',
      parts: [],
      createdAt,
      status: 'streaming',
      requestId,
      pendingPhase: 'connecting',
      pendingStartedAtUnixMs: Date.now(),
      ...serving,
    },
  ];
}

function outgoingMessageParts(content: readonly ChatContentPart[], messageId: string): MessagePart[] {
  return content.map((part, index) => {
    if (part.type === 'text') {
      // The index counts texts and files together, so ids stay distinct within a message: a text
      // followed by an image gets p_txt_…_0 and p_img_…_1.
      return makeMessagePart({
        id: `p_txt_${messageId}_${index}`,
        type: 'text',
        state: 'done',
        text: part.text,
      });
    }
    const isImage = part.type === 'image';
    return makeMessagePart({
      id: `p_${isImage ? 'img' : 'att'}_${messageId}_${index}`,
      type: isImage ? 'image' : 'attachment',
      state: 'done',
      attachmentId: part.attachmentId,
      name: part.name ?? undefined,
      mimeType: part.mimeType ?? undefined,
    });
  });
}

/** Stands for a message without text where only text can show. */
export function pendingSteerText({ text, content }: OutgoingMessage, namesFiles = false): string {
  const names = namesFiles
    ? content.flatMap((part) => (part.type === 'text' ? [] : part.name?.trim() || []))
    : [];
  // Text wins over file names, and blank names were left out above, so a file with no usable name
  // still reaches the labels below.
  if (text.trim() || names.length > 0) return text.trim() || names.join(', ');
  // One image is enough for the image label, even among other files.
  return content.some(({ type }) => type === 'image')
    ? inLocale({ zh: '[图片]', en: '[Image]' })
    : inLocale({ zh: '[附件]', en: '[Attachment]' });
}
