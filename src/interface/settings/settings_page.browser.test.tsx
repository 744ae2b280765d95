/*
 * Mounts the settings page in a real browser against a scripted bridge and drives it by clicks and
 * typing. Before a test, storage, locale, saved settings, address and React root are set anew;
 * afterwards the page is unmounted and the theme put back. The tests then look at the page, at the
 * calls the bridge recorded, or at what ended up in storage.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { SpaceSettings } from '../../shared/api/space_settings';
import { type ScriptedBridge, scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { setAppLocale } from '../stores/locale_store';
import { setThemePreference } from '../stores/theme_store';
import { userPreferences } from '../stores/user_preferences_store';
import { formatMessage } from '../texts/message_formatter';
import { SettingsPage } from './settings_page';
import { matchSettingsSections } from './settings_search';
import { SETTINGS_SECTIONS } from './settings_sections';

let root: Root;
let bridge: ScriptedBridge;
/**
 * Stands for the settings kept behind the bridge. The save handler replaces this object, so a test
 * can read the outcome of a save here.
 */
let settings: SpaceSettings;
/**
 * Shared by the tests of this file. The check for exactly one call counts on no other test here
 * pressing the back button.
 */
const onBack = vi.fn();
const press = (testId: string) => userEvent.click(page.getByTestId(testId));

beforeEach(async () => {
  await page.viewport(1100, 800);
  // Tests of other screens leave behind what outlasts the cache.
  window.localStorage.clear();
  // The compaction test finds its field by a Chinese label, so the locale is fixed before the page
  // is drawn.
  setAppLocale('zh-CN');
  settings = {};
  bridge = scriptBridge({
    getUserPreferences: async () => ({ nickname: 'Mia' }),
    setUserPreferences: async () => true,
    getDaemonStatus: async () => ({
      state: 'connected',
      daemonUrl: 'http://d',
      error: null,
      daemonInfo: null,
    }),
    getSpaceSettings: async () => settings,
    saveSpaceSettings: async (patch: SpaceSettings) => {
      // Merges at the top level: a patch with `contextStrategy` replaces the former strategy
      // whole, while the other keys stay.
      settings = { ...settings, ...patch };
      return settings;
    },
  });
  // The address names no tab and the page gets no `initialTab`, so the first test finds the
  // nickname field without choosing a section.
  window.location.hash = '#settings';
  root = createRoot(document.body.appendChild(document.createElement('div')));
  root.render(<SettingsPage onBack={onBack} />);
});

afterEach(() => {
  // Unmounting comes before the body is emptied, so that React removes its own nodes and runs its
  // cleanups, such as the page's window listener.
  root.unmount();
  document.body.replaceChildren();
  // The dark class sits on the document element, which outlives the emptied body and would colour
  // the next test.
  setThemePreference('system');
});

it('takes a name of two words as it is typed, and an avatar', async () => {
  const field = page.getByTestId('user-nickname-input');
  await userEvent.fill(field, '');
  await expect.element(page.getByTestId('profile-identity-nickname')).toHaveTextContent('Yurnaby');
  await userEvent.type(field, 'Mia Long ');
  // The space at the end must survive while typing. Were the name trimmed at each key, 'Mia '
  // would shrink to 'Mia' and the next letters would make 'MiaLong'.
  await expect.element(field).toHaveValue('Mia Long ');
  await press('avatar-option-coffee');
  await expect.element(field).toHaveValue('Mia Long');
  await expect.element(page.getByTestId('avatar-option-coffee')).toHaveAttribute('aria-pressed', 'true');
  const saved = { nickname: 'Mia Long', avatar: 'coffee', assistantName: '' };
  // Compares the bridge's last call and the store together, as the trimmed name has to reach both.
  expect([bridge.calls.at(-1), userPreferences.getPreferences()]).toEqual([
    ['setUserPreferences', saved],
    saved,
  ]);
});

it('changes theme and language at once, and keeps both when the cache is cleared', async () => {
  await press('tab-client-appearance');
  await press('theme-option-dark');
  // Read without retrying: the theme must be in place once the click is done.
  expect(document.documentElement.classList.contains('dark')).toBe(true);
  await press('locale-item-en-US');
  await expect.element(page.getByRole('heading', { level: 1 })).toHaveTextContent('Appearance');
  // A key that is neither theme nor language, to see that clearing takes it away.
  window.localStorage.setItem('some.draft', 'x');
  await press('tab-client-advanced');
  await userEvent.click(page.getByRole('button', { name: 'Clear cache' }));
  await press('clear-cache-confirm');
  // Spreading copies the stored entries into a plain object. The preferences entry is taken out
  // first, so its content plays no part in the comparison.
  const { 'tessarin.user.preferences': _arranged, ...kept } = { ...window.localStorage };
  expect(kept).toEqual({ 'kyt.theme': 'dark', 'tessarin-locale': 'en-US' });
});

it('finds sections, and returns to the one before when the search ends', async () => {
  await press('tab-standalone-about');
  // Searched while the about section is the chosen one, so the daemon card can come into view
  // through the search alone.
  await userEvent.fill(page.getByTestId('settings-search-input'), 'YOLO');
  await expect.element(page.getByTestId('card-space-daemon')).toBeVisible();
  await userEvent.fill(page.getByTestId('settings-search-input'), 'nowhere');
  await press('settings-empty-clear-search');
  await expect.element(page.getByTestId('settings-search-input')).toHaveFocus();
  await expect.element(page.getByTestId('card-standalone-about')).toBeVisible();
  await press('settings-back-button');
  expect(onBack).toHaveBeenCalledOnce();
});

it('finds each section by every label in it', async () => {
  // Gathers the misses instead of stopping at the first, so a failure names all the labels to add.
  const lost: string[] = [];
  for (const { id, testId } of SETTINGS_SECTIONS) {
    await press(testId);
    for (const element of document.querySelectorAll('main :is(label, legend, dt)')) {
      const label = element.textContent.trim();
      // Looks at the label's own section; a match in another one does not count. An empty label
      // passes, since an empty search shows all sections.
      const isFound = matchSettingsSections(label, userPreferences.getPreferences(), formatMessage)[id];
      if (!isFound) lost.push(`${id}: ${label}`);
    }
  }
  expect(lost).toEqual([]);
});

it('saves a reordered and tuned compaction strategy', async () => {
  await press('tab-space-context');
  await press('pipeline-move-down-shake');
  await press('pipeline-trigger-semantic-compact');
  const ratio = page.getByRole('spinbutton', { name: '钉住内容占预算比例' });
  // Emptied and then typed key by key, so unfinished values such as '0.' pass through the field as
  // well.
  await userEvent.fill(ratio, '');
  await userEvent.type(ratio, '0.4');
  await press('save-context-strategy');
  // The save runs through an asynchronous bridge, so the check is repeated until the new strategy
  // has arrived. It compares the first three steps, and of those just the named fields.
  await vi.waitFor(() =>
    expect(settings.contextStrategy?.pipeline?.slice(0, 3)).toMatchObject([
      { schemeId: 'soft-compact', priority: 1 },
      { schemeId: 'shake', priority: 2 },
      { schemeId: 'semantic-compact', pinBudgetRatio: 0.4 },
    ]),
  );
});
