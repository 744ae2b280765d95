/*
 * Declares the calls for the assistant's sessions and for a running chat, each bound to its
 * channel and its types.
 */
import type {
  AssistantHistory,
  AssistantSessionSummary,
  StartAssistantChatInput,
  SteerChatAnswer,
  SteerChatInput,
  StopAssistantChatInput,
  StopAssistantChatResult,
} from '../sessions/types';
import { byDaemon, request } from './table_entry';

/**
 * The three session calls are wrapped in `byDaemon`, the three chat calls are not; a new entry has
 * to choose. Starting a chat answers nothing, so a caller gets no text from it, while stopping and
 * steering answer with a result that can be looked at.
 */
export const assistantBridge = {
  createAssistantSession: byDaemon(
    request<void, AssistantSessionSummary>('desktop:assistant-session-create', 'unannounced'),
  ),
  listAssistantSessions: byDaemon(
    request<void, AssistantSessionSummary[]>('desktop:assistant-session-list', 'reads'),
  ),
  getAssistantHistory: byDaemon(
    request<{ sessionId: string }, AssistantHistory>('desktop:assistant-session-history', 'reads'),
  ),
  startAssistantChat: request<StartAssistantChatInput, void>('desktop:assistant-chat-start', 'announced'),
  stopAssistantChat: request<StopAssistantChatInput, StopAssistantChatResult>(
    'desktop:assistant-chat-stop',
    'announced',
  ),
  steerAssistantChat: request<SteerChatInput, SteerChatAnswer>('desktop:assistant-chat-steer', 'announced'),
};
