/*
 * Plays one visit to the agents screen against a scripted bridge, first without a daemon and then
 * with one. The bridge's answers hang on two variables of the test, so that the test itself
 * decides when the daemon is there and when the agents arrive.
 */
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { DaemonStatusPayload } from '../../shared/api/daemon_status';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { refreshDaemonStatus } from '../stores/daemon_status_store';
import { setAppLocale } from '../stores/locale_store';
import { AgentsScreen } from './agents_page';

it('says that there is no daemon; later leads from the form for a new agent to the one that is chosen', async () => {
  await page.viewport(1100, 800);
  // Read anew at each status request, so assigning it later changes the next answer.
  let state: DaemonStatusPayload['state'] = 'error';
  let connect = () => {};
  // The executor runs at once, so `connect` already holds the resolver when the bridge is
  // scripted.
  const connected = new Promise<void>((resolve) => {
    connect = resolve;
  });
  scriptBridge({
    getDaemonStatus: async () => ({ state, daemonUrl: '', error: null, daemonInfo: null }),
    async listAgents() {
      await connected;
      return [{ id: 'ana', name: 'Ana' }];
    },
    listTeams: async () => [],
    listSessions: async () => [],
  });
  setAppLocale('en-US');
  const place = document.body.appendChild(document.createElement('main'));
  const root = createRoot(place);
  root.render(<AgentsScreen spaceId="s" />);
  await expect.element(page.getByTestId('daemon-absence')).toBeVisible();

  // Both must come before the refresh, which asks for the status again.
  state = 'connected';
  connect();
  await refreshDaemonStatus();
  const card = page.getByTestId('agent-card-ana');
  await card.click();
  await page.getByTestId('agent-new').click();
  await userEvent.type(page.getByTestId('agent-create-input'), 'Ada Lovelace');
  // Ana is still the selected agent here; what this second click changes is `isCreating`, which
  // takes the form away.
  await card.click();
  await expect.element(page.getByTestId('agent-heading')).toHaveTextContent('Ana');
  root.unmount();
  place.remove();
});
