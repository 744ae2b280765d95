import { parseRecord } from '../../shared/api/json_record';
import { mentionedFilesOf } from '../attachments/mentioned_files';
import type { StoredMessage } from '../sessions/session_records';
import { filesOf } from './given_up';

/** They find nothing but what the agent itself has written. */
const OWN_TOOLS = /^(?:agent\.(?:profile|memory)\.\w+|file\.write)$/;

/** Whether there is more in it than the user and the agent itself have said: files, what tools have found, other agents. */
export function hasForeignWords(message: StoredMessage): boolean {
  return (
    parseRecord(message.metadataJson ?? '')?.originSourceType === 'connector' ||
    filesOf(message).length > 0 ||
    (message.source ?? 'user') !== 'user' ||
    mentionedFilesOf(message).some((file) => 'attachmentId' in file) ||
    (message.orderedParts ?? []).some(
      (part) => part.type === 'tool' && part.status === 'success' && !OWN_TOOLS.test(part.name),
    )
  );
}
