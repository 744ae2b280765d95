/*
 * Renders a long list of session rows in a real browser and follows it from the first drawing to
 * the full list, then clicks a row from the middle.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import '../../design/design.css';
import { SessionRows } from './session_rows';

it('shows the first of many runs at once and all of them soon, in their order', async () => {
  const member = { id: 'lead' };
  // In parts of 100 counted from the end, 450 rows make one of 50 and four of 100. The first and
  // the last hold 150 together, hence the limit of 200 below.
  const rows = Array.from({ length: 450 }, (_, index) => ({
    session: { sessionId: `run-${index}` },
    member,
    label: `${index}`,
  }));
  const place = document.body.appendChild(document.createElement('main'));
  const controller = { showSession: vi.fn() };
  const readRows = () => [...place.querySelectorAll('button')].map(({ textContent }) => textContent);
  // Forces the first drawing to finish before the next line reads the page; otherwise there would
  // be no rows to count.
  flushSync(() => createRoot(place).render(<SessionRows controller={controller} rows={rows} />));
  expect([readRows()[0], readRows().length < 200]).toEqual(['0', true]);
  await expect.poll(readRows).toEqual(rows.map(({ label }) => label));
  // Row 300 lies in neither the first nor the last part, so it was drawn later.
  place.querySelectorAll('button')[300]?.click();
  expect(controller.showSession).toHaveBeenCalledWith({ sessionId: 'run-300' }, member);
});
