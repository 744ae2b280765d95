import type { DaemonStatusPayload } from '../daemon_status';
import type { ProjectEvent } from '../project_records';
import type { ChatStreamEnvelope, QueueState } from '../sessions/types';
import type { FilePreviewPayload, PluginRendererPayload } from '../window_records';
import { listener } from './table_entry';

export const pushesBridge = {
  onDaemonStatusChanged: listener<DaemonStatusPayload>('desktop:daemon-status-changed'),
  onChatStreamEvent: listener<ChatStreamEnvelope>('desktop:chat-stream-event'),
  onAssistantChatStreamEvent: listener<ChatStreamEnvelope>('desktop:assistant-chat-stream-event'),
  onQueueUpdated: listener<QueueState>('desktop:queue-updated'),
  onProjectEventChanged: listener<ProjectEvent>('desktop:project-event-changed'),
  onTaskEvent: listener<unknown>('desktop:task-event'),
  onBrowserSessionChanged: listener<unknown>('desktop:browser-session-changed'),
  onInAppBrowserTabsUpdated: listener<unknown>('desktop:browser-tabs-updated'),
  onFilePreviewPayload: listener<FilePreviewPayload>('desktop:file-preview-payload'),
  onPluginRendererPayload: listener<PluginRendererPayload>('desktop:plugin-renderer-payload'),
  onVoiceModelProgress: listener<unknown>('desktop:voice-model-download-progress'),
  onVoiceTranscriptionEvent: listener<unknown>('desktop:voice-transcription-event'),
  onAppUpdateDownloadProgress: listener<unknown>('desktop:app-update-download-progress'),
  onAppUpdateDownloaded: listener<unknown>('desktop:app-update-downloaded'),
  onAppUpdateStartupResult: listener<unknown>('desktop:app-update-startup-result'),
  onAppUpdateAvailable: listener<unknown>('desktop:app-update-available'),
  onAppUpdateApplied: listener<unknown>('desktop:app-update-applied'),
  onProcessMetrics: listener<unknown>('perf:process-metrics'),
};
