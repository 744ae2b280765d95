import { parseRecord } from '../../shared/api/json_record';
import { normalizeChatContentParts } from '../../shared/api/sessions/chat_content';
import { mentionedFilesOf } from './mentioned_files';

type Message = Parameters<typeof mentionedFilesOf>[0];

/** The ids of the files that were sent with a message; its text may name them, too, and others. */
export const attachedFilesOf = ({ metadataJson = '' }: Message): string[] =>
  normalizeChatContentParts(parseRecord(metadataJson)?.contentParts).flatMap((part) =>
    part.type === 'text' ? [] : part.attachmentId,
  );

/** The ids of all files that a model gets with a message. */
export const filesOf = (message: Message): string[] => {
  const mentioned = mentionedFilesOf(message).flatMap((file) =>
    'attachmentId' in file ? file.attachmentId : [],
  );
  return [...new Set([...attachedFilesOf(message), ...mentioned])];
};
