/*
 * Checks in a browser that a failed fetch stays local: the loader rejects, and both the reload
 * button and the paragraph next to the part must be visible.
 */
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { activeLocale } from '../texts/active_locale';
import { fetchedPart } from './fetched_part';

test('a part whose file is gone takes nothing else with it', async () => {
  // The button is looked up by its English name, so the locale must be set before rendering.
  activeLocale.set('en-US');
  vi.spyOn(console, 'error').mockImplementation(() => {}); // React tells of it, too.
  const Gone = fetchedPart(async () => {
    throw new TypeError('Failed to fetch dynamically imported module');
  });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(
    <>
      <p>The conversation</p>
      <Gone />
    </>,
  );
  await expect.element(page.getByRole('button', { name: 'Reload the window' })).toBeVisible();
  await expect.element(page.getByText('The conversation')).toBeVisible();
  root.unmount();
});
