import type { ModelMessage, ToolCallPart, ToolResultPart } from 'ai';
import { parseRecord } from '../../shared/api/json_record';
import type { StoredMessage } from '../sessions/session_records';

/** The model has worked with the whole of it then; later it needs little more than that there was something. */
const LONGEST_RESULT = 2000;

/** An answer with the calls that were made for it: a model that saw only words would answer the next time without calls. */
export function repeatAnswer({ content, orderedParts = [] }: StoredMessage): ModelMessage[] {
  const messages: ModelMessage[] = [];
  let text = '';
  let calls: ToolCallPart[] = [];
  let results: ToolResultPart[] = [];
  const endStep = () => {
    const said = text.trim() === '' ? [] : [{ type: 'text' as const, text }];
    if (calls.length > 0) messages.push({ role: 'assistant', content: [...said, ...calls] });
    else if (said.length > 0) messages.push({ role: 'assistant', content: text });
    if (results.length > 0) messages.push({ role: 'tool', content: results });
    [text, calls, results] = ['', [], []];
  };
  for (const part of orderedParts) {
    if (part.type !== 'tool' && calls.length > 0) endStep();
    if (part.type === 'text') text += part.text;
    if (part.type !== 'tool') continue;
    const { callId: toolCallId, name, argumentsJson, resultText, status } = part;
    const call = { toolCallId, toolName: name.replace(/[^\w-]+/g, '_') };
    const value = (resultText ?? 'Interrupted').slice(0, LONGEST_RESULT);
    const type = status === 'success' ? 'text' : 'error-text';
    calls.push({ type: 'tool-call', ...call, input: parseRecord(argumentsJson) ?? {} });
    results.push({ type: 'tool-result', ...call, output: { type, value } });
  }
  endStep();
  return messages.length > 0 || content.trim() === '' ? messages : [{ role: 'assistant', content }];
}

/** What was said, for whoever is offered no functions: some services take no calls then. */
export function withoutCalls(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.flatMap((message) => {
    if (message.role === 'tool') return [];
    if (message.role !== 'assistant' || typeof message.content === 'string') return message;
    const content = message.content.filter(({ type }) => type !== 'tool-call' && type !== 'tool-result');
    return content.length > 0 ? { ...message, content } : [];
  });
}
