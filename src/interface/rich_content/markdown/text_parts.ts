import { countLines, LINES_AT_ONCE } from './block_splitter';

/** Blocks that are drawn together, from `start` up to `end`. */
interface TextPart {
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
