import { isRecord } from '../../../shared/api/json_record';
import { finiteOrNull, isNonBlankText } from '../../../shared/api/json_value';
import type { ChatContentPart, ChatTextPart } from '../../../shared/api/sessions/types';
import { UNKNOWN_MEDIA_TYPE } from '../../../shared/unknown_media_type';

type DraftTextPart = ChatTextPart;

export interface DraftAttachmentPart {
  type: 'image' | 'file';
  attachmentId: string;
  name: string;
  mimeType: string;
  sizeBytes?: number;
  /** The session that has it; no other one's messages can bring it along. */
  sessionId?: string;
  /** A picture that the page holds itself; whoever made the address releases it. */
  previewUrl?: string;
}

/**
 * A draft is a list of texts and attachments in the order in which they stand. Two texts never follow each other,
 * and no list or part is ever changed in place.
 */
export type DraftPart = DraftTextPart | DraftAttachmentPart;
export type Draft = readonly DraftPart[];

/** Before the part at the index, or at the offset in its text. */
export interface DraftCursor {
  partIndex: number;
  textOffset?: number;
}

/** A message as its conversation sends it. */
export interface ComposerSubmission {
  text: string;
  parts: ChatContentPart[];
  attachmentIds: string[];
}

const DEFAULT_NAME = 'attachment';

const labelOr = (value: unknown, fallback: string) => (isNonBlankText(value) ? value.trim() : fallback);
const clamp = (value: number, max: number) => Math.min(Math.max(value, 0), max);

export function isAttachmentDraftPart(part: DraftPart): part is DraftAttachmentPart {
  return part.type !== 'text' && part.attachmentId.trim() !== '';
}

export function mergeAdjacentTextParts(parts: Draft): DraftPart[] {
  const merged: DraftPart[] = [];
  for (const part of parts) {
    const last = merged.at(-1);
    if (part.type === 'text' && last?.type === 'text') {
      merged[merged.length - 1] = { type: 'text', text: last.text + part.text };
    } else merged.push(part);
  }
  return merged;
}

function normalizePart(element: unknown): DraftPart[] {
  if (!isRecord(element)) return [];
  const { type, text, attachmentId, sizeBytes, sessionId, previewUrl } = element;
  if (type === 'text') return typeof text === 'string' && text !== '' ? [{ type, text }] : [];
  if ((type !== 'image' && type !== 'file') || !isNonBlankText(attachmentId)) return [];
  const size = finiteOrNull(sizeBytes);
  return [
    {
      type,
      attachmentId: attachmentId.trim(),
      name: labelOr(element.name, DEFAULT_NAME),
      mimeType: labelOr(element.mimeType, UNKNOWN_MEDIA_TYPE),
      ...(size !== null && size >= 0 && { sizeBytes: size }),
      ...(isNonBlankText(sessionId) && { sessionId }),
      ...(typeof previewUrl === 'string' && /^(?:blob|data):/.test(previewUrl) && { previewUrl }),
    },
  ];
}

/** The way in for whatever a screen or a store hands over. */
export function normalizeComposerDraftParts(value: unknown): DraftPart[] {
  return Array.isArray(value) ? mergeAdjacentTextParts(value.flatMap(normalizePart)) : [];
}

export function composerDraftText(parts: Draft): string {
  return parts.map((part) => (part.type === 'text' ? part.text : '')).join('');
}

export function serializeComposerDraft(draft: Draft): ComposerSubmission {
  const parts = normalizeComposerDraftParts(draft);
  return {
    text: composerDraftText(parts),
    parts: parts.map((part) => {
      if (part.type === 'text') return part;
      const { type, attachmentId, name, mimeType } = part;
      return { type, attachmentId, name, mimeType };
    }),
    attachmentIds: parts.filter(isAttachmentDraftPart).map(({ attachmentId }) => attachmentId),
  };
}

function insertDraftPartsAtIndex(parts: Draft, index: number, added: Draft): DraftPart[] {
  const at = clamp(index, parts.length);
  return mergeAdjacentTextParts([...parts.slice(0, at), ...added, ...parts.slice(at)]);
}

export function insertDraftPartsAt(parts: Draft, cursor: DraftCursor, added: Draft): DraftPart[] {
  const index = clamp(cursor.partIndex, parts.length);
  const part = parts[index];
  if (part?.type !== 'text' || cursor.textOffset === undefined) {
    return insertDraftPartsAtIndex(parts, index, added);
  }
  const offset = clamp(cursor.textOffset, part.text.length);
  return mergeAdjacentTextParts([
    ...parts.slice(0, index),
    ...textParts(part.text.slice(0, offset)),
    ...added,
    ...textParts(part.text.slice(offset)),
    ...parts.slice(index + 1),
  ]);
}

/** The parts of a draft that is only text: one, or none for the empty text. */
export function textParts(text: string): DraftTextPart[] {
  return text === '' ? [] : [{ type: 'text', text }];
}

export function removeDraftPartAt(parts: Draft, index: number): DraftPart[] {
  if (index < 0 || index >= parts.length) return [...parts];
  return mergeAdjacentTextParts(parts.filter((_, other) => other !== index));
}

/**
 * Puts a text in the place of a range of the draft's plain text. Attachments in the range stay; an empty range
 * beside attachments is filled behind them.
 */
export function replaceDraftTextRange(
  draft: Draft,
  start: number,
  end: number,
  replacement: string,
): DraftPart[] {
  const from = Math.max(0, Math.min(start, end));
  const to = Math.max(from, start, end);
  const result: DraftPart[] = [];
  let isPlaced = false;
  let partStart = 0;
  const place = () => {
    if (!isPlaced) result.push(...textParts(replacement));
    isPlaced = true;
  };

  for (const part of normalizeComposerDraftParts(draft)) {
    if (part.type !== 'text') {
      result.push(part);
      continue;
    }
    const partEnd = partStart + part.text.length;
    if (partEnd <= from) result.push(part);
    else if (partStart >= to) {
      place();
      result.push(part);
    } else {
      result.push(...textParts(part.text.slice(0, Math.max(0, from - partStart))));
      place();
      result.push(...textParts(part.text.slice(to - partStart)));
    }
    partStart = partEnd;
  }
  place();
  return mergeAdjacentTextParts(result);
}

/** For a draft of which only the text is known. */
export function draftPartsOrText(draft: unknown, text: string): DraftPart[] {
  const parts = normalizeComposerDraftParts(draft);
  return parts.length > 0 ? parts : textParts(text);
}

/** Brings a draft to a new plain text by the smallest change, so that its attachments stay where they are. */
export function applyPlainTextEdit(parts: Draft, text: string): DraftPart[] {
  const before = composerDraftText(parts);
  const start = countSameCharacters(before, text, 'start');
  const sameEnd = countSameCharacters(before, text, 'end');
  const tail = Math.min(sameEnd, before.length - start, text.length - start);
  return replaceDraftTextRange(parts, start, before.length - tail, text.slice(start, text.length - tail));
}

export function countSameCharacters(left: string, right: string, edge: 'start' | 'end'): number {
  const shorter = Math.min(left.length, right.length);
  let count = 0;
  if (edge === 'start') while (count < shorter && left[count] === right[count]) count += 1;
  else
    while (count < shorter && left[left.length - 1 - count] === right[right.length - 1 - count]) count += 1;
  return count;
}

/**
 * Appends quoted parts to a draft, parted by spaces. A mention of one word that the draft already has is left out;
 * an attachment never is.
 */
export function mergeDraftParts(base: Draft, added: Draft): DraftPart[] {
  const result = [...base];
  const words = new Set(composerWords(base));
  const appendText = (text: string) => {
    const last = result.at(-1);
    if (last?.type === 'text') result[result.length - 1] = { type: 'text', text: last.text + text };
    else result.push({ type: 'text', text });
  };

  for (const part of added) {
    const last = result.at(-1);
    const needsSpace = last?.type === 'text' && !/\s$/.test(last.text);
    if (part.type !== 'text') {
      if (needsSpace) appendText(' ');
      result.push(part);
      continue;
    }
    const word = part.text.trim();
    if (word !== '' && !/\s/.test(word) && words.has(word)) continue;
    if (word !== '') words.add(word);
    appendText(needsSpace && !/^\s/.test(part.text) ? ` ${part.text}` : part.text);
  }
  return result;
}

const composerWords = (parts: Draft): string[] =>
  parts.flatMap((part) => (part.type === 'text' ? part.text.split(/\s+/).filter(Boolean) : []));
