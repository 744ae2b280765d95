/*
 * Reads a raw call into the facts that the card and its row show, free of any wording.
 * getToolCallFacts is the way in: it works out the category and the output record once, passes
 * them to the small readers below and remembers the result for that part. A fact that is absent
 * comes back as null or an empty string, so the drawing code can test it directly.
 */
import { isRecord, type JsonRecord, parseRecord, recordOf, textOf } from '../../../shared/api/json_record';
import type { RendererTarget } from '../../../shared/api/window_records';
import type { ToolCategory } from '../../messages/known_tools/tool_families';
import {
  isActionToolCall,
  isBrowserScreenshotCall,
  isBuiltInBrowserActionCall,
  toolCategory,
} from '../../messages/names/tool_categories';
import type { ToolUiPart } from '../../messages/tools/tool_ui_part';
import { resolveResourceUri } from '../../resources/tool_resources';
import { type CallExecution, isBusyCall, outputRecordOf, readCallExecution } from './call_execution';

type CardStatus = 'error' | 'running' | 'canceled' | 'success';

/** The facts that a card shows around its summary, in no language. */
interface ToolCallFacts {
  category: ToolCategory;
  status: CardStatus;
  execution: CallExecution;
  /** The address of what the call made; may be empty. */
  producedUri: string;
  attribution: Attribution | null;
  verdict: Verdict | null;
  drivesBuiltInBrowser: boolean;
  goal: RendererTarget | null;
}

export interface Attribution {
  /**
   * May be empty when the record names no provider; the row then shows no badge.
   */
  providerKey: string;
  isChosenByAgent: boolean;
}

export type Verdict = 'accepted' | 'held' | 'discarded';

/** A part never changes, so its facts are read once, however often its card comes and goes. */
const knownFacts = new WeakMap<ToolUiPart, ToolCallFacts>();

/**
 * The memory goes by object identity, so a changed call has to arrive as a new part. Being weak,
 * it does not keep a part alive.
 */
export function getToolCallFacts(part: ToolUiPart): ToolCallFacts {
  const known = knownFacts.get(part);
  if (known) return known;
  const category = toolCategory(part.type);
  // Shared by the execution and the goal, so the output is not read twice at this level.
  const output = outputRecordOf(part.output);
  const facts: ToolCallFacts = {
    category,
    status: statusOf(part),
    execution: readCallExecution(part, output),
    producedUri: producedUri(part, category),
    attribution: readAttribution(part.servingCapability),
    verdict: verdicts.get(part.verdict?.toLowerCase() ?? '') ?? null,
    drivesBuiltInBrowser: isBuiltInBrowserActionCall(part),
    goal: readGoal(part.type, output),
  };
  knownFacts.set(part, facts);
  return facts;
}

/**
 * The order decides: an error wins over a busy execution, and a busy execution wins over a
 * canceled state. Whatever is left counts as success.
 */
function statusOf(part: ToolUiPart): CardStatus {
  if (part.state === 'output-error') return 'error';
  if (isBusyCall(part)) return 'running';
  return part.state === 'canceled' ? 'canceled' : 'success';
}

function producedUri(part: ToolUiPart, category: ToolCategory): string {
  // Calls that are still running, failed or canceled have no product to show.
  if (part.state !== 'output-available') return '';
  const isScreenshot = isBrowserScreenshotCall(part);
  if (!isScreenshot && !isActionToolCall(part.type, part.input, category)) return '';
  // A screenshot is looked up as an `image`, whatever the category of its tool.
  return resolveResourceUri(part.output, part.input, isScreenshot ? 'image' : category) ?? '';
}

/** The daemon tells it as a record, or as the JSON text of one. */
function readAttribution(capability: unknown): Attribution | null {
  // Text that does not hold a record ends up as null, the same as no capability at all.
  const record = typeof capability === 'string' ? parseRecord(capability) : capability;
  if (!isRecord(record)) return null;
  return {
    providerKey: textOf(record, 'accountAlias', 'servingProvider'),
    isChosenByAgent: record.source === 'agent_specified',
  };
}

/**
 * Keys are in lower case because the lookup lowers the word first: `HELD` gives `held`. Any other
 * word gives null and so no badge.
 */
const verdicts: ReadonlyMap<string, Verdict> = new Map([
  ['accept', 'accepted'],
  ['accepted', 'accepted'],
  ['hold', 'held'],
  ['held', 'held'],
  ['discard', 'discarded'],
  ['discarded', 'discarded'],
]);

const GOAL_TOOL = /^(?:tool-)?(?:.*[/:])?goal\.(?:create|plan\.submit|plan\.decide|update|task\.mutate)$/i;

/** The goal that a goal tool answers with, as the preview takes it. */
function readGoal(type: string, output: JsonRecord): RendererTarget | null {
  if (!GOAL_TOOL.test(type.trim())) return null;
  // Looks in the output itself, then under `data`, then under `value`; an empty goal record is
  // passed over in favour of the next.
  const goal = [output, output.data, output.value]
    .map((holder) => outputRecordOf(outputRecordOf(holder).goal))
    .find((record) => Object.keys(record).length > 0);
  const read = (...names: string[]) => textOf(recordOf(goal), ...names).trim();
  const entityId = read('id', 'goalId');
  // Also the way out when no goal was found, as reading from an empty record gives no id.
  if (!entityId) return null;
  const scopeId = read('scopeId', 'projectId');
  const title = read('title');
  // Spreading an empty string adds nothing, so a missing scope or title leaves its keys out
  // instead of setting them empty.
  return {
    entityType: 'goal',
    entityId,
    ...(scopeId && { scopeId, teamId: scopeId, projectId: scopeId }),
    ...(title && { title }),
  };
}
