/*
 * Drives the whole analytics page in a real browser against a scripted bridge, so that components,
 * screen state and reads are exercised together. Two variables change the bridge's answers on the
 * way: one makes the overview read fail, the other empties the feedback list once a report is
 * resolved. The steps build on each other in a single mounted page, so their order matters.
 * Accessibility is checked again as the tabs change.
 */
import axe from 'axe-core';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { UsageOverview, UsageQuery } from '../../shared/api/usage_records';
import { HOUR_MS } from '../../shared/durations';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { emptyUsageBreakdown, emptyUsageOverview, emptyUsageTimeseries } from '../data/usage_operations';
import '../design/design.css';
import { activeRoute } from '../navigation/active_route';
import { setAppLocale } from '../stores/locale_store';
import { DataAnalyticsPage } from './analytics_page';

/**
 * The recent call is dated half an hour before the earlier of the query's end and now, so it never
 * lies in the future when the window ends later. The totals and the report spell the tool
 * file.read while its call says file_read; the check for ENOENT further down needs the page to
 * take both as one tool.
 */
function breakdownOf({ toUnixMs = 0 }: UsageQuery) {
  // Shared by the model totals and the recent call so that they agree: 30,000 input and 1,000
  // output tokens make the 31,000 that the overview states too.
  const call = { providerName: 'Here', modelId: 'gpt-4o', category: 'text', inputTokens: 30_000 };
  return {
    ...emptyUsageBreakdown(),
    byModel: [{ ...call, requestCount: 2, successCount: 1, tokenTotal: 31_000, outputTokens: 1000 }],
    recentCalls: [
      {
        ...call,
        id: 'c1',
        sessionId: 's1',
        agentId: 'a1',
        outputTokens: 1000,
        tokenTotal: 31_000,
        timestampUnixMs: Math.min(toUnixMs, Date.now()) - HOUR_MS / 2,
        outcome: 'success',
      },
    ],
    byTool: [{ toolName: 'file.read', callCount: 3, errorCount: 1, contextTokens: 90 }],
    recentToolCalls: [
      { id: 't1', toolName: 'file_read', status: 'failed', error: 'ENOENT: no such file' },
      { id: 't2', toolName: 'shell.run', status: 'success' },
    ],
    feedbacks: [
      {
        feedbackId: 'f1',
        toolName: 'file.read',
        title: 'Too slow',
        problem: '1. It takes long',
        status: 'proposed',
      },
    ],
  };
}

it('shows the usage of the chosen time in its tabs, says when it can’t be read and asks again', async () => {
  await page.viewport(1100, 900);
  // While this holds a message, each overview read throws it; undefined lets the reads succeed
  // again.
  let failure: string | undefined;
  let isResolved = false;
  const overview: UsageOverview = {
    ...emptyUsageOverview(),
    requestCount: 2,
    tokenTotal: 31_000,
    storeStatus: 'ok',
  };
  const bridge = scriptBridge({
    getDaemonStatus: async () => ({ state: 'connected', daemonUrl: '', error: null, daemonInfo: null }),
    async getUsageOverview() {
      if (failure) throw new Error(failure);
      return overview;
    },
    getUsageTimeseries: async () => emptyUsageTimeseries(),
    // Spreading false adds nothing, so the report stays in the answer until resolveFeedback has
    // run. The list on the page empties only if the page then reads again.
    getUsageBreakdown: async (query) => ({
      ...breakdownOf(query ?? {}),
      ...(isResolved && { feedbacks: [] }),
    }),
    getSessionHistory: async () => ({ messages: [{ role: 'user', content: 'Read the file, please.' }] }),
    async resolveFeedback() {
      isResolved = true;
      return {};
    },
  });
  // Gives the inputs of the recorded calls to one bridge member, in the order they were recorded.
  const sent = (member: string) => bridge.calls.filter(([name]) => name === member).map(([, input]) => input);
  // The tabs are found by their English names below, so the locale is set before the page is
  // drawn.
  setAppLocale('en-US');
  activeRoute.setActiveRoute('data');
  const place = document.body.appendChild(document.createElement('main'));
  // The page takes its parent's full height and scrolls inside it, so the parent needs a definite
  // one.
  place.style.height = '900px';
  const root = createRoot(place);
  root.render(<DataAnalyticsPage />);
  // A cancelled animation rejects its finished promise; the catch lets it count as over instead of
  // failing the test.
  async function expectAccessible() {
    // Colours on their way say nothing of the contrast.
    await Promise.all(document.getAnimations().map((animation) => animation.finished.catch(() => {})));
    expect((await axe.run(place, { runOnly: ['wcag2a', 'wcag2aa'] })).violations).toEqual([]);
  }

  await expect.element(page.getByTestId('data-model-token-bars-chart')).toBeVisible();
  await expect.element(page.getByTestId('data-recent-call-c1')).toHaveTextContent('gpt-4o');
  await expectAccessible();

  // Counting first leaves only the queries that the click causes. Comparing with [6] checks two
  // things: that a single query went out, and that it spans six hours.
  const before = sent('getUsageOverview').length;
  await page.getByTestId('data-range-6h').click();
  await expect.element(page.getByTestId('data-range-6h')).toHaveAttribute('aria-pressed', 'true');
  const queries = sent('getUsageOverview').slice(before) as UsageQuery[];
  expect(queries.map(({ fromUnixMs = 0, toUnixMs = 0 }) => (toUnixMs - fromUnixMs) / HOUR_MS)).toEqual([6]);

  // Only the overview read fails, yet that fails the whole load. The recent call must stay visible
  // beside the message.
  failure = 'The usage store is locked';
  await page.getByTestId('data-refresh-button').click();
  await expect.element(page.getByTestId('data-usage-unavailable')).toHaveTextContent(failure);
  await expect.element(page.getByTestId('data-recent-call-c1')).toBeVisible();
  failure = undefined;
  await page.getByTestId('data-refresh-button').click();
  await expect.element(page.getByTestId('data-usage-unavailable')).not.toBeInTheDocument();

  await page.getByRole('tab', { name: 'Context' }).click();
  await expect.element(page.getByText('Context of one conversation')).toBeVisible();
  await expect.element(page.getByTestId('context-composition-chart')).toHaveTextContent('Round 1');
  // The conversation read is that of the one recent call, with its agentId a1 sent as projectId.
  expect(sent('getSessionHistory')).toEqual([{ sessionId: 's1', projectId: 'a1', limit: 40 }]);
  await expectAccessible();

  await page.getByRole('tab', { name: 'Feedback' }).click();
  await page.getByTestId('data-feedback-row-toggle').click();
  await page.getByTestId('data-feedback-resolve-toggle').click();
  // Confirming with an empty input must show an error and send nothing; the last check on
  // resolveFeedback would otherwise find two calls.
  await page.getByTestId('data-feedback-resolve-confirm').click();
  await expect.element(page.getByTestId('data-feedback-resolve-error')).toBeVisible();
  // Opens the tools tab with the report's tool chosen, which hides shell.run until the selection
  // is cleared.
  await page.getByTestId('data-feedback-inspect-tool').click();
  await expect.element(page.getByTestId('data-recent-tools')).toHaveTextContent('ENOENT');
  await expect.element(page.getByTestId('data-recent-tools')).not.toHaveTextContent('shell.run');
  await page.getByTestId('data-tool-clear-selection').click();
  await expect.element(page.getByTestId('data-recent-tools')).toHaveTextContent('shell.run');
  await expectAccessible();

  // The form that was left for it is still open.
  await page.getByRole('tab', { name: 'Feedback' }).click();
  await userEvent.type(page.getByTestId('data-feedback-resolve-input'), 'Faster now');
  await expectAccessible();
  await page.getByTestId('data-feedback-resolve-confirm').click();
  await expect.element(page.getByText('No open reports').last()).toBeVisible();
  // Just one resolution was sent, with the typed text, although confirm was pressed twice.
  expect(sent('resolveFeedback')).toEqual([{ feedbackId: 'f1', resolution: 'Faster now' }]);

  await page.getByRole('tab', { name: 'Performance' }).click();
  await expect.element(page.getByTestId('data-performance-kpis')).toBeVisible();
  await expectAccessible();
  // Unmounting runs the screen's cleanup, which ends its refreshes and listeners.
  root.unmount();
});
