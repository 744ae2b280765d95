import { isRecord, type JsonRecord, parseRecord } from '../../shared/api/json_record';
import { onChatStreamEvent } from '../data/chat_operations';
import { onProjectEventChanged } from '../data/project_activity_operations';

/** Something that the daemon tells all windows, and that is no part of a conversation. */
interface Announcement {
  event: JsonRecord;
  /** The record inside of the event, where it has one. */
  payload: JsonRecord | undefined;
}

/** The event as an announcement of the topic; null when it is about something else. */
function readAnnouncement(event: unknown, topic: string, members: readonly string[]): Announcement | null {
  if (!isRecord(event)) return null;
  const subject = members.map((member) => event[member]).find((value) => value != null);
  if (subject !== topic) return null;
  const content = event.payload ?? event.payloadJson;
  const payload = typeof content === 'string' ? parseRecord(content) : content;
  return { event, payload: isRecord(payload) ? payload : undefined };
}

/**
 * Calls for each announcement of the topic: daemons send them beside a conversation or by themselves. The first of the
 * members that is there names what an event is about.
 */
export function onAnnouncement(
  topic: string,
  members: readonly string[],
  callback: (announcement: Announcement) => void,
): () => void {
  const receive = (event: unknown) => {
    const announcement = readAnnouncement(event, topic, members);
    if (announcement) callback(announcement);
  };
  const removals = [
    onChatStreamEvent((envelope) => envelope.type === 'event' && receive(envelope.event)),
    onProjectEventChanged(receive),
  ];
  return () => {
    for (const remove of removals) remove();
  };
}
