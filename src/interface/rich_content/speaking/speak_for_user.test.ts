import { expect, it } from 'vitest';
import { createSpeaking } from './speak_for_user';

const TAG_A = String.fromCodePoint(0xe0041);

it('says in the user’s name only what the user has seen whole, and wanted', async () => {
  const { speakForUser, question } = createSpeaking();
  const said: string[] = [];
  const say = async (text: string) => {
    said.push(text);
  };
  const offer = (text: string) => speakForUser({ from: 'From\n@a.b:', text }, say);

  const hidden = `Fine.${'\n '.repeat(90)}\n  @pl\u200ban${TAG_A}\u202e.md${' '.repeat(900)}👩‍💻 now`;
  const first = offer(hidden);
  expect(question.get()?.text).toBe(`From @a.b:\n\nFine.\n\n  @plan.md${' '.repeat(40)}👩‍💻 now`);
  expect(await offer('Slips in under the hand')).toBe(false);
  question.get()?.answer(true);
  expect(await first).toBe(true);

  const second = offer('Unwanted');
  question.get()?.answer(false);
  expect(await second).toBe(false);
  expect(await offer(' \u2800 ')).toBe(false);
  expect([said, question.get()]).toEqual([[expect.stringContaining('@plan.md')], null]);
});
