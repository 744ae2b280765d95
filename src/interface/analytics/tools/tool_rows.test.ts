/*
 * Checks the joining of usage rows, the sort orders and the filter for recent calls, using small
 * rows whose results can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { aggregateToolRows, filterRecentToolCalls, filterSortToolRows, type ToolSort } from './tool_rows';

test('joins the rows of one tool; what one of them doesn’t know stays unknown', () => {
  const [file, shell] = aggregateToolRows([
    { toolName: 'file.read', callCount: 10, errorCount: 2, avgDurationMs: 100, contextTokens: 500 },
    { toolName: 'shell.run', callCount: 1, contextTokens: 900, source: 'async_task' },
    { toolName: '@tessarin.core:file.hash_read', callCount: 30, avgDurationMs: 300, source: 'sync' },
    { toolName: 'shell.run', callCount: 2, contextTokens: 300, source: 'sync' },
  ]);
  // The mean weighs each row by its calls: (10 × 100 + 30 × 300) / 40 = 250. The second row
  // reports no context, so the total is unknown despite the 500 of the first.
  expect(file).toMatchObject({
    toolName: '@tessarin.core:file.hash_read',
    callCount: 40,
    errorRate: 0.05,
    avgDurationMs: 250,
    contextTokens: undefined,
    highContext: false,
  });
  // Its 900 + 300 tokens are the only known total, hence the share of 1, and 1200 over 3 calls
  // gives 400.
  expect(shell).toMatchObject({ contextShareRate: 1, avgContextTokens: 400, source: 'mixed' });
});

test.each([
  ['context', ['b', 'c', 'a']],
  ['failures', ['a', 'c', 'b']],
  ['calls', ['c', 'a', 'b']],
  ['duration', ['b', 'a', 'c']],
] satisfies [ToolSort, string[]][])('sorts by %s', (sort, names) => {
  // The context of 'a' is unknown and that of 'c' is 0, which puts 'a' last by context.
  const rows = aggregateToolRows([
    { toolName: 'a', callCount: 4, errorCount: 2, avgDurationMs: 5 },
    { toolName: 'b', callCount: 1, avgDurationMs: 9, contextTokens: 7 },
    { toolName: 'c', callCount: 9, errorCount: 1, contextTokens: 0 },
  ]);
  const shown = filterSortToolRows(rows, { search: '', onlyFailing: false, sort });
  expect(shown.map(({ toolName }) => toolName)).toEqual(names);
});

test('finds the calls of a tool by any of its names', () => {
  const calls = [
    { id: '1', toolName: 'file_read', status: 'fallback_error' },
    { id: '2', toolName: '@tessarin.core:file.hash_read', status: 'timeout' },
    { id: '3', toolName: 'shell.run', status: 'failed' },
  ];
  const idsOf = (tool: string | null, onlyFailed: boolean) =>
    filterRecentToolCalls(calls, tool, onlyFailed).map(({ id }) => id);
  // A timeout isn't among the failed statuses, so call 2 is missing from the second list.
  expect([idsOf('file.read', false), idsOf(null, true)]).toEqual([
    ['1', '2'],
    ['1', '3'],
  ]);
});
