import type { WindowPort } from '../../../platform/window_port';
import type { ListenerEntry } from '../../../shared/api/bridge/table_entry';
import type { WindowBinding } from './window_binding';

/** Whether the window's page can still receive anything. */
export function isWindowUsable({ isClosing, window }: WindowBinding): boolean {
  return !isClosing && !window.isDestroyed && !window.page.isDestroyed;
}

/** Sends a value to the page's listeners at once; a window on its way out gets nothing. */
export function pushToWindow<Value>(binding: WindowBinding, entry: ListenerEntry<Value>, value: Value): void {
  if (isWindowUsable(binding)) binding.window.page.send(entry.channel, value);
}

/** The same for what concerns the application and not what the window does with the daemon. */
export function pushToPage<Value>(window: WindowPort, entry: ListenerEntry<Value>, value: Value): void {
  if (!window.isDestroyed && !window.page.isDestroyed) window.page.send(entry.channel, value);
}
