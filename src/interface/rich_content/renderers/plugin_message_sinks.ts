import type { JsonRecord } from '../../../shared/api/json_record';

/** A text that a renderer wants said in the conversation that it belongs to. */
export interface PluginMessage {
  text: string;
  scopeId?: string;
  teamId?: string;
  projectId?: string;
  sessionId?: string;
  /** The name of the only conversation that may take it. */
  conversation?: string;
  metadata?: JsonRecord;
}

export type PluginMessageSink = (message: PluginMessage) => Promise<unknown>;

const sinks = new Set<PluginMessageSink>();

export function registerPluginMessageSink(sink: PluginMessageSink): () => void {
  sinks.add(sink);
  return () => {
    sinks.delete(sink);
  };
}

/** Hands a message to one sink after the other; answers whether there was anything to say and anybody to take it. */
export async function dispatchPluginMessage(message: PluginMessage): Promise<boolean> {
  const text = message.text.trim();
  if (text === '' || sinks.size === 0) return false;
  for (const sink of [...sinks]) await sink({ ...message, text });
  return true;
}
