import type {
  AssistantHistory,
  AssistantSessionSummary,
  StartAssistantChatInput,
  SteerChatAnswer,
  SteerChatInput,
  StopAssistantChatInput,
  StopAssistantChatResult,
} from '../sessions/types';
import { request } from './table_entry';

export const assistantBridge = {
  createAssistantSession: request<void, AssistantSessionSummary>('desktop:assistant-session-create'),
  listAssistantSessions: request<void, AssistantSessionSummary[]>('desktop:assistant-session-list'),
  getAssistantHistory: request<{ sessionId: string }, AssistantHistory>('desktop:assistant-session-history'),
  startAssistantChat: request<StartAssistantChatInput, void>('desktop:assistant-chat-start'),
  stopAssistantChat: request<StopAssistantChatInput, StopAssistantChatResult>('desktop:assistant-chat-stop'),
  steerAssistantChat: request<SteerChatInput, SteerChatAnswer>('desktop:assistant-chat-steer'),
};
