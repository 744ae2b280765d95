/*
 * Wires one UiPerfTracer into the page, once per window. Bridge calls reach it through an override
 * property that wraps the current bridge in a recording proxy, clicks through a listener, and long
 * tasks through an observer. Debug mode switches the sampling, at the start and on its change
 * event, and a console object on the window gives access to the records and the report.
 */
import type { DesktopBridge, Page } from '../data/page';
import { DEBUG_CHANGE_EVENT, isDebugModeEnabled } from '../stores/debug_mode';
import { createUiPerfBridgeProxy, isUiPerfProxy } from './ui_perf_bridge_proxy';
import { buildUiPerfReport } from './ui_perf_report';
import { type TracedPage, UiPerfTracer } from './ui_perf_tracer';

declare global {
  interface Window {
    __uiPerfInstalled?: boolean;
    /** For the developer console. */
    __tessarinPerf?: ReturnType<typeof createConsole>;
  }
}

type PerfWindow = Page & TracedPage & Pick<Window, '__uiPerfInstalled' | '__tessarinPerf'>;

function createConsole(tracer: UiPerfTracer, setSampling: (sampling: boolean) => void) {
  return {
    traces: tracer.traces,
    ipcLog: tracer.ipcLog,
    // An accessor, as clear() puts a new string in the tracer; a plain property would keep the old
    // time.
    get clearedAtIso() {
      return tracer.clearedAtIso;
    },
    set clearedAtIso(time) {
      tracer.clearedAtIso = time;
    },
    get sampling() {
      return tracer.sampling;
    },
    startSampling: () => setSampling(true),
    stopSampling: () => setSampling(false),
    clear: () => tracer.clear(),
    report: () => buildUiPerfReport(tracer),
  };
}

/** Puts a recording proxy between the data layer and whatever bridge the page has at the time. */
function installBridgeOverride(page: PerfWindow, tracer: UiPerfTracer): void {
  // Remembers the latest bridge and its proxy, so repeated reads of the override give the same
  // object until the bridge changes.
  let wrapped: { bridge: DesktopBridge; proxy: DesktopBridge } | undefined;

  function wrap(bridge: DesktopBridge): DesktopBridge {
    if (wrapped?.bridge !== bridge) {
      // A bridge that is such a proxy already is used as it is; a second layer would record its
      // calls again.
      const proxy = isUiPerfProxy(bridge)
        ? bridge
        : createUiPerfBridgeProxy(bridge, (...call) => tracer.recordBridgeCall(...call));
      wrapped = { bridge, proxy };
    }
    return wrapped.proxy;
  }

  // Read before the property is redefined, then assigned through the new setter, so that an
  // existing override is wrapped as well.
  const earlier = page.__desktopBridgeOverride;
  Object.defineProperty(page, '__desktopBridgeOverride', {
    configurable: true,
    enumerable: true,
    get: () => (page.reraviziVesktop ? wrap(page.reraviziVesktop) : wrapped?.proxy),
    set(bridge: unknown) {
      if (typeof bridge === 'object' && bridge !== null) wrap(bridge);
      else wrapped = undefined;
    },
  });
  page.__desktopBridgeOverride = earlier;
}

function installOn(page: PerfWindow): void {
  if (page.__uiPerfInstalled) return;
  page.__uiPerfInstalled = true;
  const tracer = new UiPerfTracer(page);
  let longTasks: PerformanceObserver | undefined;

  function setSampling(sampling: boolean): void {
    tracer.setSampling(sampling);
    // The observer is made when sampling first starts and then kept; while sampling is off no
    // trace is open, and addLongTask drops what it gets.
    if (!sampling || longTasks) return;
    longTasks = new PerformanceObserver((list) => {
      for (const task of list.getEntries()) tracer.addLongTask(task);
    });
    longTasks.observe({ type: 'longtask', buffered: true });
  }

  page.__tessarinPerf = createConsole(tracer, setSampling);
  setSampling(isDebugModeEnabled());
  // Capture runs ahead of the handlers on the clicked element, so the calls they make fall into
  // the trace of this click.
  page.addEventListener(
    'click',
    ({ target }) => tracer.beginInteraction(target instanceof Element ? target : null),
    { capture: true },
  );
  page.addEventListener(DEBUG_CHANGE_EVENT, (event) => {
    const detail: unknown = event instanceof CustomEvent ? event.detail : undefined;
    setSampling(typeof detail === 'boolean' ? detail : isDebugModeEnabled());
  });
  installBridgeOverride(page, tracer);
}

/**
 * Logs every bridge call of this window, and measures its clicks while debug mode is on. The shell calls it when it
 * is created, and a window of the route `plugin-renderer` when it first shows another one; again does nothing.
 */
export function installUiPerfTracing(): void {
  if (typeof window !== 'undefined') installOn(window);
}
