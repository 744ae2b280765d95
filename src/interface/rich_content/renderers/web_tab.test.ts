import { expect, it } from 'vitest';
import type { BrowserOpenTabInput } from '../../../shared/api/browser_records';
import { createWebTab } from './web_tab';

const settle = () => new Promise((resolve) => setTimeout(resolve));

it('shares the browser of the window: each page has its tab, and only the last one shown hides it', async () => {
  const done: unknown[] = [];
  const record =
    <Answer>(name: string, answer: Answer) =>
    async (value: unknown) => {
      done.push([name, value]);
      return answer;
    };
  const browser = {
    hasTab: () => true,
    navigate: record('navigate', null),
    activate: record('activate', undefined),
    setVisible: record('visible', undefined),
    async open(input: BrowserOpenTabInput | string) {
      const url = typeof input === 'string' ? input : (input.url ?? '');
      done.push(['open', url]);
      return url === 'denied' ? { tabId: '', error: 'no' } : { tabId: url };
    },
  };
  const [first, second, third] = [createWebTab(browser), createWebTab(browser), createWebTab(browser)];
  const hideFirst = first.show('a');
  await settle();
  const hideSecond = second.show('b');
  hideFirst();
  await settle();
  hideSecond();
  const hideAgain = first.show('a');
  await settle();
  hideAgain();
  first.show('a2');
  await settle();
  third.show('denied');
  await settle();
  expect(done).toEqual([
    ['open', 'a'],
    ['visible', true],
    ['open', 'b'],
    ['visible', true],
    ['visible', false],
    ['activate', 'a'],
    ['visible', true],
    ['visible', false],
    ['activate', 'a'],
    ['navigate', 'a2'],
    ['visible', true],
    ['open', 'denied'],
  ]);
  expect(third.state.get()).toEqual({ status: 'refused', reason: 'no' });
});
