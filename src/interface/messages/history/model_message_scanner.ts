/*
 * Finds tool calls and their results in the JSON text of model messages by searching for keys.
 * `scanModelMessageTools` cuts the text at each `role` and hands the piece to `scanResult` or
 * `scanCalls`. `serializeModelMessages` writes messages that are already objects as such a text,
 * so that both sources take the same path. The scan depends on order: a role has to come before
 * the other fields of its message, and a call's id before its name and arguments.
 */
import { isRecord, type JsonRecord, recordsOf } from '../../../shared/api/json_record';
import { textOrJson, textOrNull } from '../../../shared/api/json_value';
import { scanJsonStringField } from './json_scanner';
import { truncateToolText } from './tool_results';

interface ScannedCall {
  callId: string;
  name: string;
  argumentsJson: string;
}

export interface ScannedModelTools {
  calls: ScannedCall[];
  /** By call id. */
  results: Map<string, string>;
}

/**
 * The tool calls and results among the model's messages in a JSON text. The text may be a whole transcript of
 * many megabytes, so it is searched for its keys instead of being parsed.
 */
export function scanModelMessageTools(json: string): ScannedModelTools {
  const tools: ScannedModelTools = { calls: [], results: new Map() };
  let start = 0;
  while (start >= 0) {
    const role = scanJsonStringField(json, 'role', start);
    // A role whose value is no text ends the scan just as a missing one does.
    if (!role) break;
    const next = json.indexOf('"role"', role.end);
    // The piece runs from this role to the next one, and the first piece also takes in what stands
    // before its role. Keys in JSON that is embedded as a string have escaped quotes and do not
    // match.
    const message = json.slice(start, next < 0 ? json.length : next);
    if (role.value === 'tool') scanResult(message, tools.results);
    if (role.value === 'assistant') tools.calls.push(...scanCalls(message));
    start = next;
  }
  return tools;
}

function scanResult(message: string, results: Map<string, string>): void {
  const callId = scanJsonStringField(message, 'toolCallId') ?? scanJsonStringField(message, 'tool_call_id');
  const content = scanJsonStringField(message, 'content');
  // A result needs both an id and a content that is text. A later result for the same call
  // replaces the earlier one.
  if (callId && content) results.set(callId.value, truncateToolText(content.value, callId.value).text);
}

function scanCalls(message: string): ScannedCall[] {
  const calls: ScannedCall[] = [];
  // The search for ids starts at the list, so an id of the message itself that stands before it is
  // not taken for a call's.
  const listStart = [message.indexOf('"toolCalls"'), message.indexOf('"tool_calls"')].find((at) => at >= 0);
  let id = listStart === undefined ? undefined : scanJsonStringField(message, 'id', listStart);
  while (id) {
    const next = message.indexOf('"id"', id.end);
    // What lies between this id and the next is read as one call, which keeps a call with missing
    // fields from borrowing those of its neighbour.
    const fields = message.slice(id.end, next < 0 ? message.length : next);
    const name = scanJsonStringField(fields, 'name');
    const callArguments = name && scanJsonStringField(fields, 'arguments', name.end);
    // Empty arguments are accepted, since the scanned field is still an object; arguments that are
    // not a text leave the call out.
    if (name && callArguments) {
      const { text: argumentsJson } = truncateToolText(callArguments.value, id.value);
      calls.push({ callId: id.value, name: name.value || 'tool', argumentsJson });
    }
    id = next < 0 ? undefined : scanJsonStringField(message, 'id', next);
  }
  return calls;
}

/** Model messages as the JSON text that `scanModelMessageTools` reads; empty when there are none. */
export function serializeModelMessages(messages: unknown): string {
  const serialized = recordsOf(messages).flatMap((message) => {
    const { role, content } = message;
    // The scan finds messages by their role, so one without it could not be told from the message
    // before.
    if (typeof role !== 'string' || role === '') return [];
    const calls = Array.isArray(message.toolCalls) ? message.toolCalls : message.tool_calls;
    // The order of the keys matters here, with `role` first for the scan. Fields that are
    // undefined vanish in `JSON.stringify`, while a tool's content falls back to an empty text so
    // that its result is still found.
    return {
      role,
      content: role === 'tool' ? (textOrJson(content) ?? '') : textOrNull(content) || undefined,
      toolCalls: Array.isArray(calls) ? calls.filter(isRecord).flatMap(serializeCall) : undefined,
      toolCallId: textOrNull(message.toolCallId) || textOrNull(message.tool_call_id) || undefined,
    };
  });
  return serialized.length > 0 ? JSON.stringify(serialized) : '';
}

function serializeCall(call: JsonRecord): object[] {
  const id = textOrNull(call.id) || textOrNull(call.callId) || textOrNull(call.toolCallId);
  const name = textOrNull(call.name) || textOrNull(call.toolName);
  // The empty list makes `flatMap` drop a call that has no id or no name.
  if (!id || !name) return [];
  // `id`, `name` and `arguments` stand in the order in which `scanCalls` looks for them, and the
  // arguments are given as text because it reads nothing else.
  return [{ id, name, arguments: textOrJson(call.arguments ?? call.argumentsJson) ?? '' }];
}
