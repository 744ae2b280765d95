export interface SaidPiece {
  type: 'text' | 'reasoning';
  text: string;
}

/** How a model's answers begin, where its service leaves the thoughts in the text; null as long as nobody knows. */
export type Opening = 'text' | 'thoughts' | null;

const START = '<think>';
const END = '</think>';
const TAG_OR_BREAK = /\n|<\/?think>/g;
/** Templates that begin the thoughts themselves leave the model only their end to write. */
const THINKING_NAMES = /\br1\b|qwq|think|reason|magistral/i;

export const guessOpening = (modelId: string): Opening => (THINKING_NAMES.test(modelId) ? null : 'text');

/** The marks of a block of code, also in a list or a quotation, and what stands behind them. */
const FENCE = /^[\s>]*(?:(?:[-*+]|\d+[.)])\s+)*(`{3,}|~{3,})(.*)/;

/** The end of a sentence; a number with a point begins one. */
const SENTENCE_END = /\D[.!?…。！？]$/;

/**
 * Tells by the text before a tag whether that begins or ends thoughts, or is spoken of. A tag that counts stands at the
 * beginning of a line, outside of code; but some models begin to think behind a sentence, and end in the middle of a line.
 */
class TagReader {
  /** What has come since the latest tag or line break. */
  private text = '';
  private isLineStart = true;
  /** The marks that began the block of code which the text has come to. */
  private fence = '';
  /** Those with which this line begins, and maybe a block. */
  private marks = '';
  /** The number of signs that began code within this line. */
  private ticks = 0;
  /** A beginning was spoken of, and so will be its end. */
  private hasStart = false;

  read(text: string): void {
    this.text += text;
  }

  endLine(): void {
    this.settle();
    if (this.marks.startsWith('~') || this.ticks === this.marks.length) this.fence ||= this.marks;
    this.isLineStart = true;
    this.marks = '';
    this.ticks = 0;
  }

  /** Whether the tag that comes next begins or ends thoughts; `isThinking` is null as long as nobody knows. */
  readTag(tag: string, isThinking: boolean | null): boolean {
    const { text, fence } = this;
    const isFirst = this.isLineStart && /^ {0,3}$/.test(text);
    this.settle();
    const isFree = isFirst || SENTENCE_END.test(text.trimEnd());
    const isQuoted = fence === '' && (this.ticks > 0 || /[`'"]$/.test(text));
    if (tag === START) {
      const isReal = isFree && !isQuoted && this.fence === '';
      this.hasStart ||= !isReal && !isQuoted;
      return isReal;
    }
    const { hasStart } = this;
    this.hasStart = false;
    // Thoughts may end in code that they have left unfinished.
    if (this.fence !== '') return isThinking !== false && isFirst && !hasStart;
    return !isQuoted && (isThinking || (!hasStart && (isFree || /\S$/.test(text))));
  }

  private settle(): void {
    const { text, isLineStart, fence } = this;
    this.text = '';
    this.isLineStart = false;
    const [, marks = '', rest = ''] = (isLineStart && FENCE.exec(text)) || [];
    if (fence !== '') {
      if (marks.startsWith(fence) && rest.trim() === '') this.fence = '';
      return;
    }
    this.marks ||= marks;
    for (const [{ length }] of text.matchAll(/`+/g)) {
      if (this.ticks === 0) this.ticks = length;
      else if (this.ticks === length) this.ticks = 0;
    }
  }
}

/** Tells what a model says from what it thinks, by the tags around the thoughts. */
export class ThoughtFinder {
  /** How the next answers will begin. */
  opening: Opening;
  /** What was passed on as text before it showed that it was thought. */
  misread = '';
  private isThinking: boolean;
  private hasThought = false;
  private said = '';
  private thought = '';
  /** All of it, as long as nobody knows what it is. */
  private unknown = '';
  /** What may be the beginning of a tag. */
  private held = '';
  private reader = new TagReader();
  /** Where thoughts would have ended, had the tag there not seemed to stand in code. */
  private passedEnd: number | null = null;

  constructor(opening: Opening) {
    this.opening = opening;
    this.isThinking = opening === 'thoughts';
  }

  /** The service itself has told them apart. */
  passThought(): void {
    this.hasThought = true;
    this.isThinking = false;
    this.opening = 'text';
  }

  take(text: string): SaidPiece[] {
    const unread = this.held + text;
    const pieces: SaidPiece[] = [];
    // What comes before has been passed on, or read.
    let [start, read] = [0, 0];
    for (const { 0: sign, index } of unread.matchAll(TAG_OR_BREAK)) {
      this.reader.read(unread.slice(read, index));
      read = index + sign.length;
      if (sign === '\n') this.reader.endLine();
      else if (this.reader.readTag(sign, this.opening && this.isThinking)) {
        pieces.push(...this.turnAt(sign, this.unknown + unread.slice(start, index)));
        this.unknown = '';
        start = read;
      } else if (sign === END && this.isThinking) {
        this.passedEnd ??= this.thought.length + read - start;
      }
    }
    const last = unread.lastIndexOf('<');
    const tail = last < read ? '' : unread.slice(last);
    this.held = START.startsWith(tail) || END.startsWith(tail) ? tail : '';
    const end = unread.length - this.held.length;
    this.reader.read(unread.slice(read, end));
    const free = unread.slice(start, end);
    if (this.opening !== null) return [...pieces, ...this.pass(this.isThinking, free)];
    this.unknown += free;
    return pieces;
  }

  /** The rest. A model that was thought to begin with thoughts may for once have answered at once. */
  end(isWhole: boolean): SaidPiece[] {
    const hasOnlyThought = this.isThinking && this.opening === 'thoughts' && !this.hasThought;
    const rest = this.pass(this.isThinking, this.unknown + this.held);
    [this.unknown, this.held] = ['', ''];
    this.opening ??= 'text';
    const answer = hasOnlyThought ? 0 : this.passedEnd;
    if (!this.isThinking || answer === null || !isWhole) return rest;
    if (hasOnlyThought) this.opening = 'text';
    return [...rest, ...this.pass(false, this.thought.slice(answer))];
  }

  private turnAt(tag: string, before: string): SaidPiece[] {
    const isLate = tag === END && !this.isThinking && !this.hasThought;
    const wasThinking = this.isThinking || (isLate && this.said === '');
    const pieces = this.pass(wasThinking, before);
    if (isLate) {
      this.opening = 'thoughts';
      this.misread = this.said;
    } else this.opening ??= 'text';
    this.isThinking = tag === START;
    this.hasThought = true;
    this.reader = new TagReader();
    this.passedEnd = null;
    return pieces;
  }

  private pass(isThought: boolean, piece: string): SaidPiece[] {
    // Blank lines stand between thoughts and answer.
    const text = !isThought && (this.said === '' || this.said === this.misread) ? piece.trimStart() : piece;
    if (text === '') return [];
    if (isThought) this.thought += text;
    else this.said += text;
    return [{ type: isThought ? 'reasoning' : 'text', text }];
  }
}
