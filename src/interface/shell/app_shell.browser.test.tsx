import axe from 'axe-core';
import { createRoot } from 'react-dom/client';
import { expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { DaemonConnectionState, DaemonStatusPayload } from '../../shared/api/daemon_status';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { agentUnreadStore } from '../stores/agent_unread_store';
import { setAppLocale } from '../stores/locale_store';
import type { WorkPageProps } from '../workbench/page/work_page';
import { AppShell } from './app_shell';
import { areas } from './areas';
import { createShell } from './shell';
import './shell.css';

const statusOf = (state: DaemonConnectionState): DaemonStatusPayload => ({
  state,
  daemonUrl: 'http://127.0.0.1:40821',
  error: null,
  daemonInfo: null,
});

it('moves between its screens by keyboard, keeps their state and follows the daemon', async () => {
  document.documentElement.dataset.platform = 'desktop';
  await page.viewport(1100, 760);
  // The bridge is in place before the shell starts, so the first status the window asks for is
  // already the scripted one.
  const bridge = scriptBridge({ getDaemonStatus: async () => statusOf('connected') });
  // A spy as the component: its calls are the renders, and the input is uncontrolled, so its text
  // lives only as long as the element stays mounted.
  const drawWork = vi.fn(({ teamId }: WorkPageProps) => (
    <label>
      Note for {teamId}
      <input />
    </label>
  ));
  // Only the loader of the work page is replaced; the other screens and the window parts are the
  // real ones.
  const shell = createShell({
    ...areas,
    screens: { ...areas.screens, kept: { ...areas.screens.kept, work: async () => drawWork } },
  });
  const place = document.body.appendChild(document.createElement('div'));
  place.id = 'app';
  setAppLocale('en-US');
  // Cleared before the start, so the window begins without a route in its address.
  window.location.hash = '';
  shell.start();
  createRoot(place).render(<AppShell shell={shell} />);

  await expect.element(page.getByTestId('badge-daemon-connected')).toBeVisible();
  expect((await axe.run(place, { runOnly: ['wcag2a', 'wcag2aa'] })).violations).toEqual([]);
  bridge.push('onDaemonStatusChanged', statusOf('reconnecting'));
  await expect.element(page.getByTestId('badge-daemon-connecting')).toBeVisible();
  await expect.element(page.getByRole('button', { name: 'daemon: reconnecting' })).toBeVisible();

  // The rail comes first: assistant, assets, projects.
  for (let step = 0; step < 3; step += 1) await userEvent.tab();
  await userEvent.keyboard('{Enter}');
  expect(window.location.hash).toBe('#work');
  // The query reaches the page as its teamId, which the label then shows.
  window.location.hash = '#work?teamId=t1';
  await page.getByLabelText('Note for t1').fill('half a thought');

  // Nothing of this concerns the work screen.
  const drawnBefore = drawWork.mock.calls.length;
  bridge.push('onDaemonStatusChanged', statusOf('connected'));
  agentUnreadStore.setLaneUnread('a1', 'user', true);
  // Waits for a visible effect of the unread change before counting, so that the renders it causes
  // have had their chance to happen.
  await expect.element(page.getByTestId('nav-agents-unread-dot')).toBeVisible();
  expect(drawWork).toHaveBeenCalledTimes(drawnBefore);

  await page.getByTestId('nav-agents-button').click();
  await expect.element(page.getByTestId('nav-agents-unread-dot')).not.toBeInTheDocument();
  // Hidden, not gone: a kept screen stays in the document, which is what saves the half-written
  // note.
  await expect.element(page.getByLabelText('Note for t1')).not.toBeVisible();
  // Alt with the left arrow goes back in the history, to the work screen with its team.
  await userEvent.keyboard('{Alt>}{ArrowLeft}{/Alt}');
  await expect.element(page.getByLabelText('Note for t1')).toBeVisible();

  await page.getByTestId('space-settings-trigger').hover();
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Space Settings');
  await page.getByTestId('space-settings-trigger').click();
  // The settings fill the window, so the rail is removed, while the kept screens are merely
  // hidden.
  await expect.element(page.getByTestId('nav-icon-rail')).not.toBeInTheDocument();
  await page.getByRole('button', { name: 'Back' }).click();
  // The text has now outlived both another page beside the rail and one filling the window; the
  // address has kept its team as well.
  await expect.element(page.getByLabelText('Note for t1')).toHaveValue('half a thought');
  expect(window.location.hash).toBe('#work?teamId=t1');
});
