/*
 * Describes the values that are pushed to the page without its asking: daemon status, chat
 * streams, queue and task changes, downloads, app updates and window events. Each entry is just a
 * kind and a channel; the value type lives in the compiler alone. MembersOf turns an entry into a
 * function that takes a callback and gives back a function without arguments.
 */
import type {
  AppUpdateApplyResult,
  AppUpdateAvailableEvent,
  AppUpdateCheckResult,
  AppUpdateDownloadedEvent,
  AppUpdateDownloadProgress,
} from '../app_update_records';
import type { BrowserSessionStatus } from '../browser_records';
import type { BrowserTabsState } from '../browser_tabs';
import type { DownloadNotice } from '../browser_view';
import type { DaemonStatusPayload } from '../daemon_status';
import type { ProcessMetricsSnapshot } from '../process_metrics';
import type { ProjectEvent } from '../project_records';
import type { ChatStreamEnvelope, QueueState } from '../sessions/types';
import type { ExecutionTaskItem } from '../task_records';
import type { VoiceModelDownloadProgress, VoiceTranscriptionEvent } from '../voice_records';
import type { FilePreviewPayload, LeavingQuestion, PluginRendererPayload } from '../window_records';
import { listener } from './table_entry';

/**
 * The type argument is a promise by the sender, and no entry here checks it: a sender that changes
 * its value must change the type too. For example,
 * `listener<string[]>('desktop:open-windows-changed')` yields a member whose callback gets a
 * `string[]`, the same type that getOpenWindows answers. The two chat streams share one envelope
 * type but use separate channels, so a listener on one hears nothing of the other.
 * onWindowMinimized passes `null`, as the event itself is the news.
 */
export const pushesBridge = {
  onDaemonStatusChanged: listener<DaemonStatusPayload>('desktop:daemon-status-changed'),
  onChatStreamEvent: listener<ChatStreamEnvelope>('desktop:chat-stream-event'),
  onAssistantChatStreamEvent: listener<ChatStreamEnvelope>('desktop:assistant-chat-stream-event'),
  onQueueUpdated: listener<QueueState>('desktop:queue-updated'),
  onProjectEventChanged: listener<ProjectEvent>('desktop:project-event-changed'),
  onTaskEvent: listener<ExecutionTaskItem>('desktop:task-event'),
  onBrowserSessionChanged: listener<BrowserSessionStatus>('desktop:browser-session-changed'),
  onInAppBrowserTabsUpdated: listener<BrowserTabsState>('desktop:browser-tabs-updated'),
  onFilePreviewPayload: listener<FilePreviewPayload>('desktop:file-preview-payload'),
  onPluginRendererPayload: listener<PluginRendererPayload>('desktop:plugin-renderer-payload'),
  onVoiceModelProgress: listener<VoiceModelDownloadProgress>('desktop:voice-model-download-progress'),
  onVoiceTranscriptionEvent: listener<VoiceTranscriptionEvent>('desktop:voice-transcription-event'),
  onAppUpdateDownloadProgress: listener<AppUpdateDownloadProgress>('desktop:app-update-download-progress'),
  onAppUpdateDownloaded: listener<AppUpdateDownloadedEvent>('desktop:app-update-downloaded'),
  onAppUpdateStartupResult: listener<AppUpdateCheckResult>('desktop:app-update-startup-result'),
  onAppUpdateAvailable: listener<AppUpdateAvailableEvent>('desktop:app-update-available'),
  onAppUpdateApplied: listener<AppUpdateApplyResult>('desktop:app-update-applied'),
  onOpenWindowsChanged: listener<string[]>('desktop:open-windows-changed'),
  /** Also when it was closed and goes on out of sight, or until its words are written down. */
  onWindowMinimized: listener<null>('desktop:window-minimized'),
  onLeavingQuestion: listener<LeavingQuestion>('desktop:leaving-question'),
  onDownloadEnded: listener<DownloadNotice>('desktop:download-ended'),
  onProcessMetrics: listener<ProcessMetricsSnapshot>('perf:process-metrics'),
};
