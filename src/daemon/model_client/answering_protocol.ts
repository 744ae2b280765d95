/** The protocols that need no more than an address and a key. */
export const ANSWERING_PROTOCOLS = ['openai-compatible', 'openai-responses', 'anthropic', 'gemini'] as const;

export type AnsweringProtocol = (typeof ANSWERING_PROTOCOLS)[number];
