import { message, request } from './table_entry';

export const windowBridge = {
  getWindowConfig: request<void, unknown>('desktop:get-window-config'),
  minimizeWindow: message('desktop:window-minimize'),
  maximizeWindow: message('desktop:window-maximize'),
  openExternal: request<unknown, unknown>('desktop:open-external'),
  writeClipboardText: request<unknown, unknown>('desktop:write-clipboard-text'),
  writeClipboardImage: request<unknown, unknown>('desktop:write-clipboard-image'),
  setWindowLocale: request<unknown, unknown>('desktop:set-window-locale'),
  openFilePreview: request<unknown, unknown>('desktop:open-file-preview'),
  getFilePreviewPayload: request<void, unknown>('desktop:get-file-preview-payload'),
  openPluginRendererWindow: request<unknown, unknown>('desktop:open-plugin-renderer-window'),
  getPluginRendererPayload: request<void, unknown>('desktop:get-plugin-renderer-payload'),
};
