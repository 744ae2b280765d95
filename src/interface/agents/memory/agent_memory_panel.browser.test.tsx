/*
 * Runs the memory panel in a real browser page against a scripted bridge, which stands for the
 * daemon and notes the calls made to it. One test covers a failed read, the other a draft that has
 * to outlive a change of agent and a refused change of tab. Both mount into an element of their
 * own and remove it at the end.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { removeBridge, scriptBridge } from '../../data/testing/scripted_bridge';
import { activeLocale } from '../../texts/active_locale';
import { AgentMemoryPanel } from './agent_memory_panel';

afterEach(removeBridge);

it('calls no memory empty that could not be read', async () => {
  scriptBridge({ listAgentMemories: () => Promise.reject(new Error('offline')) });
  const place = document.createElement('div');
  document.body.append(place);
  const root = createRoot(place);
  root.render(<AgentMemoryPanel agentId="ana" spaceId="s" isOrganizing={false} onOrganize={() => {}} />);
  await expect.element(page.getByRole('alert')).toHaveTextContent('offline');
  // After a failed read the list is still null, which is not the same as a list without entries.
  await expect.element(page.getByTestId('agent-memory-empty')).not.toBeInTheDocument();
  root.unmount();
  place.remove();
});

it('keeps what is being written while another tab shows, until it is saved', async () => {
  // The roles below are looked up by their English names.
  activeLocale.set('en-US');
  const { calls } = scriptBridge({
    listAgentMemories: async () => [{ id: 'm1', tier: 'semantic', content: 'Old' }],
    saveAgentMemory: async ({ tier, content }) => ({ id: 'm1', tier, content }),
  });
  const place = document.createElement('div');
  document.body.append(place);
  const root = createRoot(place);
  // The key makes React mount a new panel for another agent, so a draft that comes back cannot
  // come from component state.
  const open = (agentId: string) =>
    root.render(
      <AgentMemoryPanel
        key={agentId}
        agentId={agentId}
        spaceId="s"
        isOrganizing={false}
        onOrganize={() => {}}
      />,
    );
  const field = page.getByRole('textbox', { name: 'Memory' });

  open('ana');
  await page.getByRole('tab', { name: /Semantic/ }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await field.fill('New');
  open('ben');
  // Drafts are kept by agent id, so Ben's form knows nothing of Ana's text.
  await expect.element(field).toHaveValue('');
  open('ana');
  await expect.element(field).toHaveValue('New');
  await page.getByRole('tab', { name: /Episodic/ }).click();
  // Refusing leaves the tier alone too: the save expected below still says `semantic`.
  await page.getByTestId('btn-keep-editing').click();
  await page.getByRole('button', { name: 'Save' }).click();
  // The form empties after the save has succeeded, so by then the call has been noted.
  await expect.element(field).toHaveValue('');
  expect(calls.filter(([name]) => name === 'saveAgentMemory')).toEqual([
    ['saveAgentMemory', { agentId: 'ana', spaceId: 's', tier: 'semantic', id: 'm1', content: 'New' }],
  ]);
  root.unmount();
  place.remove();
});
