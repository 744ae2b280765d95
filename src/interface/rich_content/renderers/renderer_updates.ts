import { isRecord, type JsonRecord, parseRecord } from '../../../shared/api/json_record';
import { TEXT_RENDERER_ID } from '../../../shared/core_extension';
import { onAnnouncement } from '../../stores/announcements';
import { onFileNews } from '../../stores/file_news';
import { firePageEvent, pageEvents } from '../../stores/page_events';

const UPDATE_EVENT = 'tessarin:plugin-renderer-updated';
const UPDATE_TOPIC = 'plugin.renderer.updated';

/** Tells every renderer of the window when a tool's output says that data has changed. */
export function announceToolUpdate(output: unknown): void {
  const { event } =
    (typeof output === 'string' ? parseRecord(output) : isRecord(output) ? output : null) ?? {};
  if (isRecord(event) && event.type === UPDATE_TOPIC) firePageEvent(pageEvents, UPDATE_EVENT, event);
}

/** Calls the listener for each update that is meant for the renderer; for that of texts, also after functions that write. */
export function onRendererUpdated(rendererId: string, listener: (update: JsonRecord) => void): () => void {
  const receive = (update: JsonRecord) => {
    const isMeant =
      typeof update.rendererId !== 'string' || ['', rendererId].includes(update.rendererId.trim());
    if (isMeant) listener(update);
  };
  const receiveEvent = (event: Event) => {
    if (event instanceof CustomEvent && isRecord(event.detail)) receive(event.detail);
  };
  pageEvents.addEventListener(UPDATE_EVENT, receiveEvent);
  const stopAnnouncements = onAnnouncement(
    UPDATE_TOPIC,
    ['topic', 'eventType', 'type', 'operation'],
    ({ event, payload }) => receive(payload ?? event),
  );
  const stopFileNews = rendererId === TEXT_RENDERER_ID ? onFileNews(() => listener({})) : undefined;
  return () => {
    pageEvents.removeEventListener(UPDATE_EVENT, receiveEvent);
    stopAnnouncements();
    stopFileNews?.();
  };
}
