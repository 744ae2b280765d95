import type { ProviderMetadata } from 'ai';
import type { JsonRecord } from '../../shared/api/json_record';

export interface SessionRecord {
  readonly sessionId: string;
  readonly projectId: string;
  readonly title: string;
  readonly createdAtUnixMs: number;
  readonly updatedAtUnixMs: number;
  /** When its agent has last said something; earlier versions have noted that nowhere. */
  readonly answeredAtUnixMs?: number;
  readonly archived: boolean;
  /** The session's compactions for overviews; absent in records of earlier versions that nobody has looked into yet. */
  readonly compactions?: readonly CompactionNote[];
}

export interface MadeCall {
  callId: string;
  /** Calls of one step were made together; absent in those of earlier versions. */
  step?: number;
  sentAlong?: ProviderMetadata;
}

export type OrderedPart =
  | { type: 'reasoning'; text: string; durationMs?: number }
  | { type: 'text'; text: string }
  | {
      type: 'tool';
      callId: string;
      name: string;
      argumentsJson: string;
      resultText: string | null;
      status: 'running' | 'success' | 'error' | 'canceled';
      error?: string;
      durationMs?: number;
      /** Only while it runs. */
      startedAtMs?: number;
      /** The question that the user has answered before the call ran. */
      approval?: {
        approvalId: string;
        reason: string;
        target?: JsonRecord;
        decision: 'approved' | 'denied';
      };
      /** How the model's service named the call, and what it sent along and may want back. */
      made?: MadeCall;
      /** The answer of an agent who had heard only the user. */
      isOwn?: true;
    }
  | { type: 'status'; status: 'stopped' | 'error'; text: string; errorCode?: string };

/** The words of an answer, without thoughts and calls. */
export const textOfParts = (parts: readonly OrderedPart[]): string =>
  parts.map((part) => (part.type === 'text' ? part.text : '')).join('');

/** A stored message in the form that history reads answer. */
export interface StoredMessage {
  id: string;
  turnId: string;
  /** Its place in the session. */
  seq: number;
  role: 'user' | 'assistant' | 'system';
  content: string;
  status: 'running' | 'completed' | 'failed' | 'canceled';
  createdAtUnixMs: number;
  orderedParts?: OrderedPart[];
  metadataJson?: string;
  inputMode?: 'start' | 'steer' | 'queue';
  steerId?: string;
  source?: string;
  servingProvider?: string;
  servingModelId?: string;
}

/** A message that hasn't got its place yet. */
export type NewMessage = Omit<StoredMessage, 'seq'>;

export interface Compaction {
  id: string;
  createdAtUnixMs: number;
  strategy: string;
  focus: string | null;
  tokensBefore: number;
  tokensAfter: number;
  /** The model is given a summary of what came before this message. */
  fromSeq: number;
  summaryTokens: number;
  /** Written by a model; scripts write none. */
  summary?: string;
  /** In tokens, how much the model could take for which it was made; absent where the user has asked for it. */
  room?: number;
}

export type CompactionNote = Pick<
  Compaction,
  'id' | 'createdAtUnixMs' | 'strategy' | 'tokensBefore' | 'tokensAfter'
>;

/** As it was when it was read: whatever comes later makes a new one. */
export interface SessionHistory {
  readonly messages: readonly StoredMessage[];
  readonly nextSeq: number;
  readonly compactions: readonly Compaction[];
  /** Counts the changes of the history. */
  readonly revision: number;
}
