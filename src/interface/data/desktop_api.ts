/** Every operation by which the interface reaches the host. */
export {
  AG_UI_EVENT_TYPES,
  chatContentMessageParts,
  chatContentTransport,
  isAgUiEventType,
  mapAgUiTypeToEventType,
  mapEventTypeToAgUiType,
  normalizeAgUiStreamEvent,
  normalizeChatContentParts,
  normalizeChatOutgoingContent,
  resolveAssistantChatTransport,
  toAgUiEventEnvelope,
} from '../../shared/api/sessions/types';
export * from './attachment_operations';
export { getBridge, isDesktopBridgeAvailable, logBridgeWarning, plainSnapshot } from './bridge_access';
export * from './chat_operations';
export * from './clipboard_operations';
export * from './context_strategy';
export * from './daemon_status';
export * from './model_operations';
export * from './project_operations';
export * from './provider_operations';
export * from './queue_operations';
export * from './resource_operations';
export * from './session_operations';
export * from './space_settings_operations';
export * from './usage_operations';
export * from './window_operations';
