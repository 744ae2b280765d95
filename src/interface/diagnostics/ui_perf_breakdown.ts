import {
  toTenths,
  type UiPerfBreakdown,
  type UiPerfBridgeCall,
  type UiPerfInteractionTrace,
} from './ui_perf_records';

/** A call that starts this shortly before the earlier ones end has still waited for them. */
const WATERFALL_TOLERANCE_MS = 10;

const startOf = (call: UiPerfBridgeCall) => call.startOffsetMs ?? 0;
const endOf = (call: UiPerfBridgeCall) => call.endOffsetMs ?? startOf(call);

/** How many times calls had to wait for earlier ones. */
function computeIpcWaterfallDepth(calls: readonly UiPerfBridgeCall[]): number {
  let depth = 0;
  let runningEnd = Number.NEGATIVE_INFINITY;
  for (const call of calls.toSorted((left, right) => startOf(left) - startOf(right))) {
    if (startOf(call) >= runningEnd - WATERFALL_TOLERANCE_MS) depth += 1;
    runningEnd = Math.max(runningEnd, endOf(call));
  }
  return depth;
}

/** The time from the click to the painted data, by what took it. */
export function computeBreakdown(trace: UiPerfInteractionTrace): UiPerfBreakdown {
  const { ipcCalls, domMutations } = trace;
  const firstFrame = trace.clickToFirstPaintMs || trace.clickToFirstRafMs;
  const rendered = domMutations.dataRenderedPaintMs ?? domMutations.lastDomMutationMs;
  if (ipcCalls.length === 0) {
    const end = rendered ?? firstFrame;
    return {
      totalClickToDataRenderMs: Math.max(firstFrame, end),
      syncAndFirstFrameMs: firstFrame,
      ipcNetworkAndDaemonMs: 0,
      ipcWaterfallDepth: 0,
      ipcTotalWallMs: 0,
      postIpcRenderAndCommitMs: toTenths(Math.max(0, end - firstFrame)),
    };
  }
  const lastAnswer = Math.max(...ipcCalls.map(endOf));
  const wall = toTenths(Math.max(0, lastAnswer - Math.min(...ipcCalls.map(startOf))));
  const render =
    rendered !== null && rendered >= lastAnswer
      ? rendered - lastAnswer
      : Math.max(0, ...ipcCalls.map((call) => call.postResolveRafMs ?? 0));
  return {
    totalClickToDataRenderMs: toTenths(lastAnswer + render),
    syncAndFirstFrameMs: firstFrame,
    ipcNetworkAndDaemonMs: wall,
    ipcWaterfallDepth: computeIpcWaterfallDepth(ipcCalls),
    ipcTotalWallMs: wall,
    postIpcRenderAndCommitMs: toTenths(render),
  };
}
