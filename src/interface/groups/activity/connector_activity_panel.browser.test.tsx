/*
 * Checks in a real browser that the connector panel loads its events again when the window regains
 * focus.
 */
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page } from 'vitest/browser';
import type { ConnectorEvent } from '../../../shared/api/team_records';
import { ConnectorActivityPanel } from './connector_activity_panel';

it('shows what has come in while the user was elsewhere', async () => {
  // Changed in place later; the loader hands out a copy each time, so the list already shown can't
  // change without a new load.
  const events: ConnectorEvent[] = [{ id: '1', summary: 'first call' }];
  const nothing = async () => {};
  const root = createRoot(document.body.appendChild(document.createElement('main')));
  root.render(
    <ConnectorActivityPanel
      connector={{ id: 'c', name: 'Hook' }}
      onLoadEvents={async () => [...events]}
      onSetIngress={nothing}
      onOpenSession={nothing}
      onEdit={nothing}
      onRequestRemove={nothing}
      onOpenTrace={nothing}
    />,
  );
  const list = page.getByTestId('team-connector-events');
  await expect.element(list).toHaveTextContent('first call');
  events.unshift({ id: '2', summary: 'second call' });
  // Nothing is clicked: this event alone has to bring in the second call.
  window.dispatchEvent(new Event('focus'));
  await expect.element(list).toHaveTextContent('second call');
  root.unmount();
});
