import { parseRecord } from '../../shared/api/json_record';
import { mentionedFilesOf } from '../attachments/mentioned_files';
import { attachedFilesOf } from '../attachments/message_files';
import type { StoredMessage } from '../sessions/session_records';

/** They find nothing but what the user and the agent itself have written. */
const OWN_TOOLS = /^(?:agent\.(?:profile|memory)\.\w+|file\.write|knowledge\.read|team\.member\.list)$/;

/** Whether neither the user nor the agent has said it: an event has, or an agent that has heard others. */
export function isOfOthers({ source = 'user', metadataJson = '' }: StoredMessage): boolean {
  const { originSourceType, isOwn } = parseRecord(metadataJson) ?? {};
  return originSourceType === 'connector' || (source !== 'user' && isOwn !== true);
}

/** Whether others may speak in it: also in files, whose names they choose, too, and in what tools have found. */
export const hasForeignWords = (message: StoredMessage): boolean =>
  isOfOthers(message) ||
  attachedFilesOf(message).length > 0 ||
  mentionedFilesOf(message).length > 0 ||
  (message.orderedParts ?? []).some(
    (part) => part.type === 'tool' && part.status === 'success' && !part.isOwn && !OWN_TOOLS.test(part.name),
  );
