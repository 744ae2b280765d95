import type { ModelMessage, ToolCallPart, ToolResultPart } from 'ai';
import { parseRecord } from '../../shared/api/json_record';
import type { StoredMessage } from '../sessions/session_records';

/** The model has worked with the whole of it then; later it needs little more than that there was something. */
const LONGEST_RESULT = 2000;

/** A model that isn't told takes the beginning of a file for all of it. What does more than look isn't to be done twice. */
function repeatResult(text: string, functionName: string): string {
  if (text.length <= LONGEST_RESULT) return text;
  const isLook = /_(read|list)$/.test(functionName);
  const end = isLook ? `\n[The rest is left out here. Call ${functionName} again to see it.]` : '';
  return text.slice(0, LONGEST_RESULT) + end;
}

/** An answer with the calls that were made for it: a model that saw only words would answer the next time without calls. */
export function repeatAnswer({ content, orderedParts = [] }: StoredMessage): ModelMessage[] {
  const messages: ModelMessage[] = [];
  let thought = '';
  let text = '';
  let calls: ToolCallPart[] = [];
  let results: ToolResultPart[] = [];
  const endStep = () => {
    // Some services want the thoughts back that came to calls, and none wants others.
    const thoughts = thought === '' ? [] : [{ type: 'reasoning' as const, text: thought }];
    const said = text.trim() === '' ? [] : [{ type: 'text' as const, text }];
    if (calls.length > 0) messages.push({ role: 'assistant', content: [...thoughts, ...said, ...calls] });
    else if (said.length > 0) messages.push({ role: 'assistant', content: text });
    if (results.length > 0) messages.push({ role: 'tool', content: results });
    [thought, text, calls, results] = ['', '', [], []];
  };
  for (const part of orderedParts) {
    if (part.type !== 'tool' && calls.length > 0) endStep();
    if (part.type === 'reasoning') thought += part.text;
    if (part.type === 'text') text += part.text;
    if (part.type !== 'tool') continue;
    const { name, argumentsJson, resultText, status, made } = part;
    const toolName = name.replace(/[^\w-]+/g, '_');
    const call = { toolCallId: made?.callId ?? part.callId, toolName };
    const value = repeatResult(resultText ?? 'Interrupted', toolName);
    const type = status === 'success' ? 'text' : 'error-text';
    const sentAlong = made?.sentAlong && { providerOptions: made.sentAlong };
    calls.push({ type: 'tool-call', ...call, input: parseRecord(argumentsJson) ?? {}, ...sentAlong });
    results.push({ type: 'tool-result', ...call, output: { type, value } });
  }
  endStep();
  return messages.length > 0 || content.trim() === '' ? messages : [{ role: 'assistant', content }];
}

/** A conversation without the form of calls, for services that refuse them in it: what was called stands there as words. */
export function tellCalls(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.flatMap((message): ModelMessage | [] => {
    if (typeof message.content === 'string' || message.role === 'user' || message.role === 'system') {
      return message;
    }
    const texts = message.content.flatMap((part) => {
      if (part.type === 'text') return part.text;
      if (part.type === 'tool-call')
        return `[I have called ${part.toolName} with ${JSON.stringify(part.input)}]`;
      if (part.type !== 'tool-result') return [];
      const { output } = part;
      return `[${part.toolName} answered: ${'value' in output ? JSON.stringify(output.value) : output.type}]`;
    });
    if (texts.length === 0) return [];
    return { role: message.role === 'tool' ? 'user' : 'assistant', content: texts.join('\n\n') };
  });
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
