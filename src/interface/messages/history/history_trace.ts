/*
 * Gathers what the metadata and model messages add to a stored message: steering, content parts
 * and image references for a user, and reasoning, errors and tool calls for an answer. Answers
 * share a `ParseBudget` that `readAnswerTrace` lowers in place, so the same object has to be
 * passed along for a whole history. While it lasts the metadata is parsed; after that it is only
 * scanned for single fields. Tool calls come from a scan in both cases and are joined with the
 * parsed diagnostics by `buildScannedCalls`.
 */
import { type JsonRecord, recordsOf, textOf } from '../../../shared/api/json_record';
import type { MessagePart, ToolCallPart } from '../records/chat_message';
import { type HistoryMessage, MAX_PARSED_METADATA, metadataTextOf, parseMetadata } from './history_message';
import { scanJsonBooleanField, scanJsonStringField } from './json_scanner';
import { scanModelMessageTools, serializeModelMessages } from './model_message_scanner';
import type { StoredRecord } from './stored_record';
import { buildScannedCalls, readDraftTool, readToolDiagnostic, type ToolReport } from './tool_reports';
import {
  extractMetadataImageRefs,
  type HistoryImageRef,
  parseContentParts,
  scanInlineImagePlaceholders,
} from './user_content';

/** Most characters of metadata that are parsed for one history; the rest is only searched for tool calls. */
const PARSE_BUDGET = 4 * 1024 * 1024;

interface ParseBudget {
  /**
   * Characters still to be spent. It may fall below zero, because a text that starts within the
   * budget is parsed whole: 10 left and a text of 500 leave -490.
   */
  left: number;
}

export const newParseBudget = (): ParseBudget => ({ left: PARSE_BUDGET });

/** Additions to a user's message from its metadata. */
export interface UserTrace {
  isSteer: boolean;
  contentParts: readonly MessagePart[];
  imageRefs: readonly HistoryImageRef[];
}

/** Additions to an answer from its metadata and the model's messages. */
export interface AnswerTrace {
  /**
   * For metadata that was not parsed, this tells of the message's own field alone.
   */
  hasOrderedParts: boolean;
  reasoning: string;
  error: string;
  /** Calls that were found among the model's messages. */
  calls: readonly ToolCallPart[];
  diagnostics: readonly ToolReport[];
  drafts: readonly ToolReport[];
}

export function readUserTrace(message: HistoryMessage, key: string): UserTrace {
  const text = metadataTextOf(message);
  // Inline placeholders are scanned for only when the metadata names no image references.
  const refs = extractMetadataImageRefs(text);
  return {
    isSteer: scanJsonBooleanField(text, 'steer') === true,
    contentParts: parseContentParts(text, key),
    imageRefs: refs.length > 0 ? refs : scanInlineImagePlaceholders(text, key),
  };
}

export function readAnswerTrace(stored: StoredRecord, key: string, budget: ParseBudget): AnswerTrace {
  const { message } = stored;
  const text = metadataTextOf(message);
  // Either limit is enough to prevent parsing. A text that is skipped costs nothing, so a single
  // huge one does not use up the budget for the answers after it.
  const isOversized = text.length > MAX_PARSED_METADATA || budget.left <= 0;
  if (!isOversized) budget.left -= text.length;
  const metadata = isOversized ? undefined : readAnswerMetadata(text);
  const diagnostics = recordsOf(metadata?.toolDiagnostics).map(readToolDiagnostic);
  const error = metadata ? textOf(metadata, 'error').trim() : '';

  // The scan works on the raw text and so also finds calls in metadata that is too long to parse.
  let tools = scanModelMessageTools(text);
  if (tools.calls.length === 0 && diagnostics.length === 0) {
    // The message's own model messages are a fallback for when neither calls nor diagnostics were
    // found. They replace the first scan entirely, including any results it found without calls.
    tools = scanModelMessageTools(serializeModelMessages(message.modelMessages));
  }
  // An error in the metadata marks the answer as failed even if its stored status does not, and a
  // failed answer always counts as terminal.
  const isCanceledOrFailed = stored.isCanceledOrFailed || error !== '';
  const isTerminal = stored.isTerminal || isCanceledOrFailed;
  // Unparsed metadata can still give its reasoning, from `thoughtSummary` or else `thinking`.
  // `buildScannedCalls` gets all diagnostics, but only those with both a call id and a name are
  // passed on.
  return {
    hasOrderedParts: [message.orderedParts, metadata?.orderedParts].some(
      (parts) => Array.isArray(parts) && parts.length > 0,
    ),
    reasoning: isOversized
      ? ((
          scanJsonStringField(text, 'thoughtSummary') ?? scanJsonStringField(text, 'thinking')
        )?.value.trim() ?? '')
      : metadata
        ? textOf(metadata, 'thought').trim()
        : '',
    error,
    calls: buildScannedCalls(tools, diagnostics, key, { isTerminal, isCanceledOrFailed }),
    diagnostics: diagnostics.filter(({ callId, name }) => callId && name),
    drafts: recordsOf(metadata?.draftParts)
      .filter(({ kind }) => kind === 'tool')
      .map(readDraftTool)
      .filter(({ callId }) => callId),
  };
}

/** The metadata, unless it belongs to a task's event. */
function readAnswerMetadata(text: string): JsonRecord | undefined {
  // For a task's event the answer is undefined, as for text that is empty or too long, so its
  // error and reports do not end up in the answer.
  const metadata = parseMetadata(text);
  return metadata?.kind === 'event' && metadata.systemKind === 'task' ? undefined : metadata;
}
