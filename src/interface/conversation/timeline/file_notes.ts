/*
 * Finds each user message with files that is directly followed by an answer, collects the failed
 * reads of those files from the answer, and puts their errors on the file parts. Two weak maps
 * remember the changed records, so that repeated calls with the same records return the same
 * objects.
 */
import { parseRecord, textOf } from '../../../shared/api/json_record';
import type { ChatMessage, MessagePart } from '../../messages/records/chat_message';
import { changeEach } from '../../messages/records/message_parts';
import { isFile, isToolCall, type Messages } from '../../messages/records/message_reading';

type Notes = ReadonlyMap<string, string>;

/** An answer begins with what could not be read for it. */
function readNote(part: MessagePart): [attachmentId: string, note: string] | null {
  if (!isToolCall(part) || part.name !== 'file.read' || !part.isError) return null;
  const note = part.errorText || part.resultText || '';
  return [textOf(parseRecord(part.argumentsJson ?? '') ?? {}, 'attachmentId'), note];
}

const noted = new WeakMap<ChatMessage, { key: string; message: ChatMessage }>();

/** Answers the same record for the same notes: the answer below grows word by word. */
function withNotes(question: ChatMessage, notes: Notes): ChatMessage {
  // Holds ids and notes, such as `[["att long.log","too long"]]`. One result is kept for each
  // question, and other notes replace it.
  const key = JSON.stringify([...notes]);
  const known = noted.get(question);
  if (known?.key === key) return known.message;
  const parts = changeEach(question.parts, (part) => {
    const note = isFile(part) ? notes.get(part.attachmentId ?? '') : undefined;
    return note ? { ...part, note } : part;
  });
  const message = { ...question, parts };
  noted.set(question, { key, message });
  return message;
}

const shortened = new WeakMap<ChatMessage, ChatMessage>();

function withoutNotes(answer: ChatMessage, notes: Notes): ChatMessage {
  const known = shortened.get(answer);
  if (known) return known;
  // Parts that are no failed read look up the empty id, which is never among the notes, and so
  // stay.
  const parts = answer.parts.filter((part) => !notes.has(readNote(part)?.[0] ?? ''));
  const message = { ...answer, parts };
  shortened.set(answer, message);
  return message;
}

/** Notes on files that the model couldn't read stand at the files, not in the answer. */
export function moveFileNotes(messages: Messages): Messages {
  let moved: ChatMessage[] | null = null;
  for (const [index, question] of messages.entries()) {
    const answer = messages[index + 1];
    if (question.role !== 'user' || answer?.role !== 'assistant' || !question.parts.some(isFile)) continue;
    // Files without an id are left out, so the empty id can't match below.
    const ids = new Set(question.parts.flatMap((part) => (isFile(part) && part.attachmentId) || []));
    const notes = new Map<string, string>();
    for (const part of answer.parts) {
      const [id = '', note = ''] = readNote(part) ?? [];
      // A later failure for the same file replaces the earlier note.
      if (ids.has(id)) notes.set(id, note);
    }
    if (notes.size === 0) continue;
    // Copied at the first change only; without one the caller gets its own array back and memoized
    // work stays valid.
    moved ??= [...messages];
    moved[index] = withNotes(question, notes);
    moved[index + 1] = withoutNotes(answer, notes);
  }
  return moved ?? messages;
}
