import type { FilePart, ModelMessage } from 'ai';
import { recordOf } from '../../shared/api/json_record';
import { estimateTokens } from '../models/context_usage';
import { listPictures } from './pictures';

/** What a page may take beside its text, for those who look at it, too. */
const TOKENS_PER_PAGE = 800;

/** A document as it is, with what stands in its place for a service that doesn't take it. */
export interface DocumentPart extends FilePart {
  /** `lack` tells the user what isn't in the text. */
  providerOptions: { instead: { id: string; text: string; tokens: number; lack: string } };
}

function readDocument({ data, filename = '', providerOptions }: FilePart) {
  const { id, tokens, lack } = recordOf(providerOptions?.instead);
  const bytes = data instanceof Uint8Array ? data.length : 0;
  return { id: String(id), name: filename, tokens: Number(tokens), lack: String(lack), bytes };
}

export const listDocuments = (messages: readonly ModelMessage[]) =>
  messages.flatMap(({ role, content }) =>
    role === 'user' && typeof content !== 'string'
      ? content.filter((part) => part.type === 'file').map(readDocument)
      : [],
  );

export const tokensOfDocument = (text: string, pages: number): number =>
  estimateTokens(text) + pages * TOKENS_PER_PAGE;

export const insteadOf = ({ filename = '', providerOptions }: FilePart): string => {
  const { text } = providerOptions?.instead ?? {};
  return typeof text === 'string' ? text : `[The file ${filename}]`;
};

/** The documents of the latest question of which a service was sent only a part, as it gets their text. */
export function listShortened(asked: readonly ModelMessage[], sent: readonly ModelMessage[]) {
  const whole = new Set(listDocuments(sent).map(({ id }) => id));
  const latest = asked.filter(({ role }) => role === 'user').slice(-1);
  return listDocuments(latest).filter(({ id, lack }) => lack !== '' && !whole.has(id));
}

export const hasDocuments = (messages: readonly ModelMessage[]): boolean =>
  listDocuments(messages).length > 0;

/** The largest documents, and those about as large, where no picture is larger. */
export function listHeavyDocuments(messages: readonly ModelMessage[]) {
  const documents = listDocuments(messages);
  const largest = Math.max(...documents.map(({ bytes }) => bytes));
  const isForPicture = listPictures(messages).some(({ bytes }) => bytes >= largest);
  return isForPicture ? [] : documents.filter(({ bytes }) => bytes > largest / 2);
}

/** Their text in place of documents: of all, or of those with certain ids. */
export function withoutDocuments(
  messages: readonly ModelMessage[],
  isRefused: (id: string) => boolean = () => true,
): ModelMessage[] {
  return messages.map((message) => {
    if (message.role !== 'user' || typeof message.content === 'string') return message;
    const content = message.content.map((part) =>
      part.type === 'file' && isRefused(readDocument(part).id)
        ? { type: 'text' as const, text: insteadOf(part) }
        : part,
    );
    return { ...message, content };
  });
}
