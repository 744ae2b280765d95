import { LINES_AT_ONCE } from './block_splitter';

/** Rows of something long that are drawn together, from `start` up to `end`: blocks of a text, entries of a list. */
export interface TextPart {
  start: number;
  end: number;
  lines: number;
}

export const joinParts = ({ start, lines }: TextPart, next: TextPart): TextPart => ({
  start,
  end: next.end,
  lines: lines + next.lines,
});

/** Each part fills most of a window. */
function divideRows(from: number, to: number, countLines: (row: number) => number): readonly TextPart[] {
  const parts: TextPart[] = [];
  for (let start = from; start < to; start += 1) {
    const last = parts.at(-1);
    const row = { start, end: start + 1, lines: countLines(start) };
    if (!last || last.lines >= LINES_AT_ONCE) parts.push(row);
    else parts[parts.length - 1] = joinParts(last, row);
  }
  const [before, last] = parts.slice(-2);
  const isShort = before && last && last.lines < LINES_AT_ONCE / 2;
  return isShort ? [...parts.slice(0, -2), joinParts(before, last)] : parts;
}

/**
 * The parts of something that grows. What came at once, such as the rest of an answer that has ended, is a stretch that
 * is drawn part by part; what is written bit by bit belongs to the last part.
 */
export class GrowingParts {
  #stretches: readonly (readonly TextPart[])[] = [];
  #end = 0;

  divide(rowCount: number, countLines: (row: number) => number): readonly (readonly TextPart[])[] {
    const added = divideRows(this.#end, rowCount, countLines);
    if (added.length === 0) return this.#stretches;
    this.#end = rowCount;
    const latest = this.#stretches.at(-1);
    const last = latest?.at(-1);
    this.#stretches =
      latest && last && added.length <= 2
        ? [...this.#stretches.slice(0, -1), [...latest.slice(0, -1), { ...last, end: this.#end }]]
        : [...this.#stretches, added];
    return this.#stretches;
  }
}
