import { request } from './table_entry';

export const assistantBridge = {
  createAssistantSession: request<void, unknown>('desktop:assistant-session-create'),
  listAssistantSessions: request<void, unknown>('desktop:assistant-session-list'),
  getAssistantHistory: request<unknown, unknown>('desktop:assistant-session-history'),
  startAssistantChat: request<unknown, unknown>('desktop:assistant-chat-start'),
  stopAssistantChat: request<unknown, unknown>('desktop:assistant-chat-stop'),
  steerAssistantChat: request<unknown, unknown>('desktop:assistant-chat-steer'),
};
