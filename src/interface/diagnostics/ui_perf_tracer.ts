/*
 * Follows a click until the page has settled, and keeps a log of bridge calls that goes on without
 * sampling. beginInteraction opens a trace; recordBridgeCall files one entry object both in the
 * log and in the open trace; awaitQuiet finds the moment when nothing more is coming, and seal
 * computes the breakdown and stores the trace. At most one trace is open at a time, and a new
 * click, the time cap or the end of sampling can seal it early. Calls are tied to a click by time
 * alone: a logged call made while a trace is open counts as part of it.
 */
import { plainText } from '../../shared/plain_text';
import { computeBreakdown } from './ui_perf_breakdown';
import {
  appendBounded,
  toTenths,
  UI_PERF_MAX_IPC_LOG,
  UI_PERF_MAX_TRACES,
  UI_PERF_SLOW_MS,
  type UiPerfBridgeCall,
  type UiPerfInteractionTrace,
} from './ui_perf_records';
import { describeClickTarget, summarizeBridgeResult, summarizeLoggedArgs } from './ui_perf_summaries';

/** An open trace without a call in flight ends this long after its last event. */
const UI_PERF_SEAL_QUIET_MS = 180;
const UI_PERF_TRACE_CAP_MS = 8000;

/** Carries every key that the user presses in a web page, also those of a password. */
const PAGE_INPUT_METHOD = 'sendInAppBrowserInput';

/** The part of the window that the tracer uses. */
export interface TracedPage {
  readonly performance: { now(): number };
  readonly location: { readonly hash: string };
  setTimeout(action: () => void, delay: number): number;
  clearTimeout(timer: number | undefined): void;
  requestAnimationFrame(action: () => void): number;
}

/** Measures what follows each click while sampling is on, and logs every bridge call at all times. */
export class UiPerfTracer {
  readonly traces: UiPerfInteractionTrace[] = [];
  readonly ipcLog: UiPerfBridgeCall[] = [];
  clearedAtIso = new Date().toISOString();

  private isSampling = false;
  /**
   * Guards against a second frame loop: sampling switched off and on within one frame finds the
   * old loop still pending, and that one carries on.
   */
  private isWatchingFrames = false;
  private openTrace: UiPerfInteractionTrace | null = null;
  /**
   * Clearing leaves both counters alone, so ids stay distinct even within one millisecond.
   */
  private traceCount = 0;
  private callCount = 0;
  private quietTimer: number | undefined;
  private capTimer: number | undefined;

  constructor(private readonly page: TracedPage) {}

  get sampling(): boolean {
    return this.isSampling;
  }

  setSampling(sampling: boolean): void {
    this.isSampling = sampling;
    if (!sampling) this.seal(this.openTrace);
    else if (!this.isWatchingFrames) this.watchFrames();
  }

  clear(): void {
    // Emptied in place because the console object holds these same arrays; new ones would leave it
    // with the old records.
    this.traces.length = 0;
    this.ipcLog.length = 0;
    this.clearedAtIso = new Date().toISOString();
    // Closed, not sealed, so the click under way does not turn up in the freshly emptied list.
    if (this.openTrace) this.close(this.openTrace);
  }

  beginInteraction(target: Element | null): void {
    if (!this.isSampling) return;
    this.seal(this.openTrace);
    this.traceCount += 1;
    const now = Date.now();
    const route = this.page.location.hash;
    const trace: UiPerfInteractionTrace = {
      id: `act-${now}-${this.traceCount}`,
      clickedAtIso: new Date(now).toISOString(),
      t0: this.page.performance.now(),
      targetTestId: target?.closest('[data-testid]')?.getAttribute('data-testid') ?? null,
      targetTag: target?.tagName.toLowerCase() ?? '',
      targetRole: target?.closest('[role]')?.getAttribute('role') ?? null,
      targetText: describeClickTarget(target),
      routeBefore: route,
      routeAfter: route,
      clickToFirstRafMs: 0,
      clickToFirstPaintMs: 0,
      ipcCalls: [],
      longTasks: [],
      domMutations: {
        count: 0,
        firstDomMutationMs: null,
        lastDomMutationMs: null,
        dataRenderedPaintMs: null,
      },
      breakdown: {
        totalClickToDataRenderMs: 0,
        syncAndFirstFrameMs: 0,
        ipcNetworkAndDaemonMs: 0,
        ipcWaterfallDepth: 0,
        ipcTotalWallMs: 0,
        postIpcRenderAndCommitMs: 0,
      },
      sealed: false,
      inFlightIpcCount: 0,
    };
    this.openTrace = trace;
    // The second frame begins after the first has had its turn to be drawn, so its time stands for
    // the first paint: with frames 10 ms apart, 10 and then 20.
    this.onNextFrameOf(trace, (firstFrameMs) => {
      trace.clickToFirstRafMs = firstFrameMs;
      this.onNextFrameOf(trace, (paintMs) => {
        trace.clickToFirstPaintMs = paintMs;
      });
    });
    // Ends a trace whose call never answers, since awaitQuiet does not seal while one is in
    // flight.
    this.capTimer = this.page.setTimeout(() => this.seal(trace), UI_PERF_TRACE_CAP_MS);
    this.awaitQuiet();
  }

  addLongTask({ startTime, duration }: { startTime: number; duration: number }): void {
    // A task that began before the click gets offset 0 instead of a negative one; with no trace
    // open the task is dropped.
    this.openTrace?.longTasks.push({
      startOffsetMs: toTenths(Math.max(0, startTime - this.openTrace.t0)),
      durationMs: toTenths(duration),
    });
  }

  /** Makes the call, notes what came of it and hands on its result or failure as it is. */
  recordBridgeCall(method: string, values: readonly unknown[], call: () => unknown): unknown {
    if (method === PAGE_INPUT_METHOD) return call();
    // Held for the whole call: the answer may come after another click has opened a new trace, and
    // its times belong to the one where the call began.
    const trace = this.openTrace;
    const start = this.page.performance.now();
    const isTraced = this.isSampling;
    this.callCount += 1;
    const entry: UiPerfBridgeCall = {
      callId: `ipc-${Date.now()}-${this.callCount}`,
      method,
      argsSummary: summarizeLoggedArgs(method, values),
      trigger: trace ? 'click' : 'background',
      startPerfMs: toTenths(start),
      durationMs: 0,
      startOffsetMs: trace && toTenths(start - trace.t0),
      endOffsetMs: null,
      postResolveRafMs: null,
      resultSummary: '',
      error: null,
    };
    // Logged before the call is made and filled in later, so a call that throws or never answers
    // is in the log too.
    appendBounded(this.ipcLog, entry, UI_PERF_MAX_IPC_LOG);
    if (trace) {
      trace.ipcCalls.push(entry);
      trace.inFlightIpcCount += 1;
    }

    const settle = (error?: unknown): void => {
      const end = this.page.performance.now();
      entry.durationMs = toTenths(end - start);
      if (error !== undefined) entry.error = error instanceof Error ? error.message : plainText(error);
      if (!trace) return;
      entry.endOffsetMs = toTenths(end - trace.t0);
      trace.inFlightIpcCount -= 1;
      this.awaitQuiet();
    };

    let result: unknown;
    try {
      result = call();
    } catch (error) {
      settle(error);
      throw error;
    }
    if (!(result instanceof Promise)) {
      settle();
      return result;
    }
    // settle also handles the rejection, so this derived promise raises no unhandled rejection of
    // its own. The caller gets the original promise and still sees the failure.
    result.then((answer: unknown) => {
      settle();
      entry.resultSummary = summarizeBridgeResult(answer);
      if (!isTraced) return;
      const answeredAt = this.page.performance.now();
      this.page.requestAnimationFrame(() => {
        entry.postResolveRafMs = toTenths(this.page.performance.now() - answeredAt);
      });
    }, settle);
    return result;
  }

  private onNextFrameOf(trace: UiPerfInteractionTrace, action: (offsetMs: number) => void): void {
    this.page.requestAnimationFrame(() => {
      // The trace may have been sealed between the request and the frame; its finished numbers
      // must then stay as they are.
      if (!trace.sealed) action(toTenths(this.page.performance.now() - trace.t0));
    });
  }

  private watchFrames(): void {
    this.isWatchingFrames = this.isSampling;
    if (!this.isSampling) return;
    this.page.requestAnimationFrame(() => {
      if (this.isSampling && this.openTrace) {
        const offsetMs = toTenths(this.page.performance.now() - this.openTrace.t0);
        // These are offsets of frames seen while the trace is open: ??= keeps the first, and the
        // next line moves the last one along.
        this.openTrace.domMutations.firstDomMutationMs ??= offsetMs;
        this.openTrace.domMutations.lastDomMutationMs = offsetMs;
      }
      this.watchFrames();
    });
  }

  /** Seals the open trace at the first frame after a while in which nothing happened. */
  private awaitQuiet(): void {
    const trace = this.openTrace;
    if (!trace) return;
    // Starting over makes the latest event count: answers at 300 and 395 give a timer that fires
    // at 575, not at 480.
    this.page.clearTimeout(this.quietTimer);
    this.quietTimer = this.page.setTimeout(() => {
      // The answer still due will call awaitQuiet again through settle.
      if (trace.inFlightIpcCount > 0) return;
      this.onNextFrameOf(trace, (offsetMs) => {
        trace.domMutations.dataRenderedPaintMs = offsetMs;
        this.seal(trace);
      });
    }, UI_PERF_SEAL_QUIET_MS);
  }

  private close(trace: UiPerfInteractionTrace): void {
    // The flag stops frame callbacks already requested, which are not cancelled as the two timers
    // are.
    trace.sealed = true;
    this.openTrace = null;
    this.page.clearTimeout(this.quietTimer);
    this.page.clearTimeout(this.capTimer);
  }

  private seal(trace: UiPerfInteractionTrace | null): void {
    if (!trace || trace.sealed) return;
    this.close(trace);
    trace.routeAfter = this.page.location.hash;
    trace.breakdown = computeBreakdown(trace);
    appendBounded(this.traces, trace, UI_PERF_MAX_TRACES);
    const { totalClickToDataRenderMs } = trace.breakdown;
    const isSlow = [totalClickToDataRenderMs, ...trace.ipcCalls.map((call) => call.durationMs)].some(
      (duration) => duration > UI_PERF_SLOW_MS,
    );
    if (!isSlow) return;
    console.warn('[UI-PERF-SLOW]', {
      id: trace.id,
      targetTestId: trace.targetTestId,
      targetTag: trace.targetTag,
      totalClickToDataRenderMs,
      ipcCalls: trace.ipcCalls.length,
    });
  }
}
