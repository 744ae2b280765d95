export interface SaidPiece {
  type: 'text' | 'reasoning';
  text: string;
}

/** How a model's answers begin, where its service leaves the thoughts in the text; null as long as nobody knows. */
export type Opening = 'text' | 'thoughts' | null;

const START = '<think>';
const END = '</think>';
/** Who writes about tags quotes them. */
const TAG = /(?<![`'"])<\/?think>/;
/** Templates that begin the thoughts themselves leave the model only their end to write. */
const THINKING_NAMES = /\br1\b|qwq|think|reason|magistral/i;

export const guessOpening = (modelId: string): Opening => (THINKING_NAMES.test(modelId) ? null : 'text');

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
  /** What may be the beginning of a tag, or all of it as long as nobody knows what it is. */
  private held = '';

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
    this.held += text;
    const pieces: SaidPiece[] = [];
    for (let tag = this.findTag(); tag; tag = this.findTag()) {
      const before = this.held.slice(0, tag.index);
      this.held = this.held.slice(tag.index + tag.name.length);
      pieces.push(...this.turnAt(tag.name, before));
    }
    if (this.opening === null) return pieces;
    const start = this.held.lastIndexOf('<');
    const tail = start === -1 ? '' : this.held.slice(start);
    const kept = tail && (START.startsWith(tail) || END.startsWith(tail)) ? tail : '';
    const free = this.held.slice(0, this.held.length - kept.length);
    this.held = kept;
    return [...pieces, ...this.pass(this.isThinking, free)];
  }

  /** The rest. A model that was thought to begin with thoughts may for once have answered at once. */
  end(isWhole: boolean): SaidPiece[] {
    const hasOnlyThought = this.isThinking && this.opening === 'thoughts' && !this.hasThought;
    const rest = this.pass(this.isThinking, this.held);
    this.held = '';
    this.opening ??= 'text';
    if (!hasOnlyThought || !isWhole) return rest;
    this.opening = 'text';
    return [...rest, ...this.pass(false, this.thought)];
  }

  private findTag(): { name: string; index: number } | null {
    const last = (this.isThinking ? this.thought : this.said).slice(-1);
    const found = TAG.exec(last + this.held);
    return found && { name: found[0], index: found.index - last.length };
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
