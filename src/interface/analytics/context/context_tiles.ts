/*
 * Turns the items of a context into treemap tiles, each with its tokens, its share of the whole
 * and a place in percent. buildContextTiles first settles where the tools' figures come from:
 * detailed parts among the items, the single tools block, or the usage rows per tool. It then
 * scales a session's estimates to the known input, adds the free room and hands all of it to the
 * treemap layout. The scaling has to come before the free room, which is the window less the
 * scaled use.
 */
import type { ContextItem, ToolUsageRow } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import {
  type ContextCategory,
  contextCategoryOf,
  REMAINING_KEY,
  TOOL_RESULT,
  tokensOf,
} from './context_items';
import type { PartNames } from './context_texts';
import { contextToolKey, contextToolLabel } from './context_tools';
import { insetTreemapTile, layoutContextTreemap, type Rectangle } from './treemap';

const BOX = { width: 1000, height: 240 };
const SHOWN_TOOLS = 10;

export type ContextScope = 'global' | 'session';

export interface ContextTile {
  key: string;
  label: string;
  tokens: number;
  shareRate: number;
  category: ContextCategory;
  /** In percent of the box. */
  place: Rectangle;
}

interface Source {
  id: string;
  label: string;
  tokens: number;
}

const isToolPart = (key: string): boolean => key === 'tool-schema' || key.startsWith(TOOL_RESULT);
const toSource = ({ key, label, tokens }: ContextItem): Source => ({
  id: key,
  label: label || key,
  tokens: tokensOf(tokens),
});
/**
 * The first figure that is present wins, so a resultTokens of 0 stays 0 and doesn't fall through
 * to the other two.
 */
const weightOf = ({ resultTokens, contextTokens, avgContextTokens }: ToolUsageRow): number =>
  tokensOf(resultTokens ?? contextTokens ?? avgContextTokens);
const labelOf = (toolName = ''): string => contextToolLabel(toolName) || toolName;

/** The heaviest ones by themselves, the others as one. */
function gatherSmallTools(tools: readonly Source[], texts: PartNames): Source[] {
  const sorted = tools
    .filter(({ tokens }) => tokens > 0)
    .sort((left, right) => right.tokens - left.tokens || left.label.localeCompare(right.label));
  const others = sum(sorted.slice(SHOWN_TOOLS).map(({ tokens }) => tokens));
  return [
    ...sorted.slice(0, SHOWN_TOOLS),
    ...(others > 0 ? [{ id: `${TOOL_RESULT}other`, label: texts.otherTools, tokens: others }] : []),
  ];
}

/** Rows of an old and a new id can be of one tool. */
function weighTools(byTool: readonly ToolUsageRow[]): Source[] {
  const tools = new Map<string, Source>();
  for (const row of byTool) {
    const toolName = row.toolName ?? '';
    const id = TOOL_RESULT + (contextToolKey(toolName) || toolName);
    // Rows named web_dot_search and web.search get the same id, so their weights add up, while the
    // label comes from the later row.
    const tokens = weightOf(row) + (tools.get(id)?.tokens ?? 0);
    tools.set(id, { id, label: labelOf(toolName), tokens });
  }
  return [...tools.values()];
}

/** Divides the one block of the tools by what each tool is known to have added. */
function divideTools(block: Source, byTool: readonly ToolUsageRow[], texts: PartNames): Source[] {
  const schemaWeight = sum(byTool.map(({ schemaTokens }) => tokensOf(schemaTokens)));
  const tools = weighTools(byTool);
  const weight = schemaWeight + sum(tools.map(({ tokens }) => tokens));
  // With no weight known for any tool the block stays whole, which also avoids dividing by zero
  // below.
  if (weight === 0) return [block];
  // A block of 780 tokens over weights that sum to 78 gives a scale of 10, so a tool of weight 12
  // gets 120 and the parts add up to the block again.
  const scale = block.tokens / weight;
  return [
    ...(schemaWeight > 0
      ? [{ id: 'tool-schema', label: texts.toolSchema, tokens: schemaWeight * scale }]
      : []),
    ...gatherSmallTools(tools, texts).map((tool) => ({ ...tool, tokens: tool.tokens * scale })),
  ];
}

export interface ContextTilesInput {
  items: readonly ContextItem[];
  scope: ContextScope;
  /** The tokens of the session's latest request, or of all the period's sources. */
  currentInput: number;
  contextWindow: number | undefined;
  byTool: readonly ToolUsageRow[];
  texts: PartNames;
}

/** The sources of the context as tiles, with the room that is left as one more. */
export function buildContextTiles(input: ContextTilesInput): ContextTile[] {
  const { items, scope, currentInput, contextWindow, byTool, texts } = input;
  const isDetailed = items.some(({ key, tokens }) => isToolPart(key) && tokens > 0);
  const toolBlock = items.find(({ key }) => key === 'tools');
  const toolTokens = tokensOf(toolBlock?.tokens);
  // The block and the results are held back because the branches below add either the one or the
  // other; taking both would count the tools twice.
  const sources = items.filter(({ key }) => key !== 'tools' && !key.startsWith(TOOL_RESULT)).map(toSource);
  if (isDetailed) {
    sources.push(
      ...items.filter(({ key, tokens }) => key.startsWith(TOOL_RESULT) && tokens > 0).map(toSource),
    );
  } else if (toolBlock && toolTokens > 0) {
    const block = { ...toSource(toolBlock), label: toolBlock.label || texts.blocks.tools };
    sources.push(...(scope === 'global' ? divideTools(block, byTool, texts) : [block]));
  } else if (scope === 'global') {
    sources.push(...gatherSmallTools(weighTools(byTool), texts));
  }

  // The parts of a session are estimated, its whole is known.
  const estimated = sum(sources.map(({ tokens }) => tokens));
  // Parts estimated at 40 in all against an input of 400 give a scale of 10. Without an input or
  // an estimate the parts stay as they are.
  const scale = scope === 'session' && currentInput > 0 && estimated > 0 ? currentInput / estimated : 1;
  const used = estimated * scale;
  const tiles = sources.map((source) => ({ ...source, tokens: source.tokens * scale }));
  if (contextWindow !== undefined && contextWindow > used) {
    tiles.push({ id: REMAINING_KEY, label: texts.remaining, tokens: contextWindow - used });
  }
  // With free room this equals the context window; otherwise it is just what is used, and the
  // shares are of that.
  const whole = sum(tiles.map(({ tokens }) => tokens));
  return layoutContextTreemap(tiles, BOX.width, BOX.height).map(({ entry, place }) => ({
    key: entry.id,
    label: entry.label,
    tokens: entry.tokens,
    shareRate: whole > 0 ? entry.tokens / whole : 0,
    category: contextCategoryOf(entry.id),
    place: insetTreemapTile({
      x: (place.x / BOX.width) * 100,
      y: (place.y / BOX.height) * 100,
      width: (place.width / BOX.width) * 100,
      height: (place.height / BOX.height) * 100,
    }),
  }));
}
