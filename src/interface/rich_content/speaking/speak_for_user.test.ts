/*
 * Checks that words are said after a yes and exactly as they were shown, and that a second offer
 * is turned down while a question is open.
 */
import { expect, it } from 'vitest';
import { createSpeaking } from './speak_for_user';

it('says in the user’s name only what the user has been asked about, one thing at a time', async () => {
  const { speakForUser, question } = createSpeaking();
  const said: string[] = [];
  const offer = (text: string) =>
    speakForUser({ from: 'From @a.b:', text }, async (whole) => {
      said.push(whole);
    });

  // Not awaited, as it settles with the answer; the question is already set when the call returns
  // its promise.
  const first = offer(' Look at @plan.md ');
  const shown = question.get()?.text;
  expect(await offer('Slips in under the hand')).toBe(false);
  question.get()?.answer(true);
  expect([await first, said, question.get()]).toEqual([true, [shown], null]);
  expect(shown).toBe('From @a.b:\n\nLook at @plan.md');

  const second = offer('Unwanted');
  question.get()?.answer(false);
  // Blank words are turned down without a question, so nobody has to answer the second offer here.
  expect([await second, await offer(' '), said.length]).toEqual([false, false, 1]);
});
