import { createHash } from 'node:crypto';
import type { JSONObject } from '@ai-sdk/provider';
import type { AssistantModelMessage, ModelMessage, ToolCallPart, ToolModelMessage } from 'ai';
import type { AnsweringProtocol } from './answering_protocol';
import { SERVICE_NAME } from './tunings';

/** How a service wants the calls of a conversation repeated; the services contradict each other. */
export interface CallForm {
  /** Whose thoughts go back: those since the user's latest message, none, or some with every answer. */
  thoughts: 'latest' | 'none' | 'all';
  /** Ids are nine letters and digits. */
  hasShortIds: boolean;
  /** The first call of each answer has a signature, also where another model made it. */
  isSigned: boolean;
}

type Options = ToolCallPart['providerOptions'];

/** Beside a message's first call stands what belongs to all of the message. */
const OF_MESSAGE = 'message';
/** Under this name the client library puts members into the messages of a request. */
const MEMBERS = 'openaiCompatible';
/** Says whose the other options are: no model takes those of another. */
const MAKER = 'maker';
/** Stands for thoughts that nobody has; some services take an empty text for a missing one. */
const NO_THOUGHTS = ' ';
/** What Google's documents have in place of a signature that there isn't. */
const NO_SIGNATURE = 'skip_thought_signature_validator';

const TEXT = 'reasoning.text';

/** The pieces of one thought are one detail, and its signature may come with any of them. */
export function joinDetails(details: readonly JSONObject[], next: JSONObject): JSONObject[] {
  const last = details.at(-1);
  if (last?.type !== TEXT || next.type !== TEXT) return [...details, next];
  const text = `${last.text ?? ''}${next.text ?? ''}`;
  return [...details.slice(0, -1), { ...next, ...last, text, signature: last.signature ?? next.signature }];
}

type AnswerPart = Exclude<AssistantModelMessage['content'], string>[number];

const mapAnswers = (
  messages: readonly ModelMessage[],
  change: (part: AnswerPart, isFirstCall: boolean) => AnswerPart,
): ModelMessage[] =>
  messages.map((message) => {
    if (message.role !== 'assistant' || typeof message.content === 'string') return message;
    const first = message.content.find(({ type }) => type === 'tool-call');
    return { ...message, content: message.content.map((part) => change(part, part === first)) };
  });

/** An answer with what an `openai-compatible` service has sent along, in the places from which it goes back. */
export const keepSentAlong = (
  messages: readonly ModelMessage[],
  { reasoningDetails, misread }: { reasoningDetails: JSONObject[]; misread: string },
): ModelMessage[] =>
  mapAnswers(messages, (part, isFirstCall) => {
    if (part.type === 'text' && part.text.startsWith(misread)) {
      return { ...part, text: part.text.slice(misread.length) };
    }
    if (part.type !== 'tool-call') return part;
    const thoughtSignature = part.providerOptions?.[SERVICE_NAME]?.thoughtSignature;
    const hasDetails = isFirstCall && reasoningDetails.length > 0;
    const providerOptions: Options = {
      ...(thoughtSignature !== undefined && { google: { thoughtSignature } }),
      ...(hasDetails && { [OF_MESSAGE]: { reasoning_details: reasoningDetails } }),
    };
    return { ...part, providerOptions };
  });

/** What stands beside a call in an answer. */
export const sentAlongWith = (messages: readonly ModelMessage[], callId: string): Options =>
  messages
    .flatMap(({ role, content }) => (role === 'assistant' && typeof content !== 'string' ? content : []))
    .find((part): part is ToolCallPart => part.type === 'tool-call' && part.toolCallId === callId)
    ?.providerOptions;

/** An answer that says which model has made it. */
export const signAnswer = (messages: readonly ModelMessage[], model: string): ModelMessage[] =>
  mapAnswers(messages, (part) =>
    part.type === 'tool-approval-request'
      ? part
      : { ...part, providerOptions: { ...part.providerOptions, [MAKER]: { model } } },
  );

/** Gives the calls of a conversation ids that the service takes, each of them once. */
class CallIds {
  private readonly taken = new Set<string>();
  /** Those of calls whose results are to follow, in the same order: a service may give several calls one id. */
  private readonly awaited = new Map<string, string[]>();

  constructor(private readonly fit: (id: string) => string) {}

  add(id: string): string {
    let fitted = this.fit(id);
    for (let count = 2; this.taken.has(fitted); count += 1) fitted = this.fit(`${id}_${count}`);
    this.taken.add(fitted);
    this.awaited.set(id, [...(this.awaited.get(id) ?? []), fitted]);
    return fitted;
  }

  ofResult(id: string): string {
    return this.awaited.get(id)?.shift() ?? this.fit(id);
  }
}

const fitters = {
  short: (id: string) =>
    /^[a-z\d]{9}$/i.test(id) ? id : createHash('sha256').update(id).digest('hex').slice(0, 9),
  plain: (id: string) => id.replace(/[^\w-]/g, '_').slice(-40),
  any: (id: string) => id,
};

/** The conversation with its calls as the model's service wants them. */
export function repeatCalls(
  messages: readonly ModelMessage[],
  { protocol, model, form }: { protocol: AnsweringProtocol; model: string; form: CallForm },
): ModelMessage[] {
  const isCompatible = protocol === 'openai-compatible';
  const ids = new CallIds(fitters[form.hasShortIds ? 'short' : isCompatible ? 'any' : 'plain']);
  const latest = messages.findLastIndex(({ role }) => role === 'user');

  function repeatResults({ content, ...message }: ToolModelMessage): ToolModelMessage {
    const results = content.map((part) =>
      part.type === 'tool-result' ? { ...part, toolCallId: ids.ofResult(part.toolCallId) } : part,
    );
    return { ...message, content: results };
  }

  function repeatAnswer(
    { content, ...message }: AssistantModelMessage,
    index: number,
  ): AssistantModelMessage {
    const members: JSONObject = {};
    let needsThoughts = isCompatible && form.thoughts === 'all';
    let needsSignature = isCompatible && form.isSigned;

    function repeatPart(part: AnswerPart): AnswerPart[] {
      if (part.type === 'tool-approval-request') return [];
      const own = part.providerOptions?.[MAKER]?.model === model ? part.providerOptions : undefined;
      if (part.type === 'reasoning') {
        const isWanted = isCompatible
          ? form.thoughts === 'all' || (form.thoughts === 'latest' && index > latest)
          : own !== undefined;
        if (isWanted && part.text !== '') needsThoughts = false;
        return isWanted ? [{ ...part, providerOptions: own }] : [];
      }
      if (part.type !== 'tool-call') return [{ ...part, providerOptions: own }];
      const ofMessage = own?.[OF_MESSAGE];
      if (ofMessage) Object.assign(members, ofMessage);
      const isUnsigned = needsSignature && !own?.google;
      needsSignature = false;
      const providerOptions = isUnsigned ? { ...own, google: { thoughtSignature: NO_SIGNATURE } } : own;
      return [{ ...part, toolCallId: ids.add(part.toolCallId), providerOptions }];
    }

    const parts = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
    const repeated = parts.flatMap(repeatPart);
    if (needsThoughts) members.reasoning_content = NO_THOUGHTS;
    return {
      ...message,
      // Services refuse an answer of nothing but thoughts that they don't take.
      content: repeated.length > 0 ? repeated : '…',
      ...(isCompatible && { providerOptions: { [MEMBERS]: members } }),
    };
  }

  return messages.map((message, index) => {
    if (message.role === 'assistant') return repeatAnswer(message, index);
    return message.role === 'tool' ? repeatResults(message) : message;
  });
}
