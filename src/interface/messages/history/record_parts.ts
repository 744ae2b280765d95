/*
 * Builds the parts of one stored message. A tool message gives a single result, an assistant
 * message with ordered parts goes to `buildOrderedMessageParts`, and the rest are put together
 * from thinking, images, listed calls and text, in this order. After that the last part may be
 * marked as still growing, and a canceled answer gets a stop mark or a notice, unless it is a
 * member's or a status or error part already tells of the end.
 */
import { textOrNull } from '../../../shared/api/json_value';
import { inLocale } from '../../texts/bilingual_text';
import { type MessagePart, type MessagePartState, makeMessagePart } from '../records/chat_message';
import { isText } from '../records/message_reading';
import { stopMark } from '../stream/answer_end';
import { extractHistoryImages } from './history_images';
import { getOrderedParts } from './history_message';
import { buildOrderedMessageParts } from './ordered_message_parts';
import { type ListedCall, listedCallsOf, type StoredRecord } from './stored_record';
import { cutToolText, type ToolResultIndex } from './tool_results';

/**
 * Written at the end of the notice's id and looked for by `isCancelNotice`, which has no other
 * sign to go by.
 */
const CANCEL_NOTICE = '_canceled';
/**
 * The first form opens and closes with full-width parentheses, so a name such as `cat (1).png`
 * stays whole. The second takes either kind and ends at the first closing one. The name is in
 * group 1 or group 2 accordingly, and `matchAll` throws without the `g` flag.
 */
const IMAGE_CAPTION = /（图片\s+([^）]+)）|[（(]图片\s+([^）)]+)[）)]/g;

/**
 * The parts of a stored message; `key` ends their ids. They are known by them on the screen, so it must not depend on the
 * page that was read.
 */
export function buildRecordParts(
  stored: StoredRecord,
  key: string,
  toolResults: ToolResultIndex,
): readonly MessagePart[] {
  if (stored.role === 'tool') return [buildToolResult(stored, key)];
  const parts = keepGrowing(stored, buildContentParts(stored, key, toolResults));
  const isStopped =
    stored.role === 'assistant' &&
    stored.memberId === null &&
    stored.isCanceled &&
    !parts.some(({ type }) => type === 'status' || type === 'error');
  if (!isStopped) return parts;
  // Some text means that an answer had begun, so it is marked as stopped. Reasoning and tool calls
  // alone do not count as an answer and lead to the notice.
  if (parts.some((part) => isText(part) && part.text)) return [...parts, stopMark(key)];
  const notice = inLocale({
    zh: '本轮已取消，没有生成最终回复',
    en: 'This turn was canceled before there was an answer',
  });
  return [...parts, textPart(`p_txt_${key}${CANCEL_NOTICE}`, notice)];
}

/** Whether the part stands in the place of an answer that was stopped before its first word. */
export const isCancelNotice = ({ id }: MessagePart): boolean => id.endsWith(CANCEL_NOTICE);

/** The text that is still being written: like the stream's, it is drawn at the pace of the words. */
function keepGrowing({ isStreaming }: StoredRecord, parts: MessagePart[]): MessagePart[] {
  const last = parts.at(-1);
  // A message that ends with a call or an image has no text being written. The check for a missing
  // last part also matters because `with(-1)` throws on an empty array.
  if (!isStreaming || !last || (last.type !== 'text' && last.type !== 'reasoning')) return parts;
  return parts.with(-1, { ...last, state: 'streaming' });
}

const textPart = (id: string, text: string): MessagePart =>
  makeMessagePart({ id, type: 'text', state: 'done', text });

function buildToolResult({ message, text }: StoredRecord, key: string): MessagePart {
  const callId = textOrNull(message.toolCallId);
  const isError = message.isError === true;
  const result = cutToolText(text);
  return makeMessagePart({
    id: `p_tr_${key}_${callId || 'res'}`,
    type: 'tool-result',
    callId,
    name: textOrNull(message.toolName) || 'tool',
    resultText: result.text,
    isError,
    state: isError ? 'error' : 'success',
    truncated: result.truncated,
  });
}

function buildContentParts(stored: StoredRecord, key: string, toolResults: ToolResultIndex): MessagePart[] {
  const { message, role } = stored;
  const orderedParts = role === 'assistant' ? getOrderedParts(message) : [];
  if (orderedParts.length > 0) {
    // The message's separate thinking, images, listed calls and text are not read in this case, so
    // what the ordered parts hold is not shown twice.
    return buildOrderedMessageParts(orderedParts, `p_ord_${key}`, {
      isTerminal: stored.isTerminal,
      isCanceledOrFailed: stored.isCanceledOrFailed,
      toolResultByCallId: toolResults,
    });
  }
  const { images, text } = buildImages(stored, key);
  const thinking = role === 'assistant' ? (textOrNull(message.thinking) ?? '') : '';
  // Thinking is trimmed just to see whether there is any; the part keeps its whitespace.
  return [
    ...(thinking.trim()
      ? [makeMessagePart({ id: `p_thk_${key}`, type: 'reasoning', state: 'done', text: thinking })]
      : []),
    ...images,
    ...listedCallsOf(message).map((call) => buildListedCall(call, stored, key, toolResults)),
    ...(text ? [textPart(`p_txt_${key}`, text)] : []),
  ];
}

/** The inline images, and the text without the captions that name them. */
function buildImages({ message, text }: StoredRecord, key: string): { images: MessagePart[]; text: string } {
  const found = extractHistoryImages(message);
  // Without inline images the text is returned as it is, captions included.
  if (found.length === 0) return { images: [], text };
  const [marker] = text.matchAll(IMAGE_CAPTION);
  // The first caption names every image that has no name of its own. Without a caption a single
  // image is `image.png`, and two are `image-1.png` and `image-2.png`.
  const caption = marker?.[1] ?? marker?.[2];
  const images = found.map((image, index) =>
    makeMessagePart({
      id: `p_img_${key}_${index}`,
      type: 'image',
      state: 'done',
      name: image.name ?? caption ?? (found.length === 1 ? 'image.png' : `image-${index + 1}.png`),
      mimeType: image.mediaType,
      imageData: image.dataBase64,
    }),
  );
  // Removes all captions, also those that gave no name.
  return { images, text: marker ? text.replace(IMAGE_CAPTION, '').trim() : text };
}

function buildListedCall(
  call: ListedCall,
  stored: StoredRecord,
  key: string,
  toolResults: ToolResultIndex,
): MessagePart {
  // A result settles the state by itself; the turn is asked when there is none.
  const result = toolResults.get(call.callId);
  return makeMessagePart({
    id: `p_tc_${key}_${call.callId}`,
    type: 'tool-call',
    callId: call.callId,
    name: call.toolName,
    argumentsJson: call.argumentsJson,
    resultText: result?.content,
    isError: result?.isError,
    truncated: result?.truncated ?? false,
    state: result ? (result.isError ? 'error' : 'success') : unansweredState(stored),
  });
}

function unansweredState({ message, isCanceledOrFailed }: StoredRecord): MessagePartState {
  // In a completed turn a call without a result is done. Otherwise it was canceled with its turn
  // or still runs.
  if (message.status === 'completed') return 'done';
  return isCanceledOrFailed ? 'canceled' : 'running';
}
