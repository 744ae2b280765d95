/*
 * Turns loosely shaped message content into typed text and attachment parts, and those into the
 * prompt and attachment ids of a chat request. Raw input is `unknown`, and whatever doesn't fit is
 * dropped instead of raising an error. `normalizeChatContentParts` does the checking for both the
 * composer's content and a chat start; `chatContentTransport` relies on parts that have been
 * through it and doesn't check their ids again.
 */
import { isRecord, type JsonRecord } from '../json_record';
import { isNonBlankText, textOrNull } from '../json_value';

const CHAT_ATTACHMENT_ID_MAX_LENGTH = 80;
const CHAT_CONTENT_NAME_MAX_LENGTH = 200;
const CHAT_CONTENT_MIME_MAX_LENGTH = 100;

export interface ChatTextPart {
  type: 'text';
  text: string;
}

interface ChatAttachmentPart {
  type: 'image' | 'file';
  attachmentId: string;
  name: string | null;
  mimeType: string | null;
}

/** One part of an outgoing message. */
export type ChatContentPart = ChatTextPart | ChatAttachmentPart;

interface ChatOutgoingContent {
  parts: ChatContentPart[];
  /** The prompt when no part has text. */
  text: string;
}

interface ChatTransport {
  userPrompt: string;
  attachmentIds: string[];
  hasContent: boolean;
}

interface ChatStartTransport extends ChatTransport {
  content: ChatContentPart[];
}

const attachmentIdPattern = /^[A-Za-z0-9_-]+$/;

/**
 * A part whose type is missing or no string is looked up under the empty text and becomes an
 * image. An unlisted type such as `audio` finds nothing, and the part is dropped.
 */
const attachmentTypes: ReadonlyMap<string, ChatAttachmentPart['type']> = new Map([
  ['', 'image'],
  ['image', 'image'],
  ['file', 'file'],
  ['attachment', 'file'],
]);

export function normalizeAttachmentId(value: unknown): string | null {
  const id = normalizeContentLabel(value, CHAT_ATTACHMENT_ID_MAX_LENGTH);
  return id !== null && attachmentIdPattern.test(id) ? id : null;
}

/** The trimmed text; null when nothing is left or it is too long. */
function normalizeContentLabel(value: unknown, maxLength: number): string | null {
  const label = textOrNull(value)?.trim() ?? '';
  // An overlong label is rejected, not cut, since a shortened id would be a different id.
  return label !== '' && label.length <= maxLength ? label : null;
}

/** A name that is too long loses its middle, not its ending. */
function normalizeFileName(value: unknown): string | null {
  const name = textOrNull(value)?.trim() ?? '';
  if (name.length <= CHAT_CONTENT_NAME_MAX_LENGTH) return name || null;
  const [ending = ''] = /\.\w{1,10}$/.exec(name) ?? [];
  // For 201 letters and `.pdf`, 200 - 4 - 1 leaves 195 letters before the ellipsis. Spreading the
  // name cuts it between code points, so no surrogate pair is split.
  return `${[...name].slice(0, CHAT_CONTENT_NAME_MAX_LENGTH - ending.length - 1).join('')}…${ending}`;
}

/** Drops what is no valid part; a single value counts as a list of one. */
export function normalizeChatContentParts(raw: unknown): ChatContentPart[] {
  if (raw === undefined || raw === null) return [];
  const parts: ChatContentPart[] = [];
  for (const element of Array.isArray(raw) ? raw : [raw]) {
    const part = toContentPart(element);
    if (part) parts.push(part);
  }
  return parts;
}

export function normalizeChatOutgoingContent(raw: unknown): ChatOutgoingContent {
  if (typeof raw === 'string') return { parts: [], text: raw };
  if (Array.isArray(raw)) return { parts: normalizeChatContentParts(raw), text: '' };
  if (!isRecord(raw)) return { parts: [], text: '' };

  // The first member that is neither null nor undefined is taken, even if it is an empty list; the
  // others are then ignored.
  const parts = normalizeChatContentParts(raw.parts ?? raw.content ?? raw.attachments);
  const knownIds = attachmentIdsOf(parts);
  for (const attachmentId of missingIds(raw.attachmentIds, knownIds)) {
    // A bare id tells no type, so it is taken for an image, like a part without one. With `a`
    // among the parts, the ids `a`, `b`, `b` add one part, for `b`.
    parts.push({ type: 'image', attachmentId, name: null, mimeType: null });
  }
  return { parts, text: textOrNull(raw.text) ?? textOrNull(raw.userPrompt) ?? textOrNull(raw.prompt) ?? '' };
}

export function chatContentTransport(parts: readonly ChatContentPart[], fallbackText = ''): ChatTransport {
  const joinedText = joinTextParts(parts);
  // The fallback also replaces text that is merely blank. It is never appended to the text of the
  // parts.
  const userPrompt = isNonBlankText(joinedText) ? joinedText : fallbackText;
  const attachmentIds = attachmentIdsOf(parts);
  return { userPrompt, attachmentIds, hasContent: isNonBlankText(userPrompt) || attachmentIds.length > 0 };
}

/** The transport of a chat start, whose attachments may also come as bare ids beside the content. */
export function resolveAssistantChatTransport(input: {
  content?: unknown;
  userPrompt?: unknown;
  attachmentIds?: unknown;
}): ChatStartTransport {
  const content = normalizeChatContentParts(input.content);
  const transport = chatContentTransport(content, textOrNull(input.userPrompt) ?? '');
  // Bare ids are added here but not to `content`, so this list can hold more than the parts do.
  // They may be all that the message has, which is why `hasContent` is worked out again below.
  const attachmentIds = [
    ...transport.attachmentIds,
    ...missingIds(input.attachmentIds, transport.attachmentIds),
  ];
  return {
    content,
    userPrompt: transport.userPrompt,
    attachmentIds,
    hasContent: transport.hasContent || attachmentIds.length > 0,
  };
}

function toContentPart(element: unknown): ChatContentPart | null {
  if (typeof element === 'string') return toTextPart(element);
  if (!isRecord(element)) return null;
  const kind = textOrNull(element.type)?.trim().toLowerCase() ?? '';
  return kind === 'text' ? toTextPart(element.text) : toAttachmentPart(kind, element);
}

function toTextPart(text: unknown): ChatTextPart | null {
  return isNonBlankText(text) ? { type: 'text', text } : null;
}

function toAttachmentPart(kind: string, element: JsonRecord): ChatAttachmentPart | null {
  const type = attachmentTypes.get(kind);
  // The second spelling is read only when the first is null or undefined, not when it is invalid.
  // A bad id costs the whole part, whereas a bad name or MIME type just becomes null.
  const attachmentId = normalizeAttachmentId(element.attachmentId ?? element.attachment_id);
  if (!type || attachmentId === null) return null;
  return {
    type,
    attachmentId,
    name: normalizeFileName(element.name),
    mimeType: normalizeContentLabel(element.mimeType ?? element.mime_type, CHAT_CONTENT_MIME_MAX_LENGTH),
  };
}

function attachmentIdsOf(parts: readonly ChatContentPart[]): string[] {
  return parts.flatMap((part) => (part.type === 'text' ? [] : [part.attachmentId]));
}

/** The valid ids of a list that are not known yet, each once. */
function missingIds(value: unknown, knownIds: readonly string[]): string[] {
  if (!Array.isArray(value)) return [];
  const missing = new Set<string>();
  for (const element of value) {
    const id = normalizeAttachmentId(element);
    // The set removes repeats within the list and keeps the order in which the ids first came.
    if (id !== null && !knownIds.includes(id)) missing.add(id);
  }
  return [...missing];
}

/** Neighbouring text parts run together; text behind an attachment begins a new paragraph. */
function joinTextParts(parts: readonly ChatContentPart[]): string {
  let text = '';
  let isRunOpen = false;
  for (const part of parts) {
    if (part.type === 'text') {
      // `a`, `b`, an attachment and `c` give `ab`, a blank line and `c`. The check for empty text
      // keeps a message that starts with an attachment from beginning with blank lines.
      text += !isRunOpen && text !== '' ? `\n\n${part.text}` : part.text;
    }
    isRunOpen = part.type === 'text';
  }
  return text;
}
