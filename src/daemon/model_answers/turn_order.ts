import type { AssistantModelMessage, ModelMessage, TextPart, UserModelMessage } from 'ai';

/** Stands for the answer that a new message of the user came before. */
const INTERRUPTED: AssistantModelMessage = { role: 'assistant', content: '…' };

const isText = (part: { type: string } | undefined): part is TextPart => part?.type === 'text';

function partsOf<Part>(content: string | Part[]): (Part | TextPart)[] {
  return typeof content === 'string' ? [{ type: 'text', text: content }] : content;
}

/** Text goes on behind text, as many local servers take that of a message only in one piece. */
function joinParts<Part extends { type: string }>(
  earlier: string | Part[],
  later: string | Part[],
): (Part | TextPart)[] {
  const [before, after] = [partsOf(earlier), partsOf(later)];
  const [last, first] = [before.at(-1), after[0]];
  if (!isText(last) || !isText(first)) return [...before, ...after];
  return [...before.slice(0, -1), { ...last, text: `${last.text}\n\n${first.text}` }, ...after.slice(1)];
}

const joinQuestions = (earlier: UserModelMessage, later: UserModelMessage): UserModelMessage => ({
  role: 'user',
  content: joinParts(earlier.content, later.content),
});

const joinAnswers = (
  earlier: AssistantModelMessage,
  later: AssistantModelMessage,
): AssistantModelMessage => ({
  role: 'assistant',
  content: joinParts(earlier.content, later.content),
});

/**
 * The conversation with user and model taking turns, as many services demand it: neighbouring messages of one of them
 * become one. Calls and their results are no turn of the model.
 */
export function takeTurns(messages: readonly ModelMessage[]): ModelMessage[] {
  const turns: ModelMessage[] = [];
  for (const message of messages) {
    const last = turns.at(-1);
    if (last?.role === 'user' && message.role === 'user') turns.splice(-1, 1, joinQuestions(last, message));
    else if (last?.role === 'assistant' && message.role === 'assistant') {
      turns.splice(-1, 1, joinAnswers(last, message));
    } else if (last?.role === 'tool' && message.role === 'user') turns.push(INTERRUPTED, message);
    else turns.push(message);
  }
  return turns;
}

/** The instructions as the beginning of the user's first message, for templates that know no other place. */
export function withInstructions(messages: readonly ModelMessage[], instructions: string): ModelMessage[] {
  return takeTurns([{ role: 'user', content: instructions }, ...messages]);
}
