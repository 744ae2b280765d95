import { everyMember } from '../../../shared/api/every_member';
import type { JsonRecord } from '../../../shared/api/json_record';
import type { ExecutionTaskRecord } from '../executions/execution_records';

/** The first three are open: something is still to come. */
export type MessagePartState =
  | 'running'
  | 'streaming'
  | 'pending_approval'
  | 'approved'
  | 'denied'
  | 'success'
  | 'error'
  | 'done'
  | 'canceled';

export type ExecutionMode = 'sync' | 'async' | 'interactive';

export interface ExecutionValidation {
  status: 'passed' | 'failed' | 'pending';
  message: string | null;
}

interface PartBase {
  id: string;
  state?: MessagePartState;
}

interface Serving {
  servingProvider?: string | null;
  servingModelId?: string | null;
}

export interface TextPart extends PartBase, Serving {
  type: 'text';
  text: string;
}

export interface ThoughtPart extends PartBase, Serving {
  type: 'reasoning' | 'thinking';
  text: string;
  startedAtMs?: number;
  durationMs?: number;
}

/** The execution that a call has started. */
interface ExecutionFields {
  execId?: string;
  executionTaskId?: string;
  executionMode?: ExecutionMode | null;
  executionStatus?: string | null;
  executionProgressText?: string | null;
  executionStartedAtUnixMs?: number | null;
  executionUpdatedAtUnixMs?: number | null;
  executionPreview?: string | null;
  executionResultHandle?: string;
  executionArtifacts?: readonly string[];
  executionValidation?: ExecutionValidation | null;
}

interface ToolOutcome extends PartBase {
  name: string;
  resultText?: string;
  isError?: boolean;
  errorText?: string;
  truncated?: boolean;
}

export interface ToolCallPart extends ToolOutcome, Serving, ExecutionFields {
  type: 'tool-call';
  callId: string;
  argumentsJson?: string;
  startedAtMs?: number;
  durationMs?: number;
  servingCapability?: string | null;
}

/** The result of a call that isn't in sight. */
export interface ToolResultPart extends ToolOutcome {
  type: 'tool-result';
  callId?: string;
}

export type ToolPart = ToolCallPart | ToolResultPart;

/** The question whether a call may run. */
export interface ToolApprovalPart extends PartBase, Serving {
  type: 'tool-approval';
  callId: string;
  name: string;
  argumentsJson: string;
  approvalId?: string;
  approvalDecision?: 'approved' | 'denied' | null;
  argumentsHash?: string | null;
  sessionId?: string;
  reason?: string | null;
  target?: JsonRecord | null;
  /** The message that holds the approval. */
  runId?: string;
}

export interface FilePart extends PartBase {
  type: 'image' | 'attachment';
  name?: string;
  /** The address of an execution's artifact. */
  text?: string;
  mimeType?: string;
  /** Base64, or an address that the page can show. */
  imageData?: string;
  attachmentId?: string;
  size?: number;
  /** The part of the file that the model didn't get, in words. */
  note?: string;
}

export interface StatusPart extends PartBase {
  type: 'status';
  text?: string;
  errorCode?: string | null;
}

export interface ErrorPart extends PartBase {
  type: 'error';
  errorText: string;
  errorCode?: string | null;
}

/** Never changed in place: a changed part is a new record, an unchanged one stays the same record. */
export type MessagePart =
  | TextPart
  | ThoughtPart
  | ToolCallPart
  | ToolResultPart
  | ToolApprovalPart
  | FilePart
  | StatusPart
  | ErrorPart;

export type MessageRole = 'user' | 'assistant' | 'system' | 'tool';
export type MessageStatus = 'streaming' | 'complete' | 'error';
export type OriginSourceType = 'schedule' | 'connector';

/** The members that `makeChatMessage` carries over. */
interface LastingMessage {
  id: string;
  role: MessageRole;
  parts: readonly MessagePart[];
  /** In ISO 8601; empty when unknown. */
  createdAt: string;
  status: MessageStatus;
  /** On the message of a member, whose principal's message is `parentRunId`. */
  agentRole?: 'subagent';
  parentRunId?: string;
  memberId?: string | null;
  memberName?: string | null;
  memberStatus?: string | null;
  instruction?: string | null;
  completeness?: unknown;
  taskIndex?: unknown;
  servingProvider?: string | null;
  servingModelId?: string | null;
  inputMode?: 'start' | 'steer' | 'queue';
  /** Why the message got no answer; empty where the answer itself tells why it broke off. */
  failedReason?: string;
  failedErrorCode?: string;
  rawError?: string;
  requestId?: string | null;
  /** `task`, `group_fallback`, `context_compact` or `model_fallback`; others show as a plain notice. */
  systemKind?: string;
  systemTooltip?: string | null;
  source?: string;
  turnId?: string | null;
  originSourceType?: OriginSourceType;
  originSourceId?: string;
  seq?: number;
  steerId?: string;
  /** How a proposal was decided. */
  verdict?: string;
}

/** Never changed in place, like its parts. */
export interface ChatMessage extends LastingMessage {
  // The state of the moment.
  /** The history's id of a message that this window has shown under another one before. */
  storedId?: string;
  sessionId?: string | null;
  /** The execution whose end a notice tells, for the call that started it. */
  task?: ExecutionTaskRecord;
  /** Why the turn failed, as history tells it. */
  error?: string;
  /** The step at which an answer without content is. */
  pendingPhase?: 'connecting' | 'thinking' | 'generating' | 'tool' | 'generic';
  pendingToolName?: string | null;
  pendingStartedAtUnixMs?: number;

  // Added by screens, for display.
  /** Who or what wrote the user's message. */
  senderLabel?: string;
  senderKind?: 'event';
  /** A line about a member's present or last work. */
  liveNarrative?: string;
  collapsedTrace?: string;
}

type FieldOfAny<Part> = Part extends unknown ? keyof Part : never;

const partFields = everyMember<Record<FieldOfAny<MessagePart>, unknown>>()([
  'id',
  'type',
  'state',
  'text',
  'callId',
  'name',
  'argumentsJson',
  'resultText',
  'isError',
  'durationMs',
  'startedAtMs',
  'servingProvider',
  'servingModelId',
  'servingCapability',
  'argumentsHash',
  'approvalId',
  'approvalDecision',
  'sessionId',
  'reason',
  'target',
  'runId',
  'errorCode',
  'errorText',
  'truncated',
  'mimeType',
  'imageData',
  'attachmentId',
  'note',
  'size',
  'execId',
  'executionTaskId',
  'executionMode',
  'executionStatus',
  'executionProgressText',
  'executionStartedAtUnixMs',
  'executionUpdatedAtUnixMs',
  'executionPreview',
  'executionResultHandle',
  'executionArtifacts',
  'executionValidation',
]);

const valuedFields = [
  'callId',
  'argumentsJson',
  'resultText',
  'approvalId',
  'sessionId',
  'errorText',
  'execId',
  'executionTaskId',
] as const;

type ValuedField = (typeof valuedFields)[number];
const isValuedField = (name: string): boolean => valuedFields.some((field) => field === name);

/** A part as its makers know it: texts that it can do without may be null, which then counts as absent. */
type GivenFields<Part> = {
  [Name in keyof Part]: Name extends ValuedField
    ? Part[Name] | (undefined extends Part[Name] ? null : never)
    : Part[Name];
};

/** The kind of part that has this type. */
type PartOfType<Type, Part = MessagePart> = Part extends MessagePart
  ? Type & Part['type'] extends never
    ? never
    : Part
  : never;

const messageFields = everyMember<Omit<LastingMessage, 'id' | 'role' | 'parts' | 'createdAt' | 'status'>>()([
  'agentRole',
  'parentRunId',
  'memberId',
  'memberName',
  'instruction',
  'memberStatus',
  'completeness',
  'taskIndex',
  'servingProvider',
  'servingModelId',
  'inputMode',
  'failedReason',
  'failedErrorCode',
  'rawError',
  'requestId',
  'systemKind',
  'systemTooltip',
  'source',
  'turnId',
  'originSourceType',
  'originSourceId',
  'seq',
  'steerId',
  'verdict',
]);

function copyField<Fields extends object, Name extends keyof Fields>(
  from: Fields,
  to: Fields,
  name: Name,
): void {
  if (from[name] !== undefined) to[name] = from[name];
}

/** A part with exactly the known fields that are there. */
export function makeMessagePart<Type extends MessagePart['type']>(
  fields: { type: Type } & GivenFields<PartOfType<Type>>,
): PartOfType<Type>;
export function makeMessagePart(fields: JsonRecord): object {
  const part: JsonRecord = {};
  for (const name of partFields) {
    const value = fields[name];
    if (value !== undefined && (value !== null || !isValuedField(name))) part[name] = value;
  }
  return part;
}

/** A message with exactly the lasting fields that are there. */
export function makeChatMessage(fields: ChatMessage): ChatMessage {
  const { id, role, parts, createdAt, status } = fields;
  const message: ChatMessage = { id, role, parts, createdAt, status };
  for (const name of messageFields) copyField(fields, message, name);
  return message;
}
