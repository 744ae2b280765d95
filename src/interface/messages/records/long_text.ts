import type { MessagePart, TextPart } from './chat_message';

/** Longer than what people read in one go. Only what goes beyond it is kept and drawn in pieces. */
export const LONG_TEXT = 100_000;
const PIECE = 16_000;

/** It is said again in each piece of its code, so a line that is long itself would leave no room for the rest. */
const FENCE_LINE = /^(?=.{3,200}$) {0,3}(`{3,}|~{3,}).*$/gm;

/** The line that began the fenced code in which a text ends; empty when it ends outside of any. */
function openFenceOf(text: string): string {
  let opening = '';
  let fence = '';
  for (const [line, marks = ''] of text.matchAll(FENCE_LINE)) {
    if (fence === '') [opening, fence] = [line, marks];
    else if (marks.startsWith(fence) && line.trim() === marks) [opening, fence] = ['', ''];
  }
  return opening;
}

interface Cut {
  end: number;
  next: number;
}

/** The end of a piece that has reached its length: between two blocks, unless one is very long itself. */
function findCut(text: string, from: number): Cut | null {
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

/**
 * The pieces of a text, each of which can be drawn by itself. A text that grows keeps its finished pieces. One that
 * already continues another is divided from its beginning.
 */
export function divideLongText(text: string, isContinuation = false): string[] {
  const pieces: string[] = [];
  let opening = '';
  let start = 0;
  let length = isContinuation ? PIECE : LONG_TEXT;
  for (let cut = findCut(text, length); cut; cut = findCut(text, start + length - opening.length)) {
    const piece = opening + text.slice(start, cut.end);
    const fence = openFenceOf(piece);
    pieces.push(fence ? `${piece}\n${fence.trim().replace(/[^`~].*/, '')}` : piece);
    opening = fence && `${fence}\n`;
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
