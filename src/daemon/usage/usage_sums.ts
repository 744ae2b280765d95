import { MINUTE_MS } from '../../shared/durations';
import { contextSources, type ModelCall, type ToolUse } from './model_call';

/** Every time zone begins its days with one of these. */
const STRETCH_MS = 15 * MINUTE_MS;

const callNumbers = ['requestCount', 'inputTokens', 'outputTokens', 'thinkingTokens', 'durationMs'] as const;
const cacheNumbers = ['requestCount', 'inputTokens', 'readTokens', 'creationTokens'] as const;
const contextNumbers = ['requestCount', ...contextSources] as const;
const toolNumbers = [
  'callCount',
  'successCount',
  'errorCount',
  'asyncCount',
  'durationMs',
  'argumentTokens',
  'resultTokens',
  'resultBytes',
] as const;

type Numbers<Names extends readonly string[]> = Record<Names[number], number>;

/** The uses of one tool; those that went on in the background are `asyncCount`. */
export interface ToolSum extends Numbers<typeof toolNumbers> {
  toolName: string;
}

type Kind = Pick<ModelCall, 'providerName' | 'modelId' | 'agentId' | 'category' | 'outcome'>;

/** One call of a model, or all of a quarter of an hour that are of the same kind. */
export interface UsageSum extends Kind, Numbers<typeof callNumbers> {
  /** Of several calls the middle of their quarter of an hour. */
  timestampUnixMs: number;
  /** Of the calls whose service told of its cache. */
  cache?: Numbers<typeof cacheNumbers>;
  /** Of the calls of which it is known what their input was made of. */
  context?: Numbers<typeof contextNumbers>;
  tools: readonly ToolSum[];
}

export function groupBy<Item>(items: readonly Item[], keyOf: (item: Item) => string): [string, Item[]][] {
  const groups = new Map<string, Item[]>();
  for (const item of items) {
    const group = groups.get(keyOf(item));
    if (group) group.push(item);
    else groups.set(keyOf(item), [item]);
  }
  return [...groups];
}

const sumOfUse = (use: ToolUse): ToolSum => ({
  toolName: use.toolName,
  callCount: 1,
  successCount: use.status === 'success' ? 1 : 0,
  errorCount: use.status === 'error' ? 1 : 0,
  asyncCount: use.isAsync ? 1 : 0,
  durationMs: use.durationMs,
  argumentTokens: use.argumentTokens ?? 0,
  resultTokens: use.resultTokens ?? 0,
  resultBytes: use.resultBytes ?? 0,
});

const kindOf = ({ providerName, modelId, agentId, category, outcome }: Kind): Kind => ({
  providerName,
  modelId,
  agentId,
  category,
  outcome,
});

/** Written out member by member: it is made for thousands of calls at once. */
export const sumOfCall = (call: ModelCall): UsageSum => ({
  providerName: call.providerName,
  modelId: call.modelId,
  agentId: call.agentId,
  category: call.category,
  outcome: call.outcome,
  timestampUnixMs: call.timestampUnixMs,
  requestCount: 1,
  inputTokens: call.inputTokens,
  outputTokens: call.outputTokens,
  thinkingTokens: call.thinkingTokens,
  durationMs: call.durationMs,
  cache:
    call.cacheReadTokens === undefined
      ? undefined
      : {
          requestCount: 1,
          inputTokens: call.inputTokens,
          readTokens: call.cacheReadTokens,
          creationTokens: call.cacheCreationTokens ?? 0,
        },
  context: call.context && {
    requestCount: 1,
    system: call.context.system,
    history: call.context.history,
    tools: call.context.tools,
    reference: call.context.reference,
    currentUser: call.context.currentUser,
  },
  tools: call.tools.map(sumOfUse),
});

function addUp<Name extends string>(
  names: readonly Name[],
  [first, ...others]: readonly Record<Name, number>[],
): Record<Name, number> | undefined {
  if (!first) return undefined;
  const total = { ...first };
  for (const other of others) for (const name of names) total[name] += other[name];
  return total;
}

export const sumOfTools = (tools: readonly ToolSum[]): ToolSum[] =>
  groupBy(tools, ({ toolName }) => toolName).flatMap(([toolName, uses]) => {
    const numbers = addUp(toolNumbers, uses);
    return numbers ? { ...numbers, toolName } : [];
  });

/** The sums that stay of calls which are no longer kept one by one. */
export function sumUp(calls: readonly ModelCall[]): UsageSum[] {
  const stretchOf = ({ timestampUnixMs }: ModelCall) => Math.floor(timestampUnixMs / STRETCH_MS);
  const groups = groupBy(calls, (call) => JSON.stringify([stretchOf(call), ...Object.values(kindOf(call))]));
  return groups.flatMap(([, alike]) => {
    const sums = alike.map(sumOfCall);
    const [first, numbers] = [alike[0], addUp(callNumbers, sums)];
    if (!first || !numbers) return [];
    const cache = addUp(
      cacheNumbers,
      sums.flatMap((sum) => sum.cache ?? []),
    );
    const context = addUp(
      contextNumbers,
      sums.flatMap((sum) => sum.context ?? []),
    );
    return {
      ...numbers,
      ...kindOf(first),
      timestampUnixMs: (stretchOf(first) + 0.5) * STRETCH_MS,
      ...(cache && { cache }),
      ...(context && { context }),
      tools: sumOfTools(sums.flatMap(({ tools }) => tools)),
    };
  });
}
