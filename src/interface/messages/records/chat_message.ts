import { everyMember } from '../../../shared/api/every_member';
import type { JsonRecord } from '../../../shared/api/json_record';
import type { ExecutionTaskRecord } from '../executions/execution_records';

export type MessagePartType =
  | 'text'
  | 'reasoning'
  | 'thinking'
  | 'tool-call'
  | 'tool-result'
  | 'tool-approval'
  | 'image'
  | 'attachment'
  | 'status'
  | 'error';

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

/** Never changed in place: a changed part is a new record, an unchanged one stays the same record. */
export interface MessagePart {
  id: string;
  type: MessagePartType;
  state?: MessagePartState;
  text?: string;
  callId?: string;
  /** The tool's name, or the file's. */
  name?: string;
  argumentsJson?: string;
  resultText?: string;
  isError?: boolean;
  durationMs?: number;
  startedAtMs?: number;
  servingProvider?: string | null;
  servingModelId?: string | null;
  servingCapability?: string | null;
  argumentsHash?: string | null;
  approvalId?: string;
  approvalDecision?: 'approved' | 'denied' | null;
  sessionId?: string;
  reason?: string | null;
  target?: JsonRecord | null;
  /** The message that holds the approval. */
  runId?: string;
  errorCode?: string | null;
  errorText?: string;
  truncated?: boolean;
  mimeType?: string;
  /** Base64, or an address that the page can show. */
  imageData?: string;
  attachmentId?: string;
  size?: number;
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

export type MessageRole = 'user' | 'assistant' | 'system' | 'tool';
export type MessageStatus = 'streaming' | 'complete' | 'error';
export type OriginSourceType = 'schedule' | 'connector';

/** What `makeChatMessage` carries over. */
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
  /** What an answer without content is waiting for. */
  pendingPhase?: 'connecting' | 'thinking' | 'generating' | 'tool' | 'generic';
  pendingToolName?: string | null;
  pendingStartedAtUnixMs?: number;

  // What a screen adds for display.
  /** Who or what wrote the user's message. */
  senderLabel?: string;
  senderKind?: 'event';
  /** One line about what a member is doing right now, or has done. */
  liveNarrative?: string;
  collapsedTrace?: string;
}

const valuedPartFields = [
  'callId',
  'argumentsJson',
  'resultText',
  'approvalId',
  'sessionId',
  'errorText',
  'execId',
  'executionTaskId',
] as const;

type ValuedPartField = (typeof valuedPartFields)[number];

const otherPartFields = everyMember<Omit<MessagePart, 'id' | 'type' | ValuedPartField>>()([
  'state',
  'text',
  'name',
  'isError',
  'durationMs',
  'startedAtMs',
  'servingProvider',
  'servingModelId',
  'servingCapability',
  'argumentsHash',
  'approvalDecision',
  'reason',
  'target',
  'runId',
  'errorCode',
  'truncated',
  'mimeType',
  'imageData',
  'attachmentId',
  'size',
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

/** A part as its makers know it: some of its texts may be null, which then counts as absent. */
type MessagePartFields = Omit<MessagePart, ValuedPartField> & {
  [Name in ValuedPartField]?: string | null;
};

function copyField<Fields extends object, Name extends keyof Fields>(
  from: Fields,
  to: Fields,
  name: Name,
): void {
  if (from[name] !== undefined) to[name] = from[name];
}

/** A part with exactly the known fields that are there. */
export function makeMessagePart(fields: MessagePartFields): MessagePart {
  const part: MessagePart = { id: fields.id, type: fields.type };
  for (const name of otherPartFields)
    copyField<Omit<MessagePart, ValuedPartField>, typeof name>(fields, part, name);
  for (const name of valuedPartFields) {
    const text = fields[name];
    if (text !== undefined && text !== null) part[name] = text;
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
