import { isRecord, parseRecord } from '../../shared/api/json_record';
import { onChatStreamEvent } from '../data/chat_operations';
import { onProjectEventChanged } from '../data/project_activity_operations';

const ATTENTION = 'browser.attention';

const asksForUser = (value: unknown) => isRecord(value) && value.presentToUser === true;

/** An agent needs the user in the window's browser, to sign in for example. */
export function isBrowserAttentionEvent(event: unknown): boolean {
  if (!isRecord(event)) return false;
  const kind = event.eventType ?? event.event ?? event.topic ?? event.operation;
  if (kind !== ATTENTION) return false;
  const content = event.payload ?? event.payloadJson;
  return asksForUser(event) || asksForUser(typeof content === 'string' ? parseRecord(content) : content);
}

/** Calls for each such event, whatever screen shows. */
export function onBrowserAttention(callback: () => void): () => void {
  const receive = (event: unknown) => {
    if (isBrowserAttentionEvent(event)) callback();
  };
  const removals = [
    onChatStreamEvent((envelope) => envelope.type === 'event' && receive(envelope.event)),
    onProjectEventChanged(receive),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
