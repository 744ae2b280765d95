/*
 * Creates the monitor when the module loads, but connects it to its sources only when the start
 * function is called. Frames, long tasks, input, chat stream events, call timings and process
 * metrics then flow into this one store, from which the panel reads. The function that starting
 * returns undoes the subscriptions first and stops the monitor last.
 */
import { logBridgeWarning } from '../../../data/bridge_access';
import { subscribeBridgeCallTimings } from '../../../data/bridge_call_timings';
import { onChatStreamEvent } from '../../../data/chat_operations';
import { getPage } from '../../../data/page';
import { followFrames } from './frame_loop';
import { PerfMonitor } from './perf_monitor';

/** Asked directly and not through the data layer, which would time the monitor's own calls. */
const host = getPage()?.reraviziVesktop ?? {};

/** The monitor of this window. */
export const perfMonitorStore = new PerfMonitor({
  host,
  isVisible: () => !document.hidden,
  log: logBridgeWarning,
});

function followLongTasks(): () => void {
  const observer = new PerformanceObserver((list) => {
    const latest = list.getEntries().at(-1);
    // Of a batch only the last entry counts, and none does while the window is hidden.
    if (latest && !document.hidden) perfMonitorStore.addLongTask(latest.duration);
  });
  observer.observe({ type: 'longtask' });
  return () => observer.disconnect();
}

function followUse(): () => void {
  const inputs = ['pointermove', 'pointerdown', 'wheel', 'keydown'] as const;
  const noteUse = () => perfMonitorStore.noteUse();
  // Capturing on the window notices input even if a handler further in stops it from spreading.
  for (const name of inputs) window.addEventListener(name, noteUse, { capture: true, passive: true });
  const stopFollowingAnswers = onChatStreamEvent(noteUse);
  return () => {
    // Removal has to repeat the capture flag to find the listener; passive plays no part in that.
    for (const name of inputs) window.removeEventListener(name, noteUse, { capture: true });
    stopFollowingAnswers();
  };
}

/** Lets the monitor see what goes on in the window, until the answer is called. */
export function startPerfMonitor(): () => void {
  const followVisibility = () => perfMonitorStore.handleVisibility();
  document.addEventListener('visibilitychange', followVisibility);
  const removals = [
    followFrames(window, {
      onFrame: (timestamp) => perfMonitorStore.frames.countFrame(timestamp, Date.now()),
      needsMore: () => !perfMonitorStore.frames.isSettled,
      onPause: () => perfMonitorStore.frames.pause(Date.now()),
    }),
    followLongTasks(),
    followUse(),
    subscribeBridgeCallTimings((timing) => perfMonitorStore.addCall(timing)),
    host.onProcessMetrics?.((snapshot) => perfMonitorStore.ingestProcessMetrics(snapshot)) ?? (() => {}),
    () => document.removeEventListener('visibilitychange', followVisibility),
  ];
  // Asks for a snapshot at once instead of waiting for a pushed one. Without this method on the
  // host the whole chain is skipped.
  host
    .getProcessMetrics?.()
    .then((snapshot) => perfMonitorStore.ingestProcessMetrics(snapshot))
    .catch(() => {});
  return () => {
    for (const remove of removals) remove();
    perfMonitorStore.stop();
  };
}
