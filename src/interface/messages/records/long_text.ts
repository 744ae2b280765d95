import type { MessagePart, TextPart } from './chat_message';

/** Longer than what people read in one go. Only what goes beyond it is kept and drawn in pieces. */
export const LONG_TEXT = 100_000;
const PIECE = 16_000;

/** More than models write at once; code is only cut where no page could go on drawing it. */
const LONGEST_CODE = 500_000;

/** It is said again in each piece of its code, so a line that is long itself would leave no room for the rest. */
const FENCE_LINE = /^(?= {0,3}[`~])(?=.{3,200}$) {0,3}(`{3,}(?!.*`)|~{3,}).*$/gm;

interface Code {
  start: number;
  /** Still to come where nothing has ended it. */
  end: number;
  /** The line that began it, and the marks in it. */
  opening: string;
  marks: string;
}

function findCode(text: string): Code[] {
  const found: Code[] = [];
  for (const { 0: opening, 1: marks = '', index } of text.matchAll(FENCE_LINE)) {
    const last = found.at(-1);
    if (last?.end !== Number.POSITIVE_INFINITY)
      found.push({ start: index, end: Number.POSITIVE_INFINITY, opening, marks });
    else if (marks.startsWith(last.marks) && opening.trim() === marks) last.end = index + opening.length;
  }
  return found;
}

const codeAt = (codes: readonly Code[], place: number): Code | undefined =>
  codes.find(({ start, end }) => start < place && place < end);

interface Cut {
  end: number;
  next: number;
}

/** The first end of a block from there on, or of a line in one that is very long itself. */
function findEnd(text: string, from: number): Cut | null {
  if (text.length <= from) return null;
  const limit = from + PIECE;
  const blockEnd = /\n\n(?=\S)/g;
  blockEnd.lastIndex = from;
  const found = blockEnd.exec(text.slice(0, limit));
  if (found) return { end: found.index, next: found.index + 2 };
  if (text.length <= limit) return null;
  const lineEnd = text.lastIndexOf('\n', limit);
  return lineEnd > from ? { end: lineEnd, next: lineEnd + 1 } : { end: limit, next: limit };
}

/** The end of a piece that has reached its length: behind the code in which that was, which is copied as a whole. */
function findCut(text: string, start: number, from: number, codes: readonly Code[]): Cut | null {
  const behindCode = (place: number) => {
    const code = codeAt(codes, place);
    return code ? Math.max(place, Math.min(code.end, Math.max(start, code.start) + LONGEST_CODE)) : place;
  };
  let cut = findEnd(text, behindCode(from));
  while (cut && behindCode(cut.end) > cut.end) cut = findEnd(text, behindCode(cut.end));
  return cut;
}

/**
 * The pieces of a text, each of which can be drawn by itself. A text that grows keeps its finished pieces. One that
 * already continues another is divided from its beginning.
 */
export function divideLongText(text: string, isContinuation = false): string[] {
  let length = isContinuation ? PIECE : LONG_TEXT;
  if (text.length <= length) return [text];
  const codes = findCode(text);
  const pieces: string[] = [];
  let opening = '';
  let start = 0;
  for (;;) {
    const first = start - opening.length;
    const cut = findCut(text, first, first + length, codes);
    if (!cut) break;
    const piece = opening + text.slice(start, cut.end);
    const code = codeAt(codes, cut.end);
    pieces.push(code ? `${piece}\n${code.marks}` : piece);
    opening = code ? `${code.opening}\n` : '';
    start = cut.next;
    length = PIECE;
  }
  pieces.push(opening + text.slice(start));
  return pieces;
}

/** A finished part that goes far beyond a long text, in pieces; others as they are. */
export function dividedParts(parts: readonly MessagePart[]): readonly MessagePart[] {
  const isOverlong = (part: MessagePart): part is TextPart =>
    part.type === 'text' && part.text.length > LONG_TEXT + PIECE;
  if (!parts.some(isOverlong)) return parts;
  return parts.flatMap((part) => {
    if (!isOverlong(part)) return part;
    const pieces = divideLongText(part.text);
    return pieces.map((text, index): MessagePart => {
      const isLast = index === pieces.length - 1;
      return { ...part, id: `${part.id}_${index}`, text, state: isLast ? part.state : 'done' };
    });
  });
}
