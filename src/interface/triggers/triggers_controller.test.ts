/*
 * Drives the controller through a fake client and checks three things: when it reads the schedules
 * again, what it sends, and what it tells the user. `setUp` collects notices in `said`, with
 * errors marked by a leading “! ”, and its `formatMessage` returns the key, so expectations name
 * message keys. The tests about timing run on fake timers, which also move `Date.now()`.
 */
import { expect, it, vi } from 'vitest';
import { HOUR_MS } from '../../shared/durations';
import { createTriggersController, type TriggersClient } from './triggers_controller';

/**
 * The given members are spread last, so they replace the defaults, which answer with an empty list
 * or an empty id.
 */
function setUp(members: Partial<TriggersClient>) {
  const nothing = async () => [];
  const done = async () => ({ id: '' });
  const said: string[] = [];
  const controller = createTriggersController({
    client: {
      ...{
        listTriggers: nothing,
        listEventSources: nothing,
        listProjects: nothing,
        listAssistantSessions: nothing,
      },
      ...{
        createTrigger: done,
        updateTrigger: done,
        toggleTrigger: done,
        fireTrigger: done,
        deleteTrigger: done,
      },
      ...{
        createEventSource: done,
        updateEventSource: done,
        toggleEventSource: done,
        deleteEventSource: done,
      },
      ...members,
    },
    notify: { success: (text) => said.push(text), error: (text) => said.push(`! ${text}`) },
    formatMessage: (key: string) => key,
  });
  return { controller, said };
}

it('reads the schedules again once a run was due', async () => {
  vi.useFakeTimers();
  try {
    // The paused trigger is due first but must not count. The wait comes from the other one:
    // 60,000 ms plus the 1,500 ms given to the daemon, so the second read falls at 61.5 s, between
    // the checks at 59 s and 63 s.
    const listTriggers = vi.fn(async () => [
      { id: 'a', name: 'One', enabled: true, nextTriggerAtUnixMs: Date.now() + 60_000 },
      { id: 'b', name: 'Two', enabled: false, nextTriggerAtUnixMs: Date.now() + 1000 },
    ]);
    const { controller } = setUp({ listTriggers });
    const stop = controller.start();
    await vi.advanceTimersByTimeAsync(59_000);
    expect(listTriggers).toHaveBeenCalledTimes(1);
    await vi.advanceTimersByTimeAsync(4000);
    expect(listTriggers).toHaveBeenCalledTimes(2);
    stop();
    // Ten minutes would hold several more reads, so an unchanged count shows that stopping cleared
    // the timer.
    await vi.advanceTimersByTimeAsync(600_000);
    expect(listTriggers).toHaveBeenCalledTimes(2);
  } finally {
    vi.useRealTimers();
  }
});

it('goes on reading the schedules until a run shows that is far off and noted late', async () => {
  vi.useFakeTimers();
  // Three hours exceed the longest wait of one hour, so reads at one and two hours bring back
  // equal records. Those tell no subscriber, and only the planning after each read keeps the chain
  // going.
  const dueAt = Date.now() + 3 * HOUR_MS;
  let stored = { id: 'a', enabled: true, nextTriggerAtUnixMs: dueAt };
  const { controller } = setUp({ listTriggers: async () => [{ ...stored }] });
  const stop = controller.start();
  // The run is still not noted when it is due. Reads follow at 0 s and 1.5 s after the due time;
  // by then it counts as long overdue and the next wait is 15 s. That read, at 16.5 s, finds the
  // time changed at 10 s.
  await vi.advanceTimersByTimeAsync(3 * HOUR_MS + 10_000);
  stored = { ...stored, nextTriggerAtUnixMs: dueAt + 24 * HOUR_MS };
  await vi.advanceTimersByTimeAsync(20_000);
  expect(controller.triggers.get().value).toEqual([stored]);
  stop();
  vi.useRealTimers();
});

it('does not switch a trigger back on that another window has paused meanwhile', async () => {
  const paused = { id: 'a', name: 'One', enabled: false };
  const toggleTrigger = vi.fn(async () => ({}));
  const { controller } = setUp({ listTriggers: async () => [paused], toggleTrigger });
  controller.triggers.listen(() => {});
  await vi.waitFor(() => expect(controller.triggers.get().value).toHaveLength(1));
  // The caller's record still says enabled, so the user means to pause. The list already says
  // paused, and sending the toggle would turn it on again.
  expect(await controller.toggleTrigger({ ...paused, enabled: true })).toBe(true);
  expect([toggleTrigger.mock.calls, controller.triggers.get().value]).toEqual([[], [paused]]);
});

it('changes single entries, tells how it went, and shows what came of a change whose answer got lost', async () => {
  let stored = ['a', 'b', 'c'].map((id) => ({ id, enabled: true }));
  const { controller, said } = setUp({
    listTriggers: async () => stored,
    async toggleTrigger(toggledId) {
      // Flips only the matching entry: `true !== true` gives false, while the others get `true !==
      // false` and stay true.
      stored = stored.map(({ id, enabled }) => ({ id, enabled: enabled !== (id === toggledId) }));
      return { nextTriggerAtUnixMs: 7 };
    },
    // For “c” the deletion takes effect before the error is thrown, like an answer lost on its way
    // back.
    async deleteTrigger(deletedId) {
      stored = stored.filter(({ id }) => id !== deletedId);
      if (deletedId === 'c') throw new Error('lost');
    },
    // An empty error message makes the fallback key the expected answer of `saveTrigger`.
    createTrigger: () => Promise.reject(new Error('')),
  });
  const items = () => controller.triggers.get().value;
  controller.triggers.listen(() => {});
  await vi.waitFor(() => expect(items()).toHaveLength(3));

  await controller.toggleTrigger({ id: 'a', enabled: true });
  await controller.deleteTrigger('b');
  expect(items()).toEqual([
    { id: 'a', enabled: false, nextTriggerAtUnixMs: 7 },
    { id: 'c', enabled: true },
  ]);
  await controller.deleteTrigger('c');
  // The failed deletion sets off a new read, which replaces the whole list. The 7 that was patched
  // into “a” disappears because `stored` never held it.
  await vi.waitFor(() => expect(items()).toEqual([{ id: 'a', enabled: false }]));
  expect(await controller.saveTrigger({ isEdit: false, data: expect.anything() })).toBe(
    'triggers.saveFailed',
  );
  // A toggle that went well is silent, and a failed save is returned to the form instead of being
  // notified, so neither appears here.
  expect(said).toEqual(['triggers.deleteSuccess', '! lost']);
});
