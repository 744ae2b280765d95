/*
 * Drives the extensions page and its sidebar list together in a browser, against a scripted bridge
 * that plays the daemon. The bridge's answers depend on a few local variables, so the test steers
 * what comes next by assigning to them between clicks. The steps build on each other: a refused
 * install, a successful one, opening and closing the detail, reading a skill, then removal and a
 * search without results.
 */
import axe from 'axe-core';
import { createRoot } from 'react-dom/client';
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { ExtensionBundle, InstalledExtensionDto } from '../../shared/api/extension_records';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { setAppLocale } from '../stores/locale_store';
import { spaceCapabilities } from '../stores/space_lists';
import { workspaceStore } from '../stores/workspace_store';
import { ExtensionSidebarList } from './extension_sidebar_list';
import { ExtensionsPage } from './extensions_page';
import { installedExtension } from './testing/installed_extension';

const robots: ExtensionBundle = {
  bundleId: '@a.robots',
  displayName: 'Robots',
  version: '1',
  availableVersion: '2',
  installed: false,
  tools: [{ id: '@a.robots:greet', nameEn: 'Greet' }],
};

it('installs an extension, shows what the space has of it and removes it again', async () => {
  await page.viewport(1100, 760);
  let bundles = [robots];
  let extensions: InstalledExtensionDto[] = [];
  // The bridge looks at these variables at the moment it answers, so an assignment has to come
  // before the click whose result it should change.
  let isCatalogueAway = false;
  let refusal = 'The archive is broken';
  let finishCatalogue = () => {};
  // Held open until the test calls finishCatalogue, which lets it type into the source field while
  // the first catalogue read is still pending.
  const catalogue = new Promise<void>((resolve) => {
    finishCatalogue = resolve;
  });
  const bridge = scriptBridge({
    getDaemonStatus: async () => ({ state: 'connected', daemonUrl: '', error: null, daemonInfo: null }),
    listInstalledExtensions: async () => extensions,
    async listExtensionBundles() {
      await catalogue;
      if (isCatalogueAway) throw new Error('The registry is away');
      return bundles;
    },
    previewExtensionBundle: async () => ({ previewId: 'p1' }),
    async installExtensionBundle() {
      if (refusal) return { success: false, errorMessage: refusal };
      bundles = [{ ...robots, installed: true, installedVersion: '2', selected: true }];
      extensions = [installedExtension('@a.robots', '2')];
      return { success: true };
    },
    async removeExtensionBundle() {
      bundles = [robots];
      extensions = [];
      return { success: true };
    },
    getSpaceCapabilities: async () => ({
      snapshot: {
        tools: [{ name: '@a/robots/greet' }],
        skills: [{ id: '@a/robots/manners', name: 'Manners' }],
      },
    }),
    getSkillDetail: async () => ({ content: 'Say hello first.' }),
  });
  workspaceStore.syncSpaceRegistry();
  setAppLocale('en-US');
  window.location.hash = '#extensions';
  const place = document.body.appendChild(document.createElement('main'));
  createRoot(place).render(
    <>
      <ExtensionSidebarList onOpen={() => {}} />
      <ExtensionsPage />
    </>,
  );

  // Who knows where an extension lies needs no catalogue.
  const source = page.getByRole('textbox', { name: 'Where to install from' });
  await source.fill('/robots');
  finishCatalogue();
  const install = page.getByTestId('install-bundle-@a.robots');
  await expect.element(install).toBeVisible();
  // The text typed before the catalogue arrived must outlive the render that brings the cards.
  await expect.element(source).toHaveValue('/robots');
  await source.clear();
  await install.click();
  await expect.element(page.getByRole('alert')).toHaveTextContent('The archive is broken');
  await expect.element(install).toBeEnabled();
  refusal = '';
  // The install succeeds while the catalogue can't be read afterwards, so the button can only
  // vanish because the list of installed extensions changed.
  isCatalogueAway = true;
  await install.click();
  await expect.element(page.getByRole('status')).toHaveTextContent('Extension installed and ready.');
  await expect.element(install).not.toBeInTheDocument();
  isCatalogueAway = false;
  await page.getByRole('button', { name: 'Refresh' }).click();
  expect(bridge.calls.filter(([member]) => /preview|install.*Bundle/.test(member)).slice(-2)).toEqual([
    ['previewExtensionBundle', { source: '@a.robots@2' }],
    ['installExtensionBundle', { previewId: 'p1', spaceId: 'space_default' }],
  ]);
  // Messages show with them what they can from now on.
  await expect.poll(() => spaceCapabilities('space_default').known.get().value?.tools).toHaveLength(1);

  const details = page.getByTestId('view-bundle-@a.robots');
  await details.click();
  // Opening hides the catalogue along with the button that was clicked, so focus must move to the
  // close button. Enter then works on that one without another click, and closing hands the focus
  // back.
  await expect.element(page.getByTestId('close-bundle')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(details).toHaveFocus();

  await page.getByTestId('ext-installed-row-@a.robots').click();
  await expect.element(page.getByTestId('extension-capabilities-tool')).toHaveTextContent(/Greet.*Mounted/);
  await page.getByRole('button', { name: 'Show skill text' }).click();
  await expect.element(page.getByText('Say hello first.')).toBeVisible();
  expect((await axe.run(place, { runOnly: ['wcag2a', 'wcag2aa'] })).violations).toEqual([]);

  await page.getByRole('button', { name: 'Uninstall this version' }).click();
  await page.getByTestId('remove-bundle-confirm').click();
  await expect.element(page.getByRole('status')).toHaveTextContent('@a.robots uninstalled.');
  await expect.element(install).toBeVisible();
  // The removal closed the detail, which also takes the pkg query out of the address.
  expect(window.location.hash).toBe('#extensions');

  await page.getByTestId('extension-search-input').fill('renderers');
  await expect.element(page.getByText(/No extension matches/)).toBeVisible();
  await userEvent.clear(page.getByTestId('extension-search-input'));
  await expect.element(install).toBeVisible();
});
