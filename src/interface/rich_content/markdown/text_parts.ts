import { countLines, LINES_AT_ONCE } from './block_splitter';

/** Blocks that are drawn together, from `start` up to `end`. */
export interface TextPart {
  start: number;
  end: number;
  lines: number;
}

const joinParts = ({ start, lines }: TextPart, next: TextPart): TextPart => ({
  start,
  end: next.end,
  lines: lines + next.lines,
});

/** Each part fills most of a window. */
export function divideBlocks(blocks: readonly { source: string }[]): readonly TextPart[] {
  const parts: TextPart[] = [];
  for (const [start, { source }] of blocks.entries()) {
    const last = parts.at(-1);
    const lines = countLines(source);
    if (!last || last.lines >= LINES_AT_ONCE) parts.push({ start, end: start + 1, lines });
    else parts[parts.length - 1] = joinParts(last, { start, end: start + 1, lines });
  }
  const [before, last] = parts.slice(-2);
  const isShort = before && last && last.lines < LINES_AT_ONCE / 2;
  return isShort ? [...parts.slice(0, -2), joinParts(before, last)] : parts;
}

/**
 * The parts of a text that grows. What came at once, such as the rest of an answer that has ended, is a stretch that is
 * drawn part by part; what is written bit by bit belongs to the last part.
 */
export class GrowingParts {
  #stretches: readonly (readonly TextPart[])[] = [];
  #end = 0;

  divide(blocks: readonly { source: string }[]): readonly (readonly TextPart[])[] {
    const known = this.#end;
    if (blocks.length <= known) return this.#stretches;
    this.#end = blocks.length;
    const added = divideBlocks(blocks.slice(known)).map((part) => ({
      ...part,
      start: known + part.start,
      end: known + part.end,
    }));
    const latest = this.#stretches.at(-1);
    const last = latest?.at(-1);
    this.#stretches =
      latest && last && added.length <= 2
        ? [...this.#stretches.slice(0, -1), [...latest.slice(0, -1), { ...last, end: this.#end }]]
        : [...this.#stretches, added];
    return this.#stretches;
  }
}
