import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { onChatStreamEvent } from '../../data/chat_operations';
import { onProjectEventChanged } from '../../data/project_activity_operations';
import { firePageEvent, pageEvents } from '../../stores/page_events';

const UPDATE_EVENT = 'tessarin:plugin-renderer-updated';
const UPDATE_TOPIC = 'plugin.renderer.updated';

/** What a pushed record says about a renderer's data; null when it is about something else. */
function readRendererUpdate(pushed: unknown): JsonRecord | null {
  if (!isRecord(pushed)) return null;
  const topic = pushed.topic ?? pushed.eventType ?? pushed.type ?? pushed.operation;
  if (topic !== UPDATE_TOPIC) return null;
  const content = pushed.payload ?? pushed.payloadJson;
  if (isRecord(content)) return content;
  return (typeof content === 'string' && parseRecord(content)) || pushed;
}

/** Tells every renderer of the window when a tool's output says that data has changed. */
export function announceToolUpdate(output: unknown): void {
  const { event } =
    (typeof output === 'string' ? parseRecord(output) : isRecord(output) ? output : null) ?? {};
  if (isRecord(event) && event.type === UPDATE_TOPIC) firePageEvent(pageEvents, UPDATE_EVENT, event);
}

/** Calls the listener for each update that is meant for the renderer. */
export function onRendererUpdated(rendererId: string, listener: (update: JsonRecord) => void): () => void {
  const receive = (update: JsonRecord | null) => {
    if (!update) return;
    const isMeant =
      typeof update.rendererId !== 'string' || ['', rendererId].includes(update.rendererId.trim());
    if (isMeant) listener(update);
  };
  const receiveEvent = (event: Event) => {
    if (event instanceof CustomEvent && isRecord(event.detail)) receive(event.detail);
  };
  pageEvents.addEventListener(UPDATE_EVENT, receiveEvent);
  const stops = [
    onProjectEventChanged((event) => receive(readRendererUpdate(event))),
    onChatStreamEvent((envelope) => {
      if (envelope.type === 'event') receive(readRendererUpdate(envelope.event));
    }),
  ];
  return () => {
    pageEvents.removeEventListener(UPDATE_EVENT, receiveEvent);
    for (const stop of stops) stop();
  };
}
