import type { ModelMessage } from 'ai';
import { sum } from '../../shared/sum';
import { decodeText } from '../../shared/text_decoding';
import type { AttachmentStore, DocumentText } from '../attachments/attachment_store';
import {
  isDocument,
  lackOf,
  listNotes,
  onlyBeginning,
  readAttachments,
  unreadDocument,
} from '../attachments/document_text';
import { mentionedFilesOf } from '../attachments/mentioned_files';
import { filesOf } from '../attachments/message_files';
import { isPdf } from '../attachments/pdf_text';
import { clearPhotoData } from '../attachments/photo_data';
import { withoutPictures } from '../attachments/text_pictures';
import { awaitPhotos } from '../attachments/upright_photos';
import { inSystemLanguage, type Wording } from '../common/language';
import { estimateTokens } from '../models/context_usage';
import { isScripted } from '../providers/scripted_models';
import type { SessionHistory, StoredMessage } from '../sessions/session_records';
import { type DocumentPart, insteadOf, tokensOfDocument } from './document_parts';
import { likelyTokens } from './likely_tokens';
import type { PicturePart } from './pictures';
import { fitMaterial } from './reflection_material';
import { repeatAnswer } from './repeated_answer';
import { cutText, shareRoom } from './shared_room';

export const TOKENS_PER_PICTURE = 800;
/** What all services take that take any. */
const PICTURE_TYPES = /^image\/(png|jpe?g|gif|webp)$/;
/** So much of a model's room goes to the files of one message; a log alone may be a hundred times as long. */
const FILE_SHARE = 0.5;
/** A text is counted again by its words where the rough count is no more than so many times too high. */
const MOST_MISCOUNTED = 3;

type ContentPart = { type: 'text'; text: string } | PicturePart | DocumentPart;

const unknownKind: Wording = { zh: '模型无法读取这种文件。', en: 'The model can’t read files of this kind.' };

interface ShownFile {
  part: ContentPart;
  /** What the model doesn't get, for the user. */
  missing?: { name: string; reason: Wording };
}

/** A file as a model can take it in; of one that it can't, the name. */
function showFile(
  attachments: AttachmentStore,
  sessionId: string,
  id: string,
  mostTokens: number,
): ShownFile {
  let record: ReturnType<AttachmentStore['require']>;
  let upright: Buffer | null;
  let bytes: Buffer;
  try {
    record = attachments.require(sessionId, id);
    upright = attachments.uprightOf(sessionId, id);
    bytes = upright ?? attachments.read(sessionId, id);
  } catch {
    return { part: { type: 'text', text: '[A file that has been deleted]' } };
  }
  const { name, mime_type: mediaType, is_shared: isShared } = record;
  if (PICTURE_TYPES.test(mediaType)) {
    const image = upright ?? clearPhotoData(bytes).picture;
    const type = upright ? 'image/jpeg' : mediaType;
    return { part: { type: 'image', image, mediaType: type, providerOptions: { picture: { id, name } } } };
  }
  const known = attachments.textOf(sessionId, id);
  if (isPdf(record) || known) {
    const document = known ?? { text: '', pages: 0 };
    const { text, pages } = document;
    const told = showDocument(name, document, mostTokens);
    const tokens = tokensOfDocument(text, pages);
    if (!isPdf(record) || pages === 0 || tokens > mostTokens) return told;
    const lack = told.missing ? inSystemLanguage(told.missing.reason) : '';
    return {
      part: {
        type: 'file',
        data: bytes,
        mediaType: 'application/pdf',
        filename: name,
        providerOptions: { instead: { id, text: told.part.text, tokens, lack } },
      },
    };
  }
  const decoded = decodeText(bytes);
  if (decoded) {
    const text = isShared ? decoded.text : withoutPictures(name, decoded.text);
    return showText(name, text, mostTokens);
  }
  if (isDocument(record)) return showDocument(name, unreadDocument, mostTokens);
  return unreadable(name, unknownKind, `The file ${name} (${mediaType}), which you cannot read.`);
}

const unreadable = (name: string, reason: Wording, told: string) => ({
  part: { type: 'text' as const, text: `[${told} Tell the user so.]` },
  missing: { name, reason },
});

function showText(name: string, text: string, mostTokens: number, document?: DocumentText) {
  const shown = cutText(text, mostTokens);
  const isCut = shown !== text || document?.isCut;
  const notes = listNotes(name, { pages: 0, ...document, ...(isCut && { isCut }) });
  const reason = isCut ? onlyBeginning : document && lackOf(document);
  return {
    part: { type: 'text' as const, text: [`The file ${name}:`, shown, ...notes].join('\n\n') },
    ...(reason && { missing: { name, reason } }),
  };
}

function showDocument(name: string, document: DocumentText, mostTokens: number) {
  const { text, pages, isTooLarge, isUnread } = document;
  const reason = lackOf(document);
  if (text !== '' || !reason) return showText(name, text, mostTokens, document);
  const state = isUnread
    ? 'couldn’t be read just now'
    : isTooLarge
      ? 'is too large to be unpacked'
      : pages === 0
        ? 'is damaged or locked with a password'
        : 'holds pictures of pages, as a scan does, and no text';
  return unreadable(name, reason, `The file ${name} ${state}, so you cannot read it.`);
}

function tokensOf(part: ContentPart): number {
  if (part.type === 'text') return estimateTokens(part.text);
  return part.type === 'image' ? TOKENS_PER_PICTURE : part.providerOptions.instead.tokens;
}

/**
 * Draws the text out of the documents that came with messages, and has the photos upright: a conversation is repeated
 * without waiting for it.
 */
export async function readDocuments(
  attachments: AttachmentStore,
  sessionId: string,
  messages: readonly StoredMessage[],
  signal: AbortSignal,
): Promise<void> {
  const ids = messages.flatMap(filesOf);
  await Promise.all([
    readAttachments(attachments, sessionId, ids, signal),
    awaitPhotos(attachments, sessionId, ids, signal),
  ]);
}

/** The files that came with a message: the short ones whole, the others in equal parts of the room. */
function showFiles(
  attachments: AttachmentStore,
  sessionId: string,
  message: StoredMessage,
  roomTokens: number,
): (ShownFile & { id?: string })[] {
  const show = (id: string, mostTokens = Number.POSITIVE_INFINITY) => ({
    ...showFile(attachments, sessionId, id, mostTokens),
    id,
  });
  const ids = filesOf(message);
  const files = ids.map((id) => show(id));
  const lengths = files.map(({ part }) => (part.type === 'image' ? 0 : tokensOf(part)));
  const shares = shareRoom(lengths, roomTokens * FILE_SHARE);
  return [
    ...files.map((file, index) => {
      const [share = 0, length = 0, id = ''] = [shares[index], lengths[index], ids[index]];
      return share < length ? show(id, share) : file;
    }),
    ...mentionedFilesOf(message).flatMap((file): ShownFile[] =>
      'attachmentId' in file ? [] : [{ part: { type: 'text', text: `[${file.path}: ${file.problem}]` } }],
    ),
  ];
}

/** What a model with that much room doesn't get of a message's files, for the user. */
export const listMissing = (...message: Parameters<typeof showFiles>) =>
  showFiles(...message).flatMap(({ id, missing }) =>
    missing ? { id, name: missing.name, reason: inSystemLanguage(missing.reason) } : [],
  );

/** What the user has said, with the files that came with it. */
function repeatQuestion(
  attachments: AttachmentStore,
  sessionId: string,
  message: StoredMessage,
  roomTokens: number,
) {
  const files = showFiles(attachments, sessionId, message, roomTokens).map(({ part }) => part);
  const said = fitMaterial(message.content, roomTokens * FILE_SHARE);
  const text: ContentPart[] = said.trim() === '' ? [] : [{ type: 'text', text: said }];
  return [...files, ...text];
}

/** A stored message as a model with that much room is given it; null when it holds nothing for a model. */
export function repeatMessage(
  attachments: AttachmentStore,
  sessionId: string,
  message: StoredMessage,
  roomTokens: number,
): { messages: ModelMessage[]; tokens: number } | null {
  if (message.role === 'user') {
    const content = repeatQuestion(attachments, sessionId, message, roomTokens);
    const tokens = sum(content.map(tokensOf));
    return content.length > 0 ? { messages: [{ role: 'user', content }], tokens } : null;
  }
  // The scripts' words are no model's, and would only lead one astray.
  const isAnswer =
    message.role === 'assistant' && !isScripted({ providerInstanceId: message.servingProvider ?? '' });
  const messages = isAnswer ? repeatAnswer(message) : [];
  return messages.length > 0 ? { messages, tokens: countTokens(messages) } : null;
}

/** A message with all of its files; null where it has none, or where there is hardly room for them. */
function repeatWhole(
  attachments: AttachmentStore,
  sessionId: string,
  message: StoredMessage,
  roomTokens: number,
): { messages: ModelMessage[]; tokens: number } | null {
  if (filesOf(message).length === 0) return null;
  const content = repeatQuestion(attachments, sessionId, message, Number.POSITIVE_INFINITY);
  if (sum(content.map(tokensOf)) > roomTokens * MOST_MISCOUNTED) return null;
  const count = (part: ContentPart) => (part.type === 'text' ? likelyTokens(part.text) : tokensOf(part));
  const tokens = sum(content.map(count));
  return tokens <= roomTokens ? { messages: [{ role: 'user', content }], tokens } : null;
}

const latestSummaryOf = (compactions: SessionHistory['compactions']): { summary?: string; fromSeq: number } =>
  compactions.findLast((compaction) => compaction.summary) ?? { fromSeq: 0 };

interface RepeatedConversation {
  messages: ModelMessage[];
  /** Nothing is missing for want of room. */
  isWhole: boolean;
  /** The room by which the latest message's files were cut. */
  latestRoom: number;
}

/**
 * What the model may be given of a conversation, as far back as it has room for it; the latest message is always there.
 * `isExact` says that the room is really there, so that nothing is cut that fits.
 */
export function repeatConversation(
  attachments: AttachmentStore,
  sessionId: string,
  { messages, compactions }: SessionHistory,
  roomTokens: number,
  isExact = false,
): RepeatedConversation {
  const { summary, fromSeq } = latestSummaryOf(compactions);
  const repeated: ModelMessage[] = [];
  let isWhole = true;
  let latestRoom = roomTokens;
  let room = roomTokens - estimateTokens(summary ?? '');
  for (const stored of messages.filter(({ seq }) => seq >= fromSeq).reverse()) {
    const whole = isExact ? repeatWhole(attachments, sessionId, stored, room) : null;
    const next = whole ?? repeatMessage(attachments, sessionId, stored, roomTokens);
    if (!next) continue;
    if (whole && repeated.length === 0) latestRoom = Number.POSITIVE_INFINITY;
    room -= next.tokens;
    isWhole = room >= 0 || repeated.length === 0;
    if (!isWhole) break;
    repeated.unshift(...next.messages);
  }
  if (summary) {
    const earlier = { role: 'user', content: `What we have talked about before:\n\n${summary}` } as const;
    return { messages: [earlier, ...repeated], isWhole, latestRoom };
  }
  // Some services refuse a conversation that begins with an answer.
  const start = repeated.findIndex(({ role }) => role === 'user');
  return { messages: repeated.slice(start), isWhole, latestRoom };
}

/** Whether a conversation has more tokens, with all of its files. Reads no more of it than it takes to know. */
export function isLongerThan(
  mostTokens: number,
  attachments: AttachmentStore,
  sessionId: string,
  { messages, compactions }: SessionHistory,
): boolean {
  const { summary = '', fromSeq } = latestSummaryOf(compactions);
  let room = mostTokens - estimateTokens(summary);
  return messages
    .filter(({ seq }) => seq >= fromSeq)
    .reverse()
    .some((stored) => {
      room -= repeatMessage(attachments, sessionId, stored, Number.POSITIVE_INFINITY)?.tokens ?? 0;
      return room < 0;
    });
}

/** A message with no more of each of its texts. */
export function cutMessage(message: ModelMessage, mostTokens: number): ModelMessage {
  const cut = (text: string) => cutText(text, mostTokens);
  if (message.role === 'tool') return message;
  if (typeof message.content === 'string') return { ...message, content: cut(message.content) };
  if (message.role !== 'user') return message;
  const content = message.content.map((part) =>
    part.type === 'text' ? { ...part, text: cut(part.text) } : part,
  );
  return { ...message, content };
}

/** About how much of a model's room a conversation takes. */
export const countTokens = (messages: readonly ModelMessage[]): number =>
  sum(messages.map((message) => estimateTokens(textOf(message))));

/** A message that a model was given, for people to read; of a picture only that there was one. */
export const describeSent = (message: ModelMessage, index: number): object => ({
  id: `message-${index}`,
  role: message.role,
  content: textOf(message),
});

function textOf({ content }: ModelMessage): string {
  const parts = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
  const texts = parts.flatMap((part) => {
    if (part.type === 'text') return part.text;
    if (part.type === 'image') return '[image]';
    if (part.type === 'file') return insteadOf(part);
    // Few services are given the thoughts again, and what they have sent along beside a call is not for people.
    return part.type === 'reasoning' ? [] : JSON.stringify({ ...part, providerOptions: undefined });
  });
  return texts.join('\n\n');
}
