/*
 * Reads what a user's message holds: its texts and files as message parts, references to its
 * images, and the user's own words inside the frames put around them. The exported functions share
 * no state and can be called in any order, each on the message's text, content list or metadata.
 * Entries without usable text or attachment id are dropped.
 */
import { isRecord, type JsonRecord, parseRecord, recordsOf, textOf } from '../../../shared/api/json_record';
import { type MessagePart, makeMessagePart } from '../records/chat_message';
import { MAX_PARSED_METADATA, parseMetadata } from './history_message';

/** An image that the daemon keeps apart from the message. */
export interface HistoryImageRef {
  attachmentId: string;
  name: string;
  mimeType: string;
}

const readAttachmentId = (record: JsonRecord) => textOf(record, 'attachmentId', 'attachment_id').trim();

/** The texts and files of a user's message, from its metadata. */
export function parseContentParts(metadataText: string, messageId: string): MessagePart[] {
  const metadata = parseMetadata(metadataText);
  const content = metadata?.contentParts ?? metadata?.content_parts ?? metadata?.orderedContent;
  return readContentParts(content, messageId);
}

/** The same from a list of content parts. */
export function readContentParts(content: unknown, messageId: string): MessagePart[] {
  const parts: MessagePart[] = [];
  for (const entry of recordsOf(content)) {
    const text = textOf(entry, 'text');
    const attachmentId = readAttachmentId(entry);
    if (entry.type === 'text' && text) {
      // The number counts the parts kept so far, so skipped entries leave no gap: a text, an
      // unknown entry and an image get the suffixes 0 and 1.
      parts.push(
        makeMessagePart({ id: `p_txt_${messageId}_${parts.length}`, type: 'text', state: 'done', text }),
      );
    } else if ((entry.type === 'image' || entry.type === 'file') && attachmentId) {
      const isImage = entry.type === 'image';
      parts.push(
        makeMessagePart({
          id: `p_${isImage ? 'img' : 'att'}_${messageId}_${parts.length}`,
          type: isImage ? 'image' : 'attachment',
          state: 'done',
          attachmentId,
          name: textOf(entry, 'name').trim() || attachmentId,
          mimeType: textOf(entry, 'mimeType', 'mime_type').trim() || undefined,
        }),
      );
    }
  }
  return parts;
}

/** The images that the metadata refers to, wherever in it they stand. */
export function extractMetadataImageRefs(metadataText: string): HistoryImageRef[] {
  // The size limit comes before parsing, so an oversized text costs no work; it yields an empty
  // list, as invalid JSON does.
  if (metadataText.length > MAX_PARSED_METADATA) return [];
  try {
    return collectImageRefs(JSON.parse(metadataText));
  } catch {
    return [];
  }
}

function collectImageRefs(value: unknown): HistoryImageRef[] {
  if (Array.isArray(value)) return value.flatMap(collectImageRefs);
  if (!isRecord(value)) return [];
  // A member is searched further even if it is `images`, so lists nested inside an image entry are
  // found too. An image listed twice is returned twice.
  return Object.entries(value).flatMap(([name, member]) => [
    ...(name === 'images' ? recordsOf(member).flatMap(readImageRef) : []),
    ...collectImageRefs(member),
  ]);
}

function readImageRef(image: JsonRecord): HistoryImageRef[] {
  const attachmentId = readAttachmentId(image);
  if (!attachmentId) return [];
  const mimeType = textOf(image, 'mimeType', 'mediaType').trim() || 'image/png';
  return [{ attachmentId, name: textOf(image, 'name').trim() || attachmentId, mimeType }];
}

/** Placeholders for the images whose data stands in the metadata. */
export function scanInlineImagePlaceholders(metadataText: string, messageId: string): HistoryImageRef[] {
  // The pattern stops after the first character of the data, so long images aren't copied and
  // empty data gives no placeholder. The index counts matches: the first becomes `image-1.png`
  // with an id ending in `:0`.
  return Array.from(metadataText.matchAll(/"(?:dataBase64|data_base64)"\s*:\s*"[^"]/g), (_, index) => ({
    attachmentId: `history-image:${messageId}:${index}`,
    name: `image-${index + 1}.png`,
    mimeType: 'image/png',
  }));
}

const ENVELOPE = /^发送人：.*\r?\n当前任务ID：.*\r?\n当前任务标题：.*\r?\n\r?\n/;
const RAW_INPUT = /原始输入 \[[^\]]*\]：\r?\n/;
const WORKFLOW_INPUT = /^工作流：.*?\r?\n\r?\n输入：\r?\n/s;
const DEPENDENCIES = /\r?\n\r?\n依赖输出 \[[^\]]*\]：\r?\n\s*\{\s*"task"\s*:.*$/s;

/** The user's own words, without the frame that the agent service puts around them for the model. */
export function unwrapUserText(text: string): string {
  const letter = text.replace(ENVELOPE, '');
  // The raw-input mark may stand anywhere, and everything up to its end is dropped; only without
  // it is the workflow frame looked for.
  const rawInput = RAW_INPUT.exec(letter);
  const input = rawInput
    ? letter.slice(rawInput.index + rawInput[0].length)
    : letter.replace(WORKFLOW_INPUT, '');
  // Dependency outputs run to the end of the text and must go before the check for JSON: behind a
  // JSON message they would keep the text from being one JSON value.
  const written = input.replace(DEPENDENCIES, '').trim();
  const message = written.startsWith('{') ? parseRecord(written) : undefined;
  return message?.channel === 'zuli' && typeof message.text === 'string' ? message.text : written;
}
