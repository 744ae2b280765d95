/** All times are milliseconds of the page's clock in tenths; an offset counts from the trace's click. */

export interface UiPerfBridgeCall {
  callId: string;
  method: string;
  argsSummary: string;
  /** Whether a click was being traced when the call began. */
  trigger: 'click' | 'background';
  startPerfMs: number;
  /** 0 until the call settles. */
  durationMs: number;
  startOffsetMs: number | null;
  endOffsetMs: number | null;
  /** From the answer to the next frame. */
  postResolveRafMs: number | null;
  resultSummary: string;
  error: string | null;
}

interface UiPerfLongTask {
  startOffsetMs: number;
  durationMs: number;
}

export interface UiPerfBreakdown {
  totalClickToDataRenderMs: number;
  syncAndFirstFrameMs: number;
  ipcNetworkAndDaemonMs: number;
  ipcWaterfallDepth: number;
  ipcTotalWallMs: number;
  postIpcRenderAndCommitMs: number;
}

/** The interface's work from a click until the data that it asked for was painted. */
export interface UiPerfInteractionTrace {
  id: string;
  clickedAtIso: string;
  t0: number;
  targetTestId: string | null;
  targetTag: string;
  targetRole: string | null;
  targetText: string;
  routeBefore: string;
  routeAfter: string;
  clickToFirstRafMs: number;
  clickToFirstPaintMs: number;
  ipcCalls: UiPerfBridgeCall[];
  longTasks: UiPerfLongTask[];
  domMutations: {
    count: number;
    firstDomMutationMs: number | null;
    lastDomMutationMs: number | null;
    dataRenderedPaintMs: number | null;
  };
  breakdown: UiPerfBreakdown;
  sealed: boolean;
  inFlightIpcCount: number;
}

export const UI_PERF_MAX_TRACES = 200;
export const UI_PERF_MAX_IPC_LOG = 500;
/** Above this, an interaction or a call is slow. */
export const UI_PERF_SLOW_MS = 100;

/** To the nearest tenth. */
export const toTenths = (milliseconds: number): number => Math.round(milliseconds * 10) / 10;

/** Appends the entry to a list that keeps only its newest ones. */
export function appendBounded<Entry>(list: Entry[], entry: Entry, limit: number): void {
  list.push(entry);
  if (list.length > limit) list.shift();
}
