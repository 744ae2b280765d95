/*
 * Resolves the only report through the rendered form and expects it to leave the list, then to
 * return once the history is switched on. The bridge is scripted, so the request succeeds at once.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import type { ToolFeedback } from '../../../shared/api/task_records';
import { scriptBridge } from '../../data/testing/scripted_bridge';
import { FeedbackPanel } from './feedback_tab';

const report: ToolFeedback = { feedbackId: 'f', toolName: 'file.read', title: 'Too slow', problem: 'p' };

/**
 * Plays the parent that reads the reports again: `onResolved` swaps in the same report with a
 * status and a resolution. The history needs this, as it goes by the report's own fields and not
 * by the desk's `resolvedIds`.
 */
function Reports() {
  const [feedbacks, setFeedbacks] = useState([report]);
  const reload = () => setFeedbacks([{ ...report, status: 'resolved', resolution: 'mended' }]);
  return <FeedbackPanel feedbacks={feedbacks} onInspectTool={() => {}} onResolved={reload} />;
}

it('lists a report that was just resolved among the resolved ones', async () => {
  scriptBridge({ resolveFeedback: async () => ({}) });
  const root = createRoot(document.body.appendChild(document.createElement('main')));
  root.render(<Reports />);
  await page.getByTestId('data-feedback-row-toggle').click();
  await page.getByTestId('data-feedback-resolve-toggle').click();
  await page.getByTestId('data-feedback-resolve-input').fill('mended');
  await page.getByTestId('data-feedback-resolve-confirm').click();
  // The history is still off here, so a resolved report has no row.
  await expect.element(page.getByTestId('data-feedback-row')).not.toBeInTheDocument();
  await page.getByTestId('data-feedback-history-toggle').getByRole('checkbox').click();
  await expect.element(page.getByTestId('data-feedback-row')).toHaveTextContent('Too slow');
  root.unmount();
});
