/*
 * Runs the card in a real browser against a scripted bridge whose store is the variable stored.
 * What the card saves is merged into it and handed back by later reads, so the tests act through
 * the page and then look at both the page and the store. The setup before each test starts from
 * one group, 'fast', with model a first and b as its fallback.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { CategorySettings, SaveCategorySettingsInput } from '../../shared/api/category_settings';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { SpaceModelsCard } from './space_models_card';

const model = (modelId: string) => ({ providerInstanceId: 'p', modelId, wireProtocol: 'openai' });
const press = (testId: string) => userEvent.click(page.getByTestId(testId));
let root: Root;
let stored: CategorySettings;

beforeEach(async () => {
  await page.viewport(1100, 800);
  // The default model equals the first model of the default group, the state that the rename test
  // later expects to hold again.
  stored = {
    defaultGroupId: 'grp_1',
    defaultPrimary: model('a'),
    primaries: [{ id: 'grp_1', name: 'fast', ...model('a'), fallbacks: [model('b')] }],
  };
  // The clone keeps the card from sharing objects with the store, so a change made without saving
  // can't pass for a saved one.
  const answer = async () => ({ categories: { text: structuredClone(stored) } });
  scriptBridge({
    getDaemonStatus: async () => ({
      state: 'connected',
      daemonUrl: 'http://d',
      error: null,
      daemonInfo: null,
    }),
    getCategoryModelCatalog: async () => ({ items: ['a', 'b', 'c'].map(model) }),
    getProviderDetails: async () => [],
    getSpaceSettings: async () => ({}),
    getCategorySettings: answer,
    // The category is taken out so that it doesn't end up among the stored settings.
    saveCategorySettings: async ({ category: _category, ...changes }: SaveCategorySettingsInput) => {
      stored = { ...stored, ...changes };
      return answer();
    },
  });
  root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<SpaceModelsCard />);
  // Waits for the first read to show, as the tests use the group's controls at once.
  await expect.element(page.getByTestId('group-virtual-name-grp_1')).toHaveValue('fast');
});

afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

/**
 * One line for each group: its name, first model and fallbacks in order, at first 'fast a b'.
 */
const storedGroups = () =>
  stored.primaries?.map(({ name, modelId, fallbacks }) =>
    [name, modelId, ...(fallbacks ?? []).map((fallback) => fallback.modelId)].join(' '),
  );

it('renames a group, reorders it and gives it another model', async () => {
  const name = page.getByTestId('group-virtual-name-grp_1');
  await userEvent.fill(name, 'no spaces');
  await expect.element(page.getByTestId('group-name-error-grp_1')).toBeVisible();
  await userEvent.fill(name, 'quick');
  await userEvent.keyboard('{Enter}');
  await press('btn-move-primary-down-grp_1');
  await press('select-add-member-for-group-grp_1');
  await userEvent.click(page.getByTestId('model-picker-list').getByRole('button', { name: 'c' }));
  // Moving a down puts b first, and c joins at the end. Saving runs after the clicks, hence the
  // wait.
  await vi.waitFor(() => expect(storedGroups()).toEqual(['quick b a c']));
  await expect.element(page.getByTestId('default-primary-select')).toHaveTextContent('quick');
  expect(stored.defaultPrimary?.modelId).toBe('b');
});

it('marks the models of a group whose provider is gone', async () => {
  stored.primaries = [{ id: 'grp_1', name: 'fast', ...model('a'), fallbacks: [model('gone')] }];
  // The first read is already done, so going to another tab and back makes the card load the
  // changed store.
  await press('category-tab-image');
  await press('category-tab-text');
  const members = page.getByTestId('group-drop-target-grp_1').getByRole('listitem');
  await expect.element(members.nth(1)).toHaveTextContent(/p\/gone.*不可用/);
  await expect.element(members.nth(0)).not.toHaveTextContent('不可用');
});

it('takes a model that is dragged from the list onto a group behind it', async () => {
  await press('btn-open-candidate-models');
  // The open dialog lies over the group, so force skips the check that the target can be reached.
  await userEvent.dragAndDrop(
    page.getByTestId('candidate-item-p-c'),
    page.getByTestId('group-drop-target-grp_1'),
    { force: true },
  );
  await vi.waitFor(() => expect(storedGroups()).toEqual(['fast a b c']));
});
