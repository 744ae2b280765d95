import type { ProviderMetadata } from 'ai';
import type { AnsweringProtocol } from './answering_protocol';

/** What the client library calls a service of the `openai-compatible` kind. */
export const SERVICE_NAME = 'service';

export type Tuning = ProviderMetadata;

const THINKING_TOKENS: Readonly<Record<string, number>> = {
  minimal: 1024,
  low: 2048,
  medium: 8192,
  high: 16_384,
  max: 32_768,
  xhigh: 32_768,
};

/**
 * How a request asks for reasoning and for a service tier. Models of one protocol understand different
 * forms, and nobody says which: when one is refused, the next is tried, the last of which asks for nothing.
 */
export function listTunings(
  protocol: AnsweringProtocol,
  { reasoningEffort, serviceTier }: { reasoningEffort: string | null; serviceTier: string | null },
): readonly [Tuning, ...Tuning[]] {
  const effort = reasoningEffort ?? undefined;
  const budget = THINKING_TOKENS[effort ?? ''] ?? THINKING_TOKENS.medium;
  switch (protocol) {
    case 'openai-responses': {
      // Nothing stays at the service: the next request repeats the conversation.
      const plain = { store: false };
      const tuned = {
        ...plain,
        ...(effort && { reasoningEffort: effort }),
        ...(serviceTier && { serviceTier }),
      };
      return [{ openai: { ...tuned, reasoningSummary: 'auto' } }, { openai: tuned }, { openai: plain }];
    }
    case 'anthropic':
      if (!effort) return [{}];
      return [
        { anthropic: { thinking: { type: 'adaptive', display: 'summarized' }, effort } },
        { anthropic: { thinking: { type: 'enabled', budgetTokens: budget ?? 0 } } },
        {},
      ];
    case 'gemini': {
      const google = (thinking: Tuning[string]) => ({
        google: { thinkingConfig: { ...thinking, includeThoughts: true } },
      });
      if (!effort) return [google({}), {}];
      return [google({ thinkingLevel: effort }), google({ thinkingBudget: budget ?? 0 }), {}];
    }
    case 'openai-compatible':
      if (!effort && !serviceTier) return [{}];
      return [
        {
          [SERVICE_NAME]: {
            ...(effort && { reasoningEffort: effort }),
            ...(serviceTier && { service_tier: serviceTier }),
          },
        },
        {},
      ];
  }
}
