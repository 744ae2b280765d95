/*
 * Describes what a page asks of its own window and of the desktop around it: window state,
 * clipboard, menu, and the windows for file previews and plugin renderers. Most entries are
 * requests that answer a promise, while minimizing and maximizing are plain messages without
 * payload or answer.
 */
import type { AppLocale } from '../locale';
import type {
  ApplicationMenuEntry,
  FilePreviewPayload,
  LeavingAnswer,
  MenuChoice,
  PluginRendererPayload,
  WindowConfig,
} from '../window_records';
import { message, request } from './table_entry';

/**
 * A message entry has no effect field, and its member returns `void`, so a caller can't await
 * minimizeWindow or learn whether it worked. The two payload reads may answer `null`, which a page
 * has to handle before it draws. writeClipboardImage takes a buffer or a view on one and answers a
 * boolean, unlike writeClipboardText, which answers nothing.
 */
export const windowBridge = {
  getWindowConfig: request<void, WindowConfig>('desktop:get-window-config', 'reads'),
  /** The names of all windows; the page is told of changes. */
  getOpenWindows: request<void, string[]>('desktop:get-open-windows', 'reads'),
  minimizeWindow: message('desktop:window-minimize'),
  maximizeWindow: message('desktop:window-maximize'),
  openExternal: request<string, void>('desktop:open-external', 'own'),
  writeClipboardText: request<string, void>('desktop:write-clipboard-text', 'own'),
  writeClipboardImage: request<ArrayBuffer | ArrayBufferView, boolean>(
    'desktop:write-clipboard-image',
    'own',
  ),
  setWindowLocale: request<AppLocale, void>('desktop:set-window-locale', 'own'),
  getApplicationMenu: request<void, ApplicationMenuEntry[]>('desktop:get-application-menu', 'reads'),
  useMenuItem: request<MenuChoice, boolean>('desktop:use-menu-item', 'own'),
  answerLeavingQuestion: request<LeavingAnswer, void>('desktop:answer-leaving-question', 'own'),
  openFilePreview: request<FilePreviewPayload, true>('desktop:open-file-preview', 'own'),
  getFilePreviewPayload: request<void, FilePreviewPayload | null>(
    'desktop:get-file-preview-payload',
    'reads',
  ),
  openPluginRendererWindow: request<PluginRendererPayload, true>(
    'desktop:open-plugin-renderer-window',
    'own',
  ),
  getPluginRendererPayload: request<void, PluginRendererPayload | null>(
    'desktop:get-plugin-renderer-payload',
    'reads',
  ),
};

/** The page asks for its end by a request of the main group; the same channel also takes a plain message. */
export const windowCloseMessage = message('desktop:window-close');
