/*
 * Checks createRecordMaker against a small in-memory daemon that stores a record before its answer
 * can get lost. A plan of words steers the daemon, each test presses the button with a row of
 * titles, and the records left in the daemon are compared with what the user meant.
 */
import { expect, it } from 'vitest';
import { Failure } from '../../shared/api/failure';
import { createRecordMaker } from './record_maker';

interface Group {
  id: number;
  title: string;
}

/** A daemon that does each key once; the next answers are lost or refused as planned. */
function createDaemon(...plan: string[]) {
  const groups: Group[] = [];
  // Maps an idempotency key to the record it made, so a repeated key finds the old record instead
  // of adding one.
  const idOfKey = new Map<string | undefined, number>();
  const answer = (id: number): Group => {
    // The record is already stored when this throws, which is what makes it a lost answer and not
    // a refusal.
    if (plan.shift() === 'lose') throw new Error('socket hang up');
    return { ...groups[id], id, title: groups[id]?.title ?? '' };
  };
  const maker = createRecordMaker(
    async ({ title, idempotencyKey }: { title: string; idempotencyKey?: string }) => {
      // A refusal comes before anything is stored.
      if (plan[0] === 'refuse') {
        plan.shift();
        throw new Failure('HTTP 400', { status: 400 });
      }
      // push returns the new length, so minus one gives the index that serves as the id. With ?? a
      // known id of 0 still counts as found.
      const id = idOfKey.get(idempotencyKey) ?? groups.push({ id: groups.length, title }) - 1;
      idOfKey.set(idempotencyKey, id);
      return answer(id);
    },
    async ({ id }, { title }) => {
      groups[id] = { id, title };
      return answer(id);
    },
  );
  // The rejection is turned into null so that a row of presses can go on after a failed one.
  return { groups, ...maker, press: (title: string) => maker.make({ title }).catch(() => null) };
}

it.each([
  ['a lost answer', ['lose'], ['Press', 'Press'], ['Press']],
  ['another name after a lost answer', ['lose'], ['Press', 'News'], ['News']],
  ['a lost answer to the change, too', ['lose', 'answer', 'lose'], ['Press', 'News', 'News'], ['News']],
  ['a refusal', ['refuse'], ['', 'News'], ['News']],
  ['two records of the same name', [], ['Press', 'Press'], ['Press', 'Press']],
])('makes what the user wants after %s', async (_case, plan, presses, titles) => {
  const daemon = createDaemon(...plan);
  for (const title of presses) await daemon.press(title);
  expect(daemon.groups.map(({ title }) => title)).toEqual(titles);
});

it('leaves what another form may have made alone', async () => {
  const { groups, press, beginForm } = createDaemon('lose');
  await press('Press');
  beginForm();
  await press('News');
  expect(groups.map(({ title }) => title)).toEqual(['Press', 'News']);
});
