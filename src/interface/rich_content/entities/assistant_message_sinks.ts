export interface AssistantMessage {
  text: string;
}

type AssistantMessageSink = (message: AssistantMessage) => void | Promise<void>;

/** Who takes texts meant for the assistant; the last one does. */
let sinks: readonly AssistantMessageSink[] = [];

/** Puts a handler on top, or removes all when there is none. Answers how to remove it again. */
export function pushAssistantMessageSink(handler?: AssistantMessageSink | null): () => void {
  const remove = () => {
    sinks = sinks.filter((sink) => sink !== handler);
  };
  remove();
  sinks = handler ? [...sinks, handler] : [];
  return remove;
}

export async function sendToAssistantSink<Message extends AssistantMessage>(message: Message): Promise<void> {
  const text = message.text.trim();
  if (text !== '') await sinks.at(-1)?.({ ...message, text });
}
