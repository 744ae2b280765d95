/** The project of every session of the built-in assistant. */
export const ASSISTANT_PROJECT_ID = '__assistant__';

export interface AssistantSessionSummary {
  sessionId: string;
  title: string | null;
  /** 0 when the daemon knows no time. */
  updatedAtUnixMs: number;
}

export interface AssistantToolCall {
  callId: string;
  toolName: string;
  argumentsJson: string;
}

/** A stored message of the assistant; which fields it has depends on how the daemon kept it. */
export interface AssistantHistoryMessage {
  id?: string | null;
  turnId?: string | null;
  seq?: number | null;
  createdAtUnixMs?: number | null;
  role: 'system' | 'user' | 'assistant' | 'tool';
  content: string | null;
  thought: string | null;
  orderedParts?: unknown[] | null;
  inputMode?: string | null;
  steerId?: string | null;
  source?: string | null;
  toolCalls: AssistantToolCall[] | null;
  toolCallId: string | null;
  toolName: string | null;
  isError: true | null;
  /** How the message's turn ended, such as `completed`, `failed` or `canceled`. */
  status?: string;
  servingProvider?: string | null;
  servingModelId?: string | null;
  servingCapability?: unknown;
  metadataJson?: string | null;
}

export interface AssistantHistory {
  sessionId: string;
  revision: number;
  messages: AssistantHistoryMessage[];
}

/** A request id alone, or either id. */
export type StopAssistantChatInput = string | { requestId?: string; sessionId?: string };

export interface StopAssistantChatResult {
  sessionId: string;
  requestId: string;
  stopped: boolean;
  outcome: 'stopped' | 'already_completed' | 'not_found';
}
