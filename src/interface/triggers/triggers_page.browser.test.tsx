/*
 * Walks through the whole page in a browser, against a scripted bridge that keeps its records in
 * `triggers` and `sources`. One schedule is created, run and deleted, then an event source is
 * created. The steps build on each other and share the page, so their order matters. What reached
 * the bridge is read from its recorded calls through `sent`.
 */
import axe from 'axe-core';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ScheduledTrigger, TriggerEventSource } from '../../shared/api/trigger_records';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { setAppLocale } from '../stores/locale_store';
import { TriggersPage } from './triggers_page';

it('makes a trigger, runs it and deletes it; makes an event source for a session of its project', async () => {
  await page.viewport(1100, 900);
  let triggers: ScheduledTrigger[] = [];
  let sources: TriggerEventSource[] = [];
  const bridge = scriptBridge({
    getDaemonStatus: async () => ({ state: 'connected', daemonUrl: '', error: null, daemonInfo: null }),
    listTriggers: async () => triggers,
    listEventSources: async () => sources,
    // The first group has no members. The form is expected to settle on “p1” without the test
    // choosing a project.
    listTeams: async () => [
      { id: 'p0', title: 'Nobody', members: [] },
      { id: 'p1', title: 'Shop', members: [{ id: 'm1', agentId: 'a1', isLead: true }] },
    ],
    listAssistantSessions: async () => [],
    listTeamAgentSessions: async () => [{ sessionId: 's1', title: 'Orders', role: 'main' }],
    async createTrigger(input) {
      // The new record already carries a failed start, so one creation covers the error line too.
      // Its time is 1 because `formatTriggerTime` treats 0 as no time.
      triggers = [{ ...input, id: 't1', lastErrorMessage: 'No model', lastErrorAtUnixMs: 1 }];
      return { id: 't1' };
    },
    async fireTrigger() {
      triggers = triggers.map((trigger) => ({ ...trigger, lastTriggerAtUnixMs: 1 }));
      return { id: 't1' };
    },
    // Leaves `triggers` as it is: the entry must vanish because the controller removes it from its
    // own list, not because of another read.
    deleteTrigger: async () => {},
    async createEventSource(input) {
      sources = [{ ...input, id: 'e1', enabled: true }];
      return { id: 'e1' };
    },
  });
  // Recorded calls begin with the member's name and its input; this keeps the inputs of one
  // member, in order of calling.
  const sent = (member: string) => bridge.calls.filter(([name]) => name === member).map(([, input]) => input);
  setAppLocale('en-US');
  const place = document.body.appendChild(document.createElement('main'));
  createRoot(place).render(<TriggersPage />);

  await page.getByTestId('empty-create-trigger-button').click();
  await page.getByLabelText('Name').fill('Daily check');
  await page.getByLabelText('Prompt').fill('Look at the orders');
  const interval = page.getByTestId('trigger-interval-input');
  // The field is emptied and then typed into key by key, so it has to bear being empty and holding
  // a lone 4 before it reads 45. Enter submits the form.
  await interval.fill('');
  await userEvent.keyboard('45{Enter}');
  await expect.element(page.getByText('Every 45 minutes')).toBeVisible();
  expect(sent('createTrigger')).toMatchObject([
    { targetProjectId: 'p1', intervalMinutes: 45, enabled: true },
  ]);
  // Checked while the list has an entry, so the card's controls are covered as well.
  expect((await axe.run(place, { runOnly: ['wcag2a', 'wcag2aa'] })).violations).toEqual([]);

  await expect.element(page.getByText('Last run: Never')).toBeVisible();
  // The clock depends on the time zone of the machine, so the pattern asks for digits and not for
  // a certain hour.
  await expect.element(page.getByText(/^Couldn’t start at \d\d:.+: No model$/)).toBeVisible();
  await page.getByRole('button', { name: 'Run now' }).click();
  // The new time shows only because a successful run is followed by another read of the schedules.
  await expect.element(page.getByText(/Last run: \d\d:/)).toBeVisible();
  await page.getByRole('button', { name: 'Delete' }).click();
  const question = page.getByRole('alertdialog');
  // Focus begins on the harmless choice, and Escape must close the question without sending
  // anything, which the empty list of `deleteTrigger` calls confirms.
  await expect.element(question.getByRole('button', { name: 'Cancel' })).toHaveFocus();
  await userEvent.keyboard('{Escape}');
  await expect.element(question).not.toBeInTheDocument();
  expect(sent('deleteTrigger')).toEqual([]);
  await page.getByRole('button', { name: 'Delete' }).click();
  await page.getByTestId('confirm-button').click();
  await expect.element(page.getByText('No schedules yet')).toBeVisible();

  await page.getByRole('tab', { name: 'Event channels' }).click();
  await page.getByTestId('create-event-source-button').click();
  await page.getByLabelText('Channel name').fill('Orders');
  await page.getByLabelText('Address').fill('wss://shop.example/orders');
  await page.getByLabelText('Prompt template').fill('New order: {{id}}');
  // 2048 begins with a number that is too small.
  await page.getByLabelText('Largest event (bytes)').fill('');
  await userEvent.keyboard('2048');
  await page.getByTestId('event-source-submit-button').click();
  await expect.element(page.getByTestId('event-source-card-e1')).toBeVisible();
  // The test picked neither project nor session: “s1” is the one that `listTeamAgentSessions` gave
  // for the group's lead.
  expect(sent('createEventSource')).toMatchObject([
    { projectId: 'p1', sessionId: 's1', maxPayloadBytes: 2048 },
  ]);
});
