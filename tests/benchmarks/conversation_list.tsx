/*
 * Draws long made-up conversations with the message list of the interface and measures the time
 * between frames while the page opens, changes, rests, scrolls and streams. All measurements share
 * one root and hang on `window` as `conversationBenchmark`, for a caller outside this module.
 * Resting and scrolling use what was drawn before, so a conversation has to be opened first.
 */
import { createRoot, type Root } from 'react-dom/client';
import '../../src/interface/design/design.css';
import { ConversationMessageFlow } from '../../src/interface/conversation/timeline/conversation_message_flow';
import type { ChatMessage, MessagePart } from '../../src/interface/messages/records/chat_message';

/**
 * Even, so that the streamed message, number 2001, is odd and therefore the assistant's.
 */
const MESSAGES = 2000;
const REST_MS = 2000;
const SCROLL_MS = 6000;
/** A brisk turn of the wheel, frame by frame. */
const PIXELS_A_FRAME = 80;
const STREAM_MS = 4000;

/**
 * The number varies the height: 9 gets a code block and five repeats of the last sentence, 10 gets
 * no code and one.
 */
const answer = (number: number) => `第 ${number} 步已经完成。The interface draws only \`what shows\`.

- 读取配置并检查 **权限**
- Start the turn and follow its [events](https://example.com/docs)

${number % 3 === 0 ? `\`\`\`ts\nconst step = ${number};\nif (step > 3) await next({ step, retries: 2 });\n\`\`\`` : ''}

${'后面的段落不会让前面的内容重画，一行接着一行，直到这一段结束。'.repeat(1 + (number % 5))}`;

function makeMessage(number: number): ChatMessage {
  const id = `m${number}`;
  const isUser = number % 2 === 0;
  const call = (place: number): MessagePart => ({
    id: `${id}_call${place}`,
    type: 'tool-call',
    callId: `${id}_call${place}`,
    name: ['file.read', 'grep', 'shell.run'][place] ?? 'file.read',
    argumentsJson: JSON.stringify({ path: `src/${number}.ts`, command: 'npm test', pattern: 'step' }),
    resultText: 'ok',
    state: 'success',
    durationMs: 120,
  });
  const text: MessagePart = { id: `${id}_text`, type: 'text', text: answer(number), state: 'done' };
  return {
    id,
    role: isUser ? 'user' : 'assistant',
    parts: isUser ? [{ ...text, text: `请继续第 ${number} 步` }] : [call(0), call(1), call(2), text],
    createdAt: '',
    status: 'complete',
  };
}

const makeConversation = (first: number) =>
  Array.from({ length: MESSAGES }, (_, index) => makeMessage(first + index));
const conversation = makeConversation(0);
/**
 * Numbers 2000 to 3999, so no id occurs in both and the first id, used as the session's, differs
 * too.
 */
const otherConversation = makeConversation(MESSAGES);
const frame = () => new Promise<number>(requestAnimationFrame);

/** Time between frames while something is done in each of them. */
async function timeFrames(durationMs: number, act: (elapsedMs: number) => void): Promise<number[]> {
  const durations: number[] = [];
  const start = await frame();
  let last = start;
  // `act` works between two frames, and slow work shows as a longer gap: at 60 frames a second
  // about 17 ms, or 33 when one is missed.
  while (last - start < durationMs) {
    act(last - start);
    const now = await frame();
    durations.push(now - last);
    last = now;
  }
  return durations;
}

const draw = (root: Root, messages: readonly ChatMessage[]) =>
  root.render(<ConversationMessageFlow messages={messages} sessionId={messages[0]?.id} />);

/** Until it has been painted. */
async function timeOpening(root: Root, messages: readonly ChatMessage[]): Promise<number> {
  const start = await frame();
  draw(root, messages);
  // Looks for the last of these very messages, since the tail of the conversation shown before may
  // still stand there.
  do await frame();
  while (!document.querySelector(`[data-live-tail][data-message-id="${messages.at(-1)?.id}"]`));
  return (await frame()) - start;
}

async function timeStream(root: Root): Promise<number[]> {
  const whole = answer(3).repeat(12);
  const message = makeMessage(MESSAGES + 1);
  const calls = message.parts.slice(0, 3);
  return timeFrames(STREAM_MS, (elapsedMs) => {
    // Goes by the clock, not by the frame: after 1000 of 4000 ms a quarter of the text is there,
    // however few frames were drawn.
    const text = whole.slice(0, Math.round((elapsedMs / STREAM_MS) * whole.length));
    const part: MessagePart = { id: 'streamed', type: 'text', text, state: 'streaming' };
    // The earlier messages stay the same objects in every frame; only the array and the last
    // message are new.
    draw(root, [...conversation, { ...message, status: 'streaming', parts: [...calls, part] }]);
  });
}

const page = document.getElementById('app');
if (!page) throw new Error('The page has no element "app".');
const root = createRoot(page);

/** Each answers the times between its frames, in ms. */
const conversationBenchmark = {
  open: async () => [await timeOpening(root, otherConversation)],
  change: async () => [await timeOpening(root, conversation)],
  rest: () => timeFrames(REST_MS, () => {}),
  scroll: () =>
    timeFrames(SCROLL_MS, () => {
      page.scrollTop -= PIXELS_A_FRAME;
    }),
  stream: () => timeStream(root),
};
export type ConversationBenchmark = typeof conversationBenchmark;

Object.assign(window, { conversationBenchmark });
