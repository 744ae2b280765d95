/*
 * Drives a real UiPerfTracer on fake timers and checks its traces, its log, the report made from
 * them, the bridge proxy and the summaries. Time starts at 1000 and moves when a test calls pass,
 * with frames 10 ms apart, so the expected durations are exact sums: the time to the answer, then
 * 180 of quiet, then one frame. createTracer supplies the page along with short ways to make a
 * bridge call and a click.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createUiPerfBridgeProxy } from './ui_perf_bridge_proxy';
import { buildUiPerfReport } from './ui_perf_report';
import { summarizeBridgeArgs, summarizeBridgeResult, summarizeLoggedArgs } from './ui_perf_summaries';
import { UiPerfTracer } from './ui_perf_tracer';

const FRAME_MS = 10;

/**
 * The page is built on the global timers, which are looked up at the moment of use, so the fakes
 * set in beforeEach take effect.
 */
function createTracer() {
  const tracer = new UiPerfTracer({
    performance: { now: () => Date.now() },
    location: { hash: '#work' },
    setTimeout: (action, delay) => Number(setTimeout(action, delay)),
    clearTimeout: (timer) => clearTimeout(timer),
    requestAnimationFrame: (action) => Number(setTimeout(action, FRAME_MS)),
  });
  // Answers with a list of one after the given time, hence the "Array(1)" expected below. Whether
  // it is logged as click or background depends on a trace being open when it is made.
  const call = (answerAfterMs: number, method = 'listProjects') =>
    tracer.recordBridgeCall(
      method,
      [{ spaceId: 's' }],
      () => new Promise((resolve) => setTimeout(resolve, answerAfterMs, ['p'])),
    );
  const click = () => tracer.beginInteraction(null);
  return { tracer, call, click };
}

/**
 * The async variant lets promise callbacks run between timers; without it a call's answer would
 * not be noted in time to start the quiet wait.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 });
  vi.spyOn(console, 'warn').mockReturnValue();
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe('a traced click', () => {
  it('lasts until the answer to its call is painted', async () => {
    const { tracer, call, click } = createTracer();
    tracer.setSampling(true);
    click();
    call(300);
    // The second call starts at 295, before the first ends at 300, and ends at 395. Quiet then
    // lasts until 575 and the next frame comes at 585, which leaves 585 - 395 = 190 after the last
    // answer.
    await pass(295);
    call(100);
    await pass(1000);
    const { breakdown, ipcCalls, domMutations, ...trace } = tracer.traces[0] ?? {};
    expect(breakdown).toEqual({
      totalClickToDataRenderMs: 585,
      syncAndFirstFrameMs: 20,
      ipcNetworkAndDaemonMs: 395,
      ipcWaterfallDepth: 2,
      ipcTotalWallMs: 395,
      postIpcRenderAndCommitMs: 190,
    });
    expect(ipcCalls?.[1]).toEqual({
      callId: 'ipc-1295-2',
      method: 'listProjects',
      argsSummary: 'spaceId=s',
      trigger: 'click',
      startPerfMs: 1295,
      durationMs: 100,
      startOffsetMs: 295,
      endOffsetMs: 395,
      postResolveRafMs: 10,
      resultSummary: 'Array(1)',
      error: null,
    });
    expect(domMutations).toMatchObject({ firstDomMutationMs: 10, dataRenderedPaintMs: 585 });
    expect(trace).toMatchObject({ id: 'act-1000-1', routeAfter: '#work', sealed: true, inFlightIpcCount: 0 });
    expect(console.warn).toHaveBeenCalledWith('[UI-PERF-SLOW]', {
      id: 'act-1000-1',
      targetTestId: null,
      targetTag: '',
      totalClickToDataRenderMs: 585,
      ipcCalls: 2,
    });
  });

  type Step = number | 'click' | 'call' | 'clear' | 'stop';
  // Without a call, a click ends at 180 + 10 = 190. A second click or the end of sampling seals
  // the open trace at 50. The call of 60 seconds outlives the cap of 8000, which fires before the
  // frame due at the same moment, so 7990 is the last frame seen. Clearing throws the open trace
  // away.
  it.each<[string, Step[], number[]]>([
    ['without a call', ['click'], [190]],
    ['before another', ['click', 50, 'click'], [50, 190]],
    ['whose call never ends', ['click', 'call'], [7990]],
    ['that is cleared', ['click', 50, 'clear'], []],
    ['when sampling ends', ['click', 50, 'stop'], [50]],
    ['when sampling is off', ['stop', 'click'], []],
  ])('%s', async (_name, steps, totals) => {
    const { tracer, call, click } = createTracer();
    const actions = {
      click,
      call: () => call(60_000),
      clear: () => tracer.clear(),
      stop: () => tracer.setSampling(false),
    };
    tracer.setSampling(true);
    // The added 10 seconds outlast both the quiet wait and the cap, so no trace is still open when
    // the totals are read.
    for (const step of [...steps, 10_000]) {
      if (typeof step === 'number') await pass(step);
      else actions[step]();
    }
    expect(tracer.traces.map((trace) => trace.breakdown.totalClickToDataRenderMs)).toEqual(totals);
  });
});

it('reports what was slow', async () => {
  const { tracer, call, click } = createTracer();
  call(50);
  await pass(50);
  tracer.setSampling(true);
  // Each click ends 190 after its answer: 890 and 210, on average 550. With the earlier background
  // call of 50, the calls average (50 + 700 + 20) / 3, rounded to 256.7.
  for (const answerAfterMs of [700, 20]) {
    click();
    call(answerAfterMs);
    await pass(2000);
  }
  const { slowInteractionsTop20, recentTraces, ...report } = buildUiPerfReport(tracer);
  expect(report).toEqual({
    summary: {
      totalInteractions: 2,
      totalIpcCalls: 3,
      slowInteractionsCount: 2,
      verySlowInteractionsCount: 1,
      avgClickToRenderMs: 550,
      p50ClickToRenderMs: 890,
      p95ClickToRenderMs: 890,
      clearedAtIso: '1970-01-01T00:00:01.000Z',
    },
    ipcStatsByMethod: { listProjects: { count: 3, avgDurationMs: 256.7, maxDurationMs: 700, slowCount: 1 } },
    backgroundPolling: {
      totalCalls: 1,
      byMethod: { listProjects: { count: 1, avgDurationMs: 50, maxDurationMs: 50 } },
    },
  });
  expect(slowInteractionsTop20.map((trace) => trace.totalClickToDataRenderMs)).toEqual([890, 210]);
  expect(recentTraces).toEqual(tracer.traces);
});

describe('the call log', () => {
  it('never holds what the user types into a web page', () => {
    const { tracer } = createTracer();
    const input = { kind: 'key', key: 'p' };
    expect(tracer.recordBridgeCall('sendInAppBrowserInput', [input], () => 'sent')).toBe('sent');
    expect(tracer.ipcLog).toEqual([]);
  });

  it('keeps every call, whatever comes of it, and changes nothing for the caller', async () => {
    const { tracer, call } = createTracer();
    const failure = new Error('refused');
    const fail = () => {
      throw failure;
    };
    expect(tracer.recordBridgeCall('getPathForFile', [], () => '/a')).toBe('/a');
    expect(() => tracer.recordBridgeCall('onMenu', [], fail)).toThrow(failure);
    // toBe asks for the same error object, so the tracer must not wrap a rejection.
    await expect(tracer.recordBridgeCall('getTeam', [], async () => fail())).rejects.toBe(failure);
    call(20);
    await pass(1000);
    expect(
      tracer.ipcLog.map((entry) => [entry.method, entry.trigger, entry.durationMs, entry.error]),
    ).toEqual([
      ['getPathForFile', 'background', 0, null],
      ['onMenu', 'background', 0, 'refused'],
      ['getTeam', 'background', 0, 'refused'],
      ['listProjects', 'background', 20, null],
    ]);
    // The log already holds four entries; 500 more push them out, which leaves 500 with listTeams
    // first.
    for (let count = 0; count < 500; count += 1) call(0, 'listTeams');
    expect([tracer.ipcLog.length, tracer.ipcLog[0]?.method]).toEqual([500, 'listTeams']);
  });

  // By the rules of the language, a Proxy whose target is frozen must return the target's own
  // functions, so a get trap on the bridge itself could not hand out recording ones.
  it('sees the calls of a frozen bridge through its proxy', () => {
    const bridge = Object.freeze({
      isDesktop: true as const,
      // Tells whether the call arrived with the original bridge as its this; with the proxy in
      // that place it would say "lost".
      getPathForFile(file: object) {
        return this === bridge ? Object.keys(file).join() : 'lost';
      },
    });
    const calls: unknown[] = [];
    const proxy = createUiPerfBridgeProxy(bridge, (method, values, call) => {
      calls.push([method, ...values]);
      return call();
    });
    expect([proxy.getPathForFile?.({ a: 1 }), { ...proxy }.isDesktop, Object.keys(proxy)]).toEqual([
      'a',
      true,
      ['isDesktop', 'getPathForFile'],
    ]);
    expect(proxy.getPathForFile).toBe(proxy.getPathForFile);
    expect(calls).toEqual([['getPathForFile', { a: 1 }]]);
  });

  // In the second row sessionId is cut to 30 characters and comes before limit, and teamId is
  // dropped for being null. In the fourth, the opening quote and 116 letters make 117, and the
  // dots fill up to 120.
  it.each<[method: string, values: unknown[], summary: string]>([
    ['any', [], ''],
    ['any', [{ limit: 5, sessionId: 's'.repeat(40), teamId: null }], `sessionId=${'s'.repeat(30)}&limit=5`],
    ['any', ['abc'], '"abc"'],
    ['any', ['x'.repeat(200)], `"${'x'.repeat(116)}...`],
    ['any', [10n], '10'],
    ['testProviderConnection', [{ kind: 'x', apiKey: 'k-1' }], '{"kind":"x","apiKey":[REDACTED]}'],
    ['writeClipboardText', ['pair-token'], 'string(10)'],
    ['enrollCloudDaemon', [{ bindCode: 'c' }], 'keys:bindCode'],
    ['vaultSaveLocal', [{ metadata: { name: 'n' } }], 'keys:metadata'],
    ['newInAppBrowserTab', [{ proxy: 'socks5://mia:pw@127.0.0.1:1080' }], 'keys:proxy'],
  ])('%s %#', (method, values, summary) => {
    expect(summarizeLoggedArgs(method, values)).toBe(summary);
  });

  it('does not turn a whole file into text', () => {
    expect(summarizeBridgeArgs([new Uint8Array(50_000_000)])).toMatch(/^\{"0":0,"1":0,.*\.\.\.$/);
  });

  it.each([
    [undefined, 'void'],
    [null, 'null'],
    [[1, 2], 'Array(2)'],
    [{ runId: 'r', messages: [1, 2, 3] }, '3 msgs'],
    [{ runId: 'r' }, 'runId:r'],
    [{ a: 1, b: 1, c: 1, d: 1, e: 1, f: 1 }, 'keys:a,b,c,d,e'],
    ['x'.repeat(50), 'x'.repeat(40)],
  ])('a result %#', (result, summary) => {
    expect(summarizeBridgeResult(result)).toBe(summary);
  });
});
