/*
 * Covers the three parts behind the context display: the usage arithmetic, the delayed preview and
 * the compact and clear actions. The arithmetic is tested from tables of figures. The preview runs
 * on fake timers and the actions on mocks, both with a scripted bridge in the daemon's place, so
 * the tests can decide when an answer arrives and whether it fails.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ContextStats } from '../../../shared/api/model_records';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { notify } from '../../design/notify';
import { type ContextOwner, createContextActions } from './context_actions';
import { createContextPreview, type PreviewInputs } from './context_preview';
import { describeContextUsage, fillContextCells } from './context_usage';

/**
 * Counts as measured and reserves nothing unless a row says otherwise, so each row states just
 * what matters to it.
 */
const stats = (capacityTokens: number | null, usedTokens: number, more: Partial<ContextStats> = {}) => ({
  capacityTokens,
  usedTokens,
  reservedOutputTokens: 0,
  provenance: 'measured',
  ...more,
});

/**
 * Kinds without a cell get no key at all, so comparing with the expected record also proves that
 * no other kind turned up.
 */
function countCells(given: ContextStats | null): Record<string, number> {
  const counts: Record<string, number> = {};
  for (const cell of fillContextCells(given)) counts[cell] = (counts[cell] ?? 0) + 1;
  return counts;
}

/**
 * Three equal counts don't divide 10 cells evenly: each is due 3.33, and the one cell left over
 * goes to the first, giving 4, 3 and 3.
 */
const thirds = { breakdown: { system: { count: 1 }, currentUser: { count: 1 }, tools: { count: 1 } } };

// With a capacity of 0 the known tokens stand in for the whole: 3 used and 1 reserved make 4,
// hence 75 and 25 cells. Reserving 31 of 200 is 15.5 cells, which rounds to 16. Using 300 of 100
// fills all the cells, so the reserved share gets none.
it.each<[string, ContextStats | null, Record<string, number>]>([
  ['nothing known', null, { remaining: 100 }],
  ['no capacity', stats(null, 5), { remaining: 100 }],
  ['a capacity of 0', stats(0, 3, { reservedOutputTokens: 1 }), { other: 75, reserved: 25 }],
  [
    'shares by largest remainder',
    stats(100, 10, thirds),
    { system: 4, currentUser: 3, tools: 3, remaining: 90 },
  ],
  ['more than fits', stats(100, 300, { reservedOutputTokens: 20 }), { other: 100 }],
  [
    'reserved output',
    stats(200, 100, { reservedOutputTokens: 31 }),
    { other: 50, reserved: 16, remaining: 34 },
  ],
])('fills a hundred cells: %s', (_, given, expected) => expect(countCells(given)).toEqual(expected));

// The limit is the capacity less the reserved output, here 100 - 20 = 80. Using exactly 80 still
// fits and 81 does not, while an estimate of 90 is not certain enough to count as exceeded.
it.each([
  ['just fits', stats(100, 80, { reservedOutputTokens: 20 }), false],
  ['one too many', stats(100, 81, { reservedOutputTokens: 20 }), true],
  ['only estimated', stats(100, 90, { reservedOutputTokens: 20, provenance: 'estimated' }), false],
])('knows whether the next request fits: %s', (_, given, isExceeded) => {
  expect(describeContextUsage(given).isExceeded).toBe(isExceeded);
});

describe('preview', () => {
  const preview = vi.fn<() => Promise<ContextStats>>();
  let inputs: PreviewInputs;
  let ring: ReturnType<typeof createContextPreview>;

  beforeEach(() => {
    vi.useFakeTimers();
    preview.mockReset();
    scriptBridge({ previewContextStats: preview });
    inputs = {
      text: 'hi',
      projectId: ' p ',
      sessionId: '',
      mode: 'solo',
      modelChoice: { kind: 'pair', providerName: 'openai', modelId: 'gpt-5' },
      contextStats: null,
    };
    // The inputs are read through a function on each request, so a test may alter them after the
    // ring has been made.
    ring = createContextPreview(() => inputs);
  });
  afterEach(() => {
    // Clears a pending timer and makes late answers stale before the real clock returns.
    ring.stop();
    vi.useRealTimers();
  });

  it('asks once after a run of keys and drops what is out of date', async () => {
    // Holds the resolvers, so the test can answer the requests one by one and as late as it likes.
    const answers: ((answer: ContextStats) => void)[] = [];
    preview.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
    for (let key = 0; key < 5; key += 1) {
      ring.schedule();
      vi.advanceTimersByTime(60);
    }
    // Every key restarts the pause of 300 ms and the keys come 60 ms apart, so only the last timer
    // runs out. The five calls raised the revision to 5 and the request itself takes 6, which is
    // the draftRevision expected below.
    vi.advanceTimersByTime(300);
    expect(preview.mock.calls).toEqual([
      [
        {
          projectId: 'p',
          sessionId: null,
          mode: 'solo',
          userPrompt: 'hi',
          groupId: null,
          providerName: 'openai',
          modelId: 'gpt-5',
          resetModelToDefault: null,
          draftRevision: 6,
        },
      ],
    ]);
    // Raises the revision to 7, so the answer to request 6 is out of date when it arrives and the
    // figures stay null. The pause then sends request 8, whose answer is shown.
    ring.schedule();
    answers[0]?.(stats(100, 1));
    await vi.advanceTimersByTimeAsync(300);
    expect(ring.stats.get()).toBeNull();
    answers[1]?.(stats(100, 2));
    // Moves no time, but lets the promise callbacks run so that the answer reaches the store.
    await vi.advanceTimersByTimeAsync(0);
    expect(ring.stats.get()?.usedTokens).toBe(2);
  });

  it("shows the screen's numbers, with the daemon's limits once the menu was open", async () => {
    // While the screen has its own numbers, a scheduled request shows them without asking the
    // daemon.
    inputs.contextStats = stats(100, 50);
    preview.mockResolvedValue(stats(400, 9, { reservedOutputTokens: 7 }));
    ring.schedule();
    await vi.advanceTimersByTimeAsync(300);
    expect(preview).not.toHaveBeenCalled();
    // A forced read does ask, but takes just the limits from the answer: capacity 400 and reserve
    // 7 are laid over the screen's 50 used tokens, and the answer's 9 is ignored.
    await ring.readNow();
    expect(ring.stats.get()).toMatchObject({ capacityTokens: 400, usedTokens: 50, reservedOutputTokens: 7 });
    // Drops those limits at once, without waiting for the pause.
    ring.schedule();
    expect(ring.stats.get()).toEqual(inputs.contextStats);
  });
});

describe('actions', () => {
  const compact = vi.fn(async () => ({ tokensBefore: 120_000, tokensAfter: 30_000 }));
  // Refuses an empty project id, which lets the last row of the clearing table follow the failure
  // through to the user's message.
  const clear = vi.fn(async ({ projectId }: { projectId: string }) => {
    if (!projectId) throw new Error('Invalid or missing projectId');
    return {};
  });
  // The mock for refresh is declared below, which works because it is first read when a test calls
  // this function.
  const owner = (members: ContextOwner) => createContextActions(() => members, refresh);
  const refresh = vi.fn();
  const success = vi.spyOn(notify, 'success').mockReturnValue('');
  const error = vi.spyOn(notify, 'error').mockReturnValue('');

  beforeEach(() => {
    // Forgets the recorded calls but keeps the implementations, which are set once above and
    // needed by every test here.
    vi.clearAllMocks();
    scriptBridge({ compactSession: compact, clearSessionContext: clear });
  });

  it('compacts as chosen, and keeps the choice when that fails', async () => {
    const actions = owner({ sessionId: ' s ' });
    // With the default strategy and an empty focus, only the trimmed session id is sent.
    await actions.compact();
    actions.change({ isCompactOpen: true, strategy: 'handoff', focus: ' goals ' });
    // Fails the second run alone. Success and refresh are therefore expected once, from the first
    // run, and the state must still hold the untrimmed focus.
    compact.mockRejectedValueOnce(new Error('busy'));
    await actions.compact();
    expect(compact.mock.calls).toEqual([
      [{ sessionId: 's' }],
      [{ sessionId: 's', strategy: 'handoff', focus: 'goals' }],
    ]);
    expect(success.mock.calls).toEqual([['Session 已压缩：120,000 → 30,000']]);
    expect(refresh).toHaveBeenCalledOnce();
    expect(error.mock.calls).toEqual([['压缩失败', 'busy']]);
    expect(actions.state.get()).toMatchObject({ isCompactOpen: true, strategy: 'handoff', focus: ' goals ' });
  });

  it.each<[string, ContextOwner, calls: number, isCleared: boolean]>([
    ['by the screen', { sessionId: 's', projectId: 'p', onClearContext: async () => {} }, 0, true],
    ['by the daemon', { sessionId: 's', projectId: 'p' }, 1, true],
    ['without a session, which has none', {}, 0, true],
    ['never without a project', { sessionId: 's' }, 1, false],
  ])('clears the context %s', async (_, members, calls, isCleared) => {
    // A cleared context means one success message and one refresh; a failed one means neither, and
    // a single error in their place.
    await owner(members).clear();
    expect([clear.mock.calls.length, success.mock.calls.length, refresh.mock.calls.length]).toEqual([
      calls,
      Number(isCleared),
      Number(isCleared),
    ]);
    expect(error.mock.calls).toEqual(isCleared ? [] : [['Invalid or missing projectId']]);
  });
});
