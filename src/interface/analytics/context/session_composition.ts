/*
 * Estimates from the stored messages how a session's context divides into system prompt, names and
 * arguments of tool calls, tool results and rounds of conversation. measureMessageTools merges the
 * several places where a message can mention a tool call, keyed by call id, and toolsOf remembers
 * the outcome for each message object. estimateSessionComposition then sums the results by label
 * and the spoken text by turn. The order in which the sources are read matters, since later ones
 * skip or correct what earlier ones have counted.
 */
import { type JsonRecord, parseRecord, recordOf, recordsOf, textOf } from '../../../shared/api/json_record';
import type { ContextItem } from '../../../shared/api/usage_records';
import { sum } from '../../../shared/sum';
import { TOOL_RESULT } from './context_items';
import type { PartNames } from './context_texts';
import { contextToolKey, contextToolLabel } from './context_tools';

const CHARACTERS_PER_TOKEN = 3.2;
/**
 * Longer metadata isn't parsed; such a message goes by its toolCalls, its own content and its
 * orderedParts.
 */
const LONGEST_METADATA = 524_288;

/** A rough count; what isn't a text counts by its JSON form. */
export function estimateTokens(value: unknown): number {
  const text = typeof value === 'string' ? value : value == null ? '' : JSON.stringify(value);
  return Math.round(text.length / CHARACTERS_PER_TOKEN);
}

interface MeasuredCall {
  name: string;
  schemaTokens: number;
  resultTokens: number;
}

const nameOf = (call: JsonRecord): string => textOf(call, 'name', 'toolName', 'tool_name');

/** The tool calls that one stored message tells of, by their ids: each source knows some of them. */
function measureMessageTools(message: JsonRecord): MeasuredCall[] {
  const calls = new Map<string, MeasuredCall>();
  // Finds or creates the entry for an id. The first name that isn't empty stays, so later sources
  // only fill a gap.
  function callOf(id: string, name: string): MeasuredCall {
    const call = calls.get(id) ?? { name, schemaTokens: 0, resultTokens: 0 };
    call.name ||= name;
    calls.set(id, call);
    return call;
  }

  const metadataText = textOf(message, 'metadataJson');
  const metadata = metadataText.length <= LONGEST_METADATA ? recordOf(parseRecord(metadataText)) : {};
  const replay = [
    metadata._modelReplayMessages,
    metadata.modelReplayMessages,
    metadata._model_replay_messages,
  ].find(Array.isArray);
  // Numbers the calls that have no id, so that each becomes an entry of its own instead of merging
  // with the others.
  let unnamed = 0;
  for (const replayed of recordsOf(replay)) {
    for (const listed of recordsOf(replayed.toolCalls ?? replayed.tool_calls)) {
      const id = textOf(listed, 'id', 'toolCallId', 'tool_call_id') || `call_${unnamed++}`;
      const name = nameOf(listed);
      callOf(id, name).schemaTokens +=
        estimateTokens(name) +
        estimateTokens(listed.arguments ?? listed.argumentsJson ?? listed.arguments_json);
    }
    if (replayed.role === 'tool') {
      const id = textOf(replayed, 'toolCallId', 'tool_call_id') || `tool_${unnamed++}`;
      callOf(id, nameOf(replayed)).resultTokens += estimateTokens(replayed.content);
    }
  }
  for (const listed of recordsOf(message.toolCalls)) {
    const id = textOf(listed, 'callId') || `msg_${calls.size}`;
    // The name and arguments of a known id, from the replay for instance, have been counted
    // already.
    if (calls.has(id)) continue;
    const name = textOf(listed, 'toolName');
    callOf(id, name).schemaTokens += estimateTokens(name) + estimateTokens(listed.argumentsJson);
  }
  // A replay can hold tool messages itself, so the message's own content counts only where there
  // is none.
  if (!replay && message.role === 'tool') {
    const id = textOf(message, 'toolCallId') || `tool_${calls.size}`;
    callOf(id, contextToolKey(textOf(message, 'toolName'))).resultTokens += estimateTokens(message.content);
  }
  for (const diagnostic of recordsOf(metadata.toolDiagnostics)) {
    const id = textOf(diagnostic, 'toolCallId', 'tool_call_id') || `diag_${calls.size}`;
    const size = estimateTokens(diagnostic.output) + estimateTokens(textOf(diagnostic, 'error'));
    const known = calls.get(id);
    // Both sizes are of the same result, so the larger one counts: 80 from the replay and 100 here
    // make 100, not 180.
    if (known) known.resultTokens = Math.max(known.resultTokens, size);
    else {
      const call = callOf(id, textOf(diagnostic, 'toolName', 'name'));
      call.schemaTokens += estimateTokens(diagnostic.arguments);
      call.resultTokens += size;
    }
  }
  // The parts as they are shown tell the same once more, or are all there is.
  for (const part of recordsOf(message.orderedParts)) {
    const id = textOf(part, 'callId');
    if (part.type !== 'tool' || calls.has(id)) continue;
    const call = callOf(id, nameOf(part));
    call.schemaTokens += estimateTokens(call.name) + estimateTokens(part.argumentsJson);
    call.resultTokens += estimateTokens(part.resultText);
  }
  return [...calls.values()];
}

/** Metadata can be long, and a history that is kept is asked for again at every refresh. */
const measures = new WeakMap<JsonRecord, MeasuredCall[]>();

function toolsOf(message: JsonRecord): MeasuredCall[] {
  // The key is the object itself: a message changed in place keeps its old measure, while a new
  // object is measured afresh.
  const measured = measures.get(message) ?? measureMessageTools(message);
  measures.set(message, measured);
  return measured;
}

/** The parts of a session's context, as far as its stored messages tell. */
export function estimateSessionComposition(messages: readonly JsonRecord[], texts: PartNames): ContextItem[] {
  const spokenTokens = ({ content, thinking }: JsonRecord) =>
    estimateTokens(content) + estimateTokens(thinking);
  const systemTokens = sum(messages.filter(({ role }) => role === 'system').map(spokenTokens));

  const calls = messages.flatMap(toolsOf);
  const schemaTokens = sum(calls.map((call) => call.schemaTokens));
  const results = new Map<string, number>();
  for (const { name, resultTokens } of calls) {
    if (resultTokens === 0) continue;
    const label = contextToolLabel(name) || name || texts.unknownTool;
    // Results are joined by label, so ids that are spelled differently but read the same add up to
    // one item.
    results.set(label, (results.get(label) ?? 0) + resultTokens);
  }
  const toolTokens = schemaTokens + sum([...results.values()]);

  const rounds = new Map<unknown, number>();
  for (const message of messages) {
    if (message.role !== 'user' && message.role !== 'assistant') continue;
    // Messages without a turnId share one round. A Map keeps the order of insertion, so a round's
    // number follows from its first message.
    const turnId = message.turnId ?? '';
    rounds.set(turnId, (rounds.get(turnId) ?? 0) + spokenTokens(message));
  }
  // The tools item is the sum of the schema and result items after it, so whoever adds up this
  // list must take either the block or its parts.
  const items: ContextItem[] = [
    { key: 'system', label: texts.systemPrompt, tokens: systemTokens },
    { key: 'tools', label: texts.blocks.tools, tokens: toolTokens },
    ...(schemaTokens > 0 ? [{ key: 'tool-schema', label: texts.toolSchema, tokens: schemaTokens }] : []),
    ...[...results]
      .sort(([, left], [, right]) => right - left)
      .map(([label, tokens]) => ({ key: TOOL_RESULT + label, label, tokens })),
    ...[...rounds.values()].map((tokens, index) => ({
      key: `conversation:${index + 1}`,
      label: texts.round(index + 1),
      tokens,
    })),
  ];
  // The tools enter once, as a block. With tool parts in the list, the shares of all items
  // therefore add up to more than 1.
  const whole = systemTokens + toolTokens + sum([...rounds.values()]);
  return items.map((item) => ({ ...item, shareRate: whole > 0 ? item.tokens / whole : 0 }));
}
