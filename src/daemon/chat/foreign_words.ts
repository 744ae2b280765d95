import { parseRecord } from '../../shared/api/json_record';
import { filesOf } from '../attachments/message_files';
import type { StoredMessage } from '../sessions/session_records';

/** They find nothing but what the agent itself has written. */
const OWN_TOOLS = /^(?:agent\.(?:profile|memory)\.\w+|file\.write)$/;

/** Whether there is more in it than the user and the agent itself have said: files, what tools have found, other agents. */
export function hasForeignWords(message: StoredMessage): boolean {
  return (
    parseRecord(message.metadataJson ?? '')?.originSourceType === 'connector' ||
    filesOf(message).length > 0 ||
    (message.source ?? 'user') !== 'user' ||
    (message.orderedParts ?? []).some(
      (part) => part.type === 'tool' && part.status === 'success' && !OWN_TOOLS.test(part.name),
    )
  );
}

/** What the user himself writes about a project group: strangers reach its folder and its connectors alone. */
const GROUP_TOOLS = /^(?:knowledge\.read|team\.member\.list)$/;

/** Whether strangers may speak in it. Other agents of the user count only where strangers may have spoken to them. */
export function hasStrangersWords(message: StoredMessage): boolean {
  const isOwn = parseRecord(message.metadataJson ?? '')?.isOwn === true;
  return hasForeignWords({
    ...message,
    source: isOwn ? 'user' : message.source,
    orderedParts: message.orderedParts?.filter(
      (part) => part.type !== 'tool' || !(part.isOwn || GROUP_TOOLS.test(part.name)),
    ),
  });
}
