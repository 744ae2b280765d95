/*
 * Shrinks the steps of a running answer to a token budget, returning them untouched if they fit.
 * Otherwise it first drops the oldest steps until calls and other words take at most half, then
 * divides what remains among the results. The messages passed in are never changed; cut ones are
 * copies.
 */
import type { ModelMessage, ToolResultPart } from 'ai';
import { sum } from '../../shared/sum';
import { estimateTokens } from '../models/context_usage';
import { countTokens } from './conversation';
import { cutText, shareRoom } from './shared_room';

const END = '\n[The rest had no room. Ask for less at once.]';

const resultsOf = ({ role, content }: ModelMessage): ToolResultPart[] =>
  role === 'tool' ? content.filter((part) => part.type === 'tool-result') : [];

const lengthOf = ({ output }: ToolResultPart): number =>
  'value' in output && typeof output.value === 'string' ? estimateTokens(output.value) : 0;

function cutResult(part: ToolResultPart, mostTokens: number): ToolResultPart {
  const { output } = part;
  if (output.type !== 'text' && output.type !== 'error-text') return part;
  if (estimateTokens(output.value) <= mostTokens) return part;
  // The notice counts towards the share, and a share smaller than the notice asks for no text
  // instead of a negative amount.
  const value = cutText(output.value, Math.max(0, mostTokens - estimateTokens(END))) + END;
  return { ...part, output: { ...output, value } };
}

/**
 * What a model has called and heard in the course of one answer, in about so many tokens: long results are cut, and of
 * too many calls the first are gone.
 */
export function fitSteps(steps: readonly ModelMessage[], mostTokens: number): readonly ModelMessage[] {
  if (countTokens(steps) <= mostTokens) return steps;
  const withoutResults = (messages: readonly ModelMessage[]) =>
    countTokens(messages) - sum(messages.flatMap(resultsOf).map(lengthOf));
  // A cut only before a model's message leaves no result without its call.
  const starts = steps.flatMap(({ role }, index) => (role === 'assistant' ? index : []));
  const start = starts.find((index) => withoutResults(steps.slice(index)) <= mostTokens / 2);
  // If even the last step is too long, it stays.
  const kept = steps.slice(start ?? starts.at(-1) ?? 0);
  const shares = shareRoom(kept.flatMap(resultsOf).map(lengthOf), mostTokens - withoutResults(kept));
  // Counts results across messages, in the order in which shares were made.
  let index = 0;
  return kept.map((message) => {
    if (message.role !== 'tool') return message;
    const content = message.content.map((part) => {
      if (part.type !== 'tool-result') return part;
      index += 1;
      return cutResult(part, shares[index - 1] ?? 0);
    });
    return { ...message, content };
  });
}
