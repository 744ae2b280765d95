/*
 * Reads the call of a messaging or connector tool into one flat view, or answers null for a tool
 * that it doesn't know. The name picks a family and a kind from two tables, and the output is
 * freed of its wrappers. Fields such as the connector and the target are then sought in the output
 * before the input, so what the tool reported wins over what was asked. The kind decides which
 * content is described at the end.
 */
import { isRecord, type JsonRecord, parseRecord, recordOf } from '../../../shared/api/json_record';
import { finiteOrNull } from '../../../shared/api/json_value';
import { parseExecutionResultEnvelope, readText } from '../executions/execution_records';

/** A call of a messaging or connector tool, in the words of a conversation. */
export interface ChannelTurnView {
  /** Without its namespace. */
  tool: string;
  family: 'zuli' | 'connector';
  kind: 'read' | 'config' | 'reply';
  connectorId: string | null;
  connectorName: string | null;
  /** The text that was sent. */
  content: string;
  /** How many messages were read, or connectors were found. */
  messageCount: number;
  latestContent: string;
  latestDirection: 'inbound' | 'outbound' | null;
  target: string | null;
  failed: boolean;
}

interface ChannelToolCall {
  name?: string;
  argumentsJson?: string;
  input?: unknown;
  output?: unknown;
  state?: string;
  isError?: boolean;
}

const coreNamespace = /^@tessarin[./]core[/:]/;
const messagingNamespace = /^@(?:dravent|brq)[./]zuli[/:]/;

type ToolKind = Pick<ChannelTurnView, 'family' | 'kind'>;

const messagingTools: ReadonlyMap<string, ToolKind> = new Map([
  ['message.send', { family: 'zuli', kind: 'reply' }],
  ['chat.list', { family: 'zuli', kind: 'read' }],
  ['chat.history', { family: 'zuli', kind: 'read' }],
]);
const connectorTools: ReadonlyMap<string, ToolKind> = new Map([
  ['connector.read', { family: 'connector', kind: 'config' }],
  ['connector.attach_stream', { family: 'connector', kind: 'reply' }],
]);

export function parseChannelToolCall(call: ChannelToolCall): ChannelTurnView | null {
  const name = call.name?.trim().toLowerCase() ?? '';
  const tool = name.replace(coreNamespace, '').replace(messagingNamespace, '');
  // Only a name that starts with the messaging namespace is looked up among the messaging tools. A
  // bare chat.list is sought among the connector tools and gives null, and so does connector.read
  // under the messaging namespace.
  const toolKind = (messagingNamespace.test(name) ? messagingTools : connectorTools).get(tool);
  if (!toolKind) return null;

  const output = readOutput(call.output);
  // The arguments' JSON is only parsed when the input is no record; if that fails too, the call is
  // read as one without arguments.
  const input = isRecord(call.input) ? call.input : (parseRecord(call.argumentsJson ?? '') ?? {});
  const connector = recordOf(output.connector);
  const message = recordOf(output.message);
  const connectorId =
    readText(output, 'connectorId') ||
    readText(connector, 'id', 'connectorId') ||
    readText(input, 'connectorId');
  // The spread of describeContent has to stay last: the empty content, count and direction above
  // it are defaults, and each kind overrides only its own.
  return {
    tool,
    ...toolKind,
    connectorId: connectorId || null,
    connectorName: readText(connector, 'name') || readText(output, 'connectorName') || null,
    content: '',
    messageCount: 0,
    latestContent: '',
    latestDirection: null,
    target:
      readText(output, 'target', 'chatId', 'chat_id') ||
      readText(message, 'chatId', 'target') ||
      readText(input, 'target', 'chatId', 'chat_id') ||
      null,
    failed: call.isError === true || call.state === 'error' || call.state === 'output-error',
    ...describeContent(toolKind.kind, output, input, connectorId),
  };
}

function describeContent(
  kind: ChannelTurnView['kind'],
  output: JsonRecord,
  input: JsonRecord,
  connectorId: string,
): Partial<ChannelTurnView> {
  switch (kind) {
    case 'read': {
      const entries = listOf(output, 'messages', 'chats', 'sessions', 'items');
      const latest = latestOf(entries);
      const { direction } = latest;
      return {
        messageCount: entries.length,
        latestContent: readText(latest, 'content', 'text', 'title', 'name'),
        latestDirection: direction === 'inbound' || direction === 'outbound' ? direction : null,
      };
    }
    case 'config':
      return {
        messageCount:
          connectorId || isRecord(output.connector) ? 1 : listOf(output, 'connectors', 'items').length,
      };
    case 'reply':
      return {
        content:
          readText(recordOf(output.message), 'content') ||
          readText(output, 'content', 'text', 'summary') ||
          readText(input, 'content', 'text'),
      };
  }
}

function listOf(record: JsonRecord, ...names: string[]): unknown[] {
  // The first name that holds an array wins, even an empty one, so empty messages hide filled
  // chats.
  return names.map((name) => record[name]).find(Array.isArray) ?? [];
}

function latestOf(entries: readonly unknown[]): JsonRecord {
  // An entry without a finite time counts as 0, and a tie goes to the later entry. Without times
  // the last entry is thus the latest; with times 2 and none, the first one is. Entries that are
  // no records are passed over here, though they count as messages.
  const timeOf = (entry: JsonRecord) => finiteOrNull(entry.createdAtUnixMs) ?? 0;
  return entries
    .filter(isRecord)
    .reduce<JsonRecord>((latest, entry) => (timeOf(entry) >= timeOf(latest) ? entry : latest), {});
}

/** Tools wrap what they found in up to three layers. */
function readOutput(value: unknown): JsonRecord {
  const output = recordOf(typeof value === 'string' ? parseRecord(value) : value);
  const data = parseExecutionResultEnvelope(output)?.data;
  let record = isRecord(data) ? data : output;
  // Unwrapping stops at the first record that looks like a channel's output, so its own members
  // aren't mistaken for a wrapper. For { output: { data: { messages } } } that takes two steps.
  for (let layer = 0; layer < 3 && !isChannelOutput(record); layer += 1) {
    const inner = [record.output, record.data, record.result].find(isRecord);
    if (!inner) break;
    record = inner;
  }
  return record;
}

/**
 * Lists named sessions or items don't end the unwrapping, but they are still read when no record
 * lies further in.
 */
const isChannelOutput = (record: JsonRecord): boolean =>
  [record.messages, record.connectors, record.chats].some(Array.isArray) ||
  [record.connector, record.message].some(isRecord) ||
  readText(record, 'content') !== '';
