/** Every operation by which the interface reaches the host. */
export * from '../../shared/api/browser_relay_address';
export {
  DEFAULT_RELAY_HOST,
  DEFAULT_RELAY_PORT,
  DEFAULT_RELAY_WS_PATH,
  MAX_RELAY_PORT,
  MIN_RELAY_PORT,
} from '../../shared/api/browser_relay_records';
export * from '../../shared/api/perf_history';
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
export * from '../browser/relay/browser_relay_labels';
export * from './agent_operations';
export * from './app_update_operations';
export * from './attachment_operations';
export { getBridge, isDesktopBridgeAvailable, logBridgeWarning, plainSnapshot } from './bridge_access';
export * from './browser_operations';
export * from './browser_relay_operations';
export * from './capability_operations';
export * from './chat_operations';
export * from './clipboard_operations';
export * from './companion_operations';
export * from './context_strategy';
export * from './cutloom_operations';
export * from './daemon_status';
export * from './extension_operations';
export * from './identity_operations';
export * from './messenger_robots';
export * from './model_operations';
export * from './project_activity_operations';
export * from './project_operations';
export * from './provider_operations';
export * from './queue_operations';
export * from './resource_operations';
export * from './session_operations';
export * from './space_operations';
export * from './space_settings_operations';
export * from './task_operations';
export * from './team_operations';
export * from './trigger_operations';
export * from './usage_operations';
export * from './user_preferences_operations';
export * from './vault_operations';
export * from './voice_operations';
export * from './window_operations';
