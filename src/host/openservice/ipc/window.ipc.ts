/*
 * Wires the window entries of the bridge to the window service, the host state and the question
 * about unsaved work. The gate supplies the binding of the asking window, so a page names no
 * window when it asks to minimize, close or read a preview. What else it sends is handed on as it
 * came.
 */
import { windowBridge, windowCloseMessage } from '../../../shared/api/bridge/window.bridge';
import type { HostState } from '../../bizservice/window/host_state';
import type { UnsavedWork } from '../../bizservice/window/unsaved_work';
import type { WindowBizService } from '../../bizservice/window/window_bizservice';
import type { IpcGate } from './gate';

interface WindowIpcOptions {
  gate: IpcGate;
  windowBizService: WindowBizService;
  /**
   * Narrowed to the one method used here, so a caller can pass any object that has it.
   */
  unsavedWork: Pick<UnsavedWork, 'takeAnswer'>;
  state: Pick<HostState, 'openWindowIds'>;
}

export function registerWindowIpc(options: WindowIpcOptions): void {
  const { gate, windowBizService: service, unsavedWork, state } = options;
  // Copies four named fields, which keeps the rest of the connection, its token included, out of
  // the answer.
  gate.handle(windowBridge.getWindowConfig, ({ windowId, connection, appEnv, appVersion }) => ({
    windowId,
    daemonUrl: connection.daemonUrl,
    appEnv,
    appVersion,
  }));
  gate.handle(windowBridge.getOpenWindows, () => state.openWindowIds);
  gate.handle(windowBridge.setWindowLocale, (binding, locale) => {
    // Keeps what the service answers, not the raw request. It is set before the notification, so
    // code that reads the binding meanwhile finds the new locale.
    binding.locale = service.setWindowLocale(binding.window, locale);
    // The failure that the page has read is in the language before.
    if (binding.connection.lastError) binding.connection.notifyStatusChanged();
  });
  gate.handle(windowBridge.getApplicationMenu, () => service.getApplicationMenu());
  gate.handle(windowBridge.useMenuItem, ({ window }, choice) => service.useMenuItem(window, choice));
  gate.handle(windowBridge.answerLeavingQuestion, (_binding, answer) => unsavedWork.takeAnswer(answer));
  gate.on(windowBridge.minimizeWindow, ({ window }) => service.minimizeWindow(window));
  gate.on(windowBridge.maximizeWindow, ({ window }) => service.toggleMaximizeWindow(window));
  gate.on(windowCloseMessage, ({ window }) => service.closeWindow(window));
  gate.handle(windowBridge.openExternal, (_binding, address) => service.openExternalUrl(address));
  gate.handle(windowBridge.writeClipboardText, (_binding, text) => service.writeClipboardText(text));
  gate.handle(windowBridge.writeClipboardImage, (_binding, bytes) => service.writeClipboardImage(bytes));
  gate.handle(windowBridge.openFilePreview, (binding, payload) => service.openFilePreview(payload, binding));
  // Looked up by the id of the asking window's own page, so the page sends no id.
  gate.handle(windowBridge.getFilePreviewPayload, ({ window }) =>
    service.getFilePreviewPayload(window.page.id),
  );
  gate.handle(windowBridge.openPluginRendererWindow, (binding, payload) =>
    service.openPluginRendererWindow(payload, binding),
  );
  gate.handle(windowBridge.getPluginRendererPayload, ({ window }) =>
    service.getPluginRendererPayload(window.page.id),
  );
}
