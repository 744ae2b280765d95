/*
 * Checks how reports are merged, resolved, judged by status, split into numbered items and
 * searched. Most cases are tables of an input and what is expected of it, run against the plain
 * functions. The desk is tested with surroundings that merely record the ids they are sent, so no
 * bridge or screen is needed.
 */
import { expect, test } from 'vitest';
import type { ToolFeedback } from '../../../shared/api/task_records';
import { createFeedbackDesk, rowKeyOf } from './feedback_desk';
import { filterFeedbackItems, isFeedbackResolved, mergeFeedbackItems } from './feedback_items';
import { extractErrorCodes, splitNumberedItems, stripToolPrefixFromTitle } from './feedback_text';

/**
 * This has 42 characters, so the endings 1 and 2 lie beyond the 40 that are compared.
 */
const long = 'The same forty characters at the beginning';

// The expected ids show which report wins. In the first case b weighs 6 (4 for open, 2 for its
// problem) and a weighs 0; in the second both weigh 6, and a tie keeps the earlier one.
test.each<[string, ToolFeedback[], string[]]>([
  [
    'an open report and its resolved namesake',
    [
      { feedbackId: 'a', toolName: 't', title: 'x', status: 'resolved', resolution: 'r' },
      { feedbackId: 'b', toolName: 't', title: 'x', problem: 'p' },
    ],
    ['b'],
  ],
  [
    'problems that begin alike',
    [
      { feedbackId: 'a', toolName: 't', title: 'x', problem: `${long} 1` },
      { feedbackId: 'b', toolName: 't', title: 'y', problem: `${long} 2` },
    ],
    ['a'],
  ],
  [
    'different titles without a problem',
    [
      { feedbackId: 'a', toolName: 't', title: 'x' },
      { feedbackId: 'b', toolName: 't', title: 'y' },
    ],
    ['a', 'b'],
  ],
  [
    'an earlier one that is listed by itself',
    [
      { feedbackId: 'a', toolName: 't', title: 'x' },
      { feedbackId: 'b', toolName: 't', title: 'x', sameTitleHistory: true },
    ],
    ['a', 'b'],
  ],
  ['a report that only names its tool', [{ feedbackId: 'a', toolName: 't', title: 't' }], []],
  ['the same without an id', [{ toolName: 't', title: 't', createdAtUnixMs: 7 }], ['legacy-t-7']],
])('lists %s', (_, feedbacks, ids) => {
  expect(mergeFeedbackItems(feedbacks).map(({ feedbackId }) => feedbackId)).toEqual(ids);
});

test('resolves every report that is listed as one', async () => {
  const sent: string[] = [];
  const desk = createFeedbackDesk({
    resolveFeedback: async ({ feedbackId }) => sent.push(feedbackId),
    writeClipboardText: async () => {},
  });
  const reports = ['a', 'b', 'c'].map((feedbackId) => ({ feedbackId, toolName: 't', title: 'x' }));
  // The fourth report shares the title and so joins the same item, but it is resolved already and
  // its id must not be sent.
  const [item] = mergeFeedbackItems([...reports, { ...reports[0], feedbackId: 'd', status: 'resolved' }]);
  if (!item) throw new Error('Nothing is listed.');
  desk.setDraft(rowKeyOf(item), 'mended');
  await desk.resolve(item, () => {});
  expect([sent, [...desk.state.get().resolvedIds]]).toEqual([
    ['a', 'b', 'c'],
    ['a', 'b', 'c'],
  ]);
});

// A resolution text decides only where the status is none of the known words: "done" needs one,
// while "FAILED " stays unresolved in spite of it.
test.each([
  ['resolved', '', true],
  ['FAILED ', 'r', false],
  ['Submitted to the makers', 'r', false],
  ['done', 'r', true],
  ['done', ' ', false],
])('status %s with the resolution "%s" is resolved: %s', (status, resolution, expected) => {
  expect(isFeedbackResolved({ status, resolution })).toBe(expected);
});

// Text without a number of its own has an empty ordinal, which leaves the leading space in the
// expected strings. The 2 of "2.0" does not start an item.
test.each([
  ['1. 读取超时 2. 返回空', ['1 读取超时', '2 返回空']],
  ['版本 2.0 存在问题', [' 版本 2.0 存在问题']],
  ['前言：① 超时 ② 重试', [' 前言：', '1 超时', '2 重试']],
  ['①超时②重试', ['1 超时②重试']],
])('%s is a list', (text, items) => {
  expect(splitNumberedItems(text).map(({ ordinal, text: item }) => `${ordinal} ${item}`)).toEqual(items);
});

test('finds error codes, and searches for them', () => {
  // The repeated code is listed once, the slash becomes a space, and HTTP 200 does not count as an
  // error.
  const problem = '[INVALID_ARGUMENT] then HTTP/404 then INVALID_ARGUMENT, not HTTP 200';
  expect(extractErrorCodes(problem)).toEqual(['INVALID_ARGUMENT', 'HTTP 404']);
  const items = mergeFeedbackItems([{ feedbackId: 'a', title: 'x', problem }]);
  const find = (search: string) =>
    filterFeedbackItems(items, { search, status: 'all', toolName: null }, () => 'open').length;
  // The problem says "HTTP/404", so "http 404" is found only through the extracted codes, and
  // "OPEN" only through the status label.
  expect([find('http 404'), find('OPEN'), find('404x')]).toEqual([1, 1, 0]);
});

// The tool's name is cut off only as a whole word with something after it; a title that is nothing
// but the name stays, as it would otherwise be empty.
test.each([
  ['file.grep：没有结果', '没有结果'],
  ['file.grepper fails', 'file.grepper fails'],
  ['file.grep', 'file.grep'],
])('the title %s says %s', (title, expected) => {
  expect(stripToolPrefixFromTitle(title, '@tessarin.core:file.grep')).toBe(expected);
});
