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

export const assistantBridge = {
  createAssistantSession: byDaemon(
    request<void, AssistantSessionSummary>('desktop:assistant-session-create'),
  ),
  listAssistantSessions: byDaemon(request<void, AssistantSessionSummary[]>('desktop:assistant-session-list')),
  getAssistantHistory: byDaemon(
    request<{ sessionId: string }, AssistantHistory>('desktop:assistant-session-history'),
  ),
  startAssistantChat: request<StartAssistantChatInput, void>('desktop:assistant-chat-start'),
  stopAssistantChat: request<StopAssistantChatInput, StopAssistantChatResult>('desktop:assistant-chat-stop'),
  steerAssistantChat: request<SteerChatInput, SteerChatAnswer>('desktop:assistant-chat-steer'),
};
