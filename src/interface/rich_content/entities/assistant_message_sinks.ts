import { inLocale } from '../../texts/bilingual_text';
import { NOBODY_HEARS } from '../speaking/say_in_session';

export interface AssistantMessage {
  text: string;
  /** The conversation that it belongs to, by one of its names; without one it is for whichever is on show. */
  conversation?: string;
}

type AssistantMessageSink = (message: AssistantMessage) => void | Promise<void>;
/** The names that the conversation goes by at this moment: first itself alone, then what it is part of. */
type GetNames = () => readonly string[];

/** Who takes texts meant for the assistant; the last one does. */
let sinks: readonly { handler: AssistantMessageSink; getNames: GetNames }[] = [];

/** Puts a handler on top, or removes all when there is none. Answers how to remove it again. */
export function pushAssistantMessageSink(
  handler?: AssistantMessageSink | null,
  getNames: GetNames = () => [],
): () => void {
  const remove = () => {
    sinks = sinks.filter((sink) => sink.handler !== handler);
  };
  remove();
  sinks = handler ? [...sinks, { handler, getNames }] : [];
  return remove;
}

export const nameConversationOnShow = (): string | undefined => sinks.at(-1)?.getNames()[0];

/** Fails when what belongs to a conversation would speak while that isn't on show, or while none is. */
export function requireConversation(name: string | undefined): void {
  const shown = sinks.at(-1);
  if (shown && (name === undefined || shown.getNames().includes(name))) return;
  const isClosed = {
    zh: '该页面所属的会话未打开。请先打开那个会话。',
    en: 'The page belongs to a conversation that isn’t open. Open that one first.',
  };
  throw new Error(inLocale(name === undefined ? NOBODY_HEARS : isClosed));
}

export async function sendToAssistantSink<Message extends AssistantMessage>(message: Message): Promise<void> {
  const text = message.text.trim();
  if (text === '') return;
  requireConversation(message.conversation);
  await sinks.at(-1)?.handler({ ...message, text });
}
