import { countLines, LINES_AT_ONCE } from './block_splitter';

/** Blocks that are drawn together, from `start` up to `end`. */
interface TextPart {
  start: number;
  end: number;
  lines: number;
}

export function divideBlocks(blocks: readonly { source: string }[]): readonly TextPart[] {
  const parts: TextPart[] = [];
  for (const [start, { source }] of blocks.entries()) {
    const last = parts.at(-1);
    const lines = countLines(source);
    if (!last || last.lines >= LINES_AT_ONCE) parts.push({ start, end: start + 1, lines });
    else Object.assign(last, { end: start + 1, lines: last.lines + lines });
  }
  return parts;
}
