export const contextSources = ['system', 'history', 'tools', 'reference', 'currentUser'] as const;
type ContextSource = (typeof contextSources)[number];

export interface ToolUse {
  id: string;
  toolName: string;
  status: string;
  durationMs: number;
  /** The call went on in the background. */
  isAsync?: boolean;
  argumentTokens?: number;
  resultTokens?: number;
  resultBytes?: number;
  error?: string;
}

export interface ModelCall {
  id: string;
  timestampUnixMs: number;
  sessionId: string;
  /** The project, or the agent, that the session belongs to. */
  agentId: string;
  providerName: string;
  modelId: string;
  category: string;
  inputTokens: number;
  /** With the thinking. */
  outputTokens: number;
  thinkingTokens: number;
  /** Parts of the input; absent when the service tells nothing of its cache. */
  cacheReadTokens?: number;
  cacheCreationTokens?: number;
  durationMs: number;
  /** `fallback_error` where another model has gone on after the failure. */
  outcome: 'success' | 'error' | 'cancelled' | 'fallback_error';
  tools: ToolUse[];
  /** The parts of the input, in tokens. */
  context?: Record<ContextSource, number>;
}
