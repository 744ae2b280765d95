/*
 * Plays the daemon by hand: each question is kept until the test answers it, signs are fired by
 * the test, and the clock stands still until it is moved. The number of questions shows when a
 * read was started, and the state shows which answer was let in.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createLiveRead } from './live_read';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

/**
 * Moves no time, but lets the waiting promises go on.
 */
const answered = () => vi.advanceTimersByTimeAsync(0);

/** A daemon whose answers are given one by one, and a sign that something may have changed there. */
function setUp() {
  const answers: ((answer: string[] | Promise<never>) => void)[] = [];
  const signs = new Set<() => unknown>();
  const names = createLiveRead(
    { zh: '名称', en: 'the names' },
    () => new Promise<string[]>((resolve) => answers.push(resolve)),
    [
      (listener) => {
        signs.add(listener);
        return () => signs.delete(listener);
      },
    ],
  );
  const give = async (answer: string[] | Promise<never>) => {
    // Answers the latest question. A rejected promise makes that read fail.
    answers.at(-1)?.(answer);
    await answered();
  };
  const sign = () => {
    for (const listener of signs) listener();
  };
  return { names, give, sign, signs, asked: () => answers.length };
}

it('reads while somebody looks: at first, after each sign, and after a failure', async () => {
  const { names, give, sign, signs, asked } = setUp();
  names.live.get();
  expect(asked()).toBe(0);

  const leave = names.live.listen(() => {});
  // Comes and goes while the first question is open, so it asks nothing of its own.
  names.live.listen(() => {})();
  await give(['a']);
  const { value } = names.live.get();
  sign();
  await give(['a']);
  // The equal answer keeps the old array, so who compares by identity sees no change.
  expect([names.live.get().value === value, asked()]).toEqual([true, 2]);

  sign();
  await give(Promise.reject(new Error('down')));
  expect(names.live.get()).toMatchObject({ value: ['a'], error: '名称读取失败：down' });
  // Long enough for the repeat after a failure, which is the fourth question.
  await vi.advanceTimersByTimeAsync(2000);
  await give(['b']);
  expect(names.live.get()).toEqual({ value: ['b'], error: null, cause: null, isAwaited: false });

  sign();
  await give(Promise.reject(new Error('down')));
  leave();
  await vi.advanceTimersByTimeAsync(60_000);
  // The five are the first read, three signs and one repeat. The last failure is not repeated,
  // since nobody listens any more.
  expect([signs.size, asked()]).toEqual([0, 5]);
});

it('reads for another one who begins to look, unless the answer is still new', async () => {
  const { names, give, asked } = setUp();
  names.live.listen(() => {});
  await give(['a']);
  names.live.listen(() => {});
  expect(asked()).toBe(1);
  // An answer stays new for 15 seconds, so after 20 the next listener has it read again.
  await vi.advanceTimersByTimeAsync(20_000);
  names.live.listen(() => {});
  await give(['b']);
  expect([names.live.get().value, asked()]).toEqual([['b'], 2]);
});

it('asks once more for what was asked meanwhile, and lets no older answer undo what the window knows', async () => {
  const { names, give, sign, asked } = setUp();
  names.live.listen(() => {});
  // Both signs come while the first question is open, and together they lead to one more.
  sign();
  sign();
  await give(['old']);
  expect([names.live.get().value, asked()]).toEqual([['old'], 2]);

  // Outdates the second question, which is still open, and asks for a third after it. So `older`
  // is dropped when it comes.
  names.set(['own']);
  await give(['older']);
  expect([names.live.get().value, asked()]).toEqual([['own'], 3]);
  await give(['own', 'new']);
  expect([names.live.get().value, asked()]).toEqual([['own', 'new'], 3]);
});
