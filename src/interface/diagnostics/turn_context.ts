/*
 * Turns the daemon's untyped answer into a snapshot whose members are all present, with null, an
 * empty text or an empty list where the answer has nothing usable. Message contents, tool
 * arguments, parameter schemas and option values pass through redaction on the way, so what reads
 * the snapshot need not do it again. A second step sorts the messages into three groups by role
 * for display.
 */
import { isRecord, type JsonRecord, recordOf, recordsOf } from '../../shared/api/json_record';
import { finiteOrNull, textOrNull } from '../../shared/api/json_value';
import { redactNamedValue, redactSecrets } from '../stores/secret_redaction';

interface TurnContextToolCall {
  id: string | null;
  name: string;
  argumentsJson: string;
}

export interface TurnContextMessage {
  /**
   * The daemon's id or, without one, role and position, as in `user-2`. The view also builds the
   * keys of expanded texts from it.
   */
  key: string;
  role: string;
  content: string;
  toolName: string | null;
  toolCallId: string | null;
  toolCalls: TurnContextToolCall[];
}

interface TurnContextToolSchema {
  name: string;
  description: string;
  parametersJsonSchema: string;
}

interface TurnContextOption {
  label: string;
  value: string;
}

/** The request that the daemon last sent to a model for a session, without its credentials. */
export interface TurnContextSnapshot {
  sessionId: string | null;
  turnId: string | null;
  /**
   * 0 is a real step; null means that the answer had no finite number.
   */
  stepIndex: number | null;
  turnStatus: string | null;
  providerName: string | null;
  modelId: string | null;
  protocol: string | null;
  /**
   * Kept as the daemon wrote it and not checked to be a date.
   */
  capturedAt: string | null;
  /** The daemon left out what exceeded its limit. */
  truncated: boolean;
  messages: TurnContextMessage[];
  toolSchemas: TurnContextToolSchema[];
  options: TurnContextOption[];
}

/** The first of the members that is a text, even an empty one. */
function firstText(record: JsonRecord, ...names: string[]): string | null {
  // Tested against null rather than for truth, so an empty `arguments` wins over a filled
  // `argumentsJson`, while an object in `arguments` is passed over.
  for (const name of names) {
    const text = textOrNull(record[name]);
    if (text !== null) return text;
  }
  return null;
}

/**
 * `position` must be the index in the daemon's own list, since it becomes part of the key when the
 * message has no id.
 */
function normalizeMessage(message: JsonRecord, position: number): TurnContextMessage {
  const role = textOrNull(message.role) ?? '';
  return {
    key: textOrNull(message.id) ?? `${role}-${position}`,
    role,
    content: redactSecrets(textOrNull(message.content) ?? ''),
    toolName: textOrNull(message.name),
    toolCallId: textOrNull(message.toolCallId),
    toolCalls: recordsOf(message.toolCalls).map((call) => ({
      id: firstText(call, 'id', 'callId'),
      name: firstText(call, 'name', 'toolName') ?? '',
      argumentsJson: redactSecrets(firstText(call, 'arguments', 'argumentsJson') ?? ''),
    })),
  };
}

function normalizeOptions(options: unknown): TurnContextOption[] {
  // Values that are not texts are shown as JSON, so 0.5 becomes `0.5`. The label goes along to the
  // redaction because a short secret can be recognised by its name alone.
  return Object.entries(recordOf(options))
    .filter(([, value]) => value !== undefined && value !== null)
    .map(([label, value]) => ({
      label,
      value: redactNamedValue(label, typeof value === 'string' ? value : JSON.stringify(value)),
    }));
}

export function normalizeTurnContext(answer: unknown): TurnContextSnapshot | null {
  if (!isRecord(answer)) return null;
  const model = recordOf(answer.model);
  // Left unfiltered so that the index below still counts entries that are not records; filtering
  // first would turn `user-2` into `user-1` when one of the two entries before it is broken.
  const messages: unknown[] = Array.isArray(answer.messages) ? answer.messages : [];
  return {
    sessionId: textOrNull(answer.sessionId),
    turnId: textOrNull(answer.turnId),
    stepIndex: finiteOrNull(answer.stepIndex),
    turnStatus: textOrNull(answer.status),
    providerName: textOrNull(model.providerInstanceId),
    modelId: textOrNull(model.modelId),
    protocol: textOrNull(model.protocol),
    capturedAt: textOrNull(answer.capturedAt),
    truncated: answer.truncated === true,
    messages: messages.flatMap((message, position) =>
      isRecord(message) ? [normalizeMessage(message, position)] : [],
    ),
    toolSchemas: recordsOf(answer.tools).map((tool) => ({
      name: textOrNull(tool.name) ?? '',
      description: textOrNull(tool.description) ?? '',
      parametersJsonSchema: redactSecrets(textOrNull(tool.parametersJsonSchema) ?? ''),
    })),
    options: normalizeOptions(answer.options),
  };
}

interface TurnMessageGroups {
  instructions: TurnContextMessage[];
  conversation: TurnContextMessage[];
  toolResults: TurnContextMessage[];
}

function groupOf(role: string): keyof TurnMessageGroups {
  // The snapshot keeps the role as it was spelled, so case is ignored here. An unknown or empty
  // role falls to the conversation, and no message is lost.
  switch (role.toLowerCase()) {
    case 'system':
    case 'developer':
      return 'instructions';
    case 'tool':
      return 'toolResults';
    default:
      return 'conversation';
  }
}

export function groupTurnMessages(messages: readonly TurnContextMessage[]): TurnMessageGroups {
  const groups: TurnMessageGroups = { instructions: [], conversation: [], toolResults: [] };
  // Order within a group stays that of the request, and the groups hold the same message objects,
  // not copies.
  for (const message of messages) groups[groupOf(message.role)].push(message);
  return groups;
}
