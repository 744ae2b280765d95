/*
 * Finds the question that an ask tool puts to the user, wherever its call carries it. Each
 * possible place is parsed in turn, and the first that yields a question text wins. Options that
 * can't be read are dropped without giving up the question.
 */
import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';

/** A question of the agent with the answers that it offers. */
export interface InlineAsk {
  question: string;
  options: (JsonRecord & { label: string; description?: string })[];
  /** The user may also write an answer. */
  allowCustom: boolean;
}

/** The members of an ask tool's call that may hold its question. */
interface AskToolPart {
  input?: unknown;
  argumentsJson?: string;
  resultText?: string;
  output?: unknown;
}

/**
 * The word has to be the whole name or follow a slash or colon, so "task" doesn't match.
 */
export const isAskToolName = (name?: string): boolean =>
  /(?:^|[/:])ask$/.test(name?.trim().toLowerCase() ?? '');

/**
 * Answers a list of one or none, so that flatMap leaves out an option without a label. Other
 * members of the option are kept.
 */
function readOption(option: unknown): InlineAsk['options'] {
  if (typeof option === 'string') return [{ label: option }];
  if (!isRecord(option) || typeof option.label !== 'string') return [];
  const { label, description, ...rest } = option;
  return [{ ...rest, label, ...(typeof description === 'string' && { description }) }];
}

function parseInlineAskPayload(payload: unknown): InlineAsk | null {
  const value = typeof payload === 'string' ? parseRecord(payload) : payload;
  if (!isRecord(value)) return null;
  let ask: unknown = isRecord(value.data) ? value.data : value;
  // Of several questions only the first is taken.
  if (isRecord(ask) && typeof ask.question !== 'string' && Array.isArray(ask.questions))
    ask = ask.questions[0];
  if (!isRecord(ask) || typeof ask.question !== 'string') return null;
  const options: unknown[] = Array.isArray(ask.options) ? ask.options : [];
  return {
    question: ask.question,
    options: options.flatMap(readOption),
    allowCustom: typeof ask.allowCustom === 'boolean' ? ask.allowCustom : true,
  };
}

export function inlineAskOfPart<Part extends AskToolPart>(part: Part): { part: Part; ask: InlineAsk } | null {
  // The input comes before the result, so an empty input doesn't hide a question that only the
  // result holds.
  for (const payload of [part.input, part.argumentsJson, part.resultText, part.output]) {
    const ask = parseInlineAskPayload(payload);
    if (ask) return { part, ask };
  }
  return null;
}
