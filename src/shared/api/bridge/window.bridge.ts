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

export const windowBridge = {
  getWindowConfig: request<void, WindowConfig>('desktop:get-window-config'),
  minimizeWindow: message('desktop:window-minimize'),
  maximizeWindow: message('desktop:window-maximize'),
  openExternal: request<string, void>('desktop:open-external'),
  writeClipboardText: request<string, void>('desktop:write-clipboard-text'),
  writeClipboardImage: request<ArrayBuffer | ArrayBufferView, boolean>('desktop:write-clipboard-image'),
  setWindowLocale: request<AppLocale, void>('desktop:set-window-locale'),
  getApplicationMenu: request<void, ApplicationMenuEntry[]>('desktop:get-application-menu'),
  useMenuItem: request<MenuChoice, boolean>('desktop:use-menu-item'),
  answerLeavingQuestion: request<LeavingAnswer, void>('desktop:answer-leaving-question'),
  openFilePreview: request<FilePreviewPayload, true>('desktop:open-file-preview'),
  getFilePreviewPayload: request<void, FilePreviewPayload | null>('desktop:get-file-preview-payload'),
  openPluginRendererWindow: request<PluginRendererPayload, true>('desktop:open-plugin-renderer-window'),
  getPluginRendererPayload: request<void, PluginRendererPayload | null>(
    'desktop:get-plugin-renderer-payload',
  ),
};

/** The page asks for its end by a request of the main group; the same channel also takes a plain message. */
export const windowCloseMessage = message('desktop:window-close');
