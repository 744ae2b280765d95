import type { FilePart, ModelMessage } from 'ai';
import { estimateTokens } from '../models/context_usage';

/** What a page may take beside its text, for those who look at it, too. */
const TOKENS_PER_PAGE = 800;

/** A document as it is, with what stands in its place for a service that doesn't take it. */
export interface DocumentPart extends FilePart {
  providerOptions: { instead: { text: string; tokens: number } };
}

export const tokensOfDocument = (text: string, pages: number): number =>
  estimateTokens(text) + pages * TOKENS_PER_PAGE;

export const insteadOf = ({ filename = '', providerOptions }: FilePart): string => {
  const { text } = providerOptions?.instead ?? {};
  return typeof text === 'string' ? text : `[The file ${filename}]`;
};

export const hasDocuments = (messages: readonly ModelMessage[]): boolean =>
  messages.some(
    ({ role, content }) =>
      role === 'user' && Array.isArray(content) && content.some(({ type }) => type === 'file'),
  );

export function withoutDocuments(messages: readonly ModelMessage[]): ModelMessage[] {
  return messages.map((message) => {
    if (message.role !== 'user' || typeof message.content === 'string') return message;
    const content = message.content.map((part) =>
      part.type === 'file' ? { type: 'text' as const, text: insteadOf(part) } : part,
    );
    return { ...message, content };
  });
}
