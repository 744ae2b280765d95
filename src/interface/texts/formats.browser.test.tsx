/*
 * Shows that a mounted component picks up a new time zone when the window regains focus.
 */
import { createRoot } from 'react-dom/client';
import { expect, it, onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';
import { useFormats } from './formats';

const Clock = () => useFormats().formatClock(0);

it('times on the screen follow the computer into another time zone', async () => {
  const fly = async (timezoneId: string) => {
    await cdp().send('Emulation.setTimezoneOverride', { timezoneId });
  };
  const place = document.createElement('p');
  const root = createRoot(place);
  onTestFinished(async () => {
    root.unmount();
    // An empty id lifts the override, so later tests get the real zone back.
    await fly('');
  });
  await fly('Asia/Tokyo');
  root.render(<Clock />);
  await expect.poll(() => place.textContent).toBe('09:00');
  await fly('America/New_York');
  // The zone change itself notifies nobody; this event makes `useFormats` look again. Moment 0 is
  // 09:00 in Tokyo and 19:00 in New York.
  window.dispatchEvent(new Event('focus'));
  await expect.poll(() => place.textContent).toBe('19:00');
});
