/*
 * Runs the capabilities page in a real browser against a scripted bridge and checks what reaches
 * that bridge when the user saves. Each test scripts the bridge first, then opens the page by its
 * address, then works through labels and test ids as a user would. Where a save has to show in the
 * list afterwards, the bridge keeps the record in a local variable, so the next read gives back
 * what was saved.
 */
import axe from 'axe-core';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { InstalledExtensionDto } from '../../shared/api/extension_records';
import type { ProviderRecord } from '../../shared/api/provider_records';
import zuli from '../../shared/extensions/@dravent.zuli/manifest.json';
import { scriptBridge } from '../data/testing/scripted_bridge';
import '../design/design.css';
import { setAppLocale } from '../stores/locale_store';
import { SpaceMemoryPage } from './capabilities_page';
import { capabilityCatalog } from './capability_catalog';

/**
 * The spreads only group the fields. The name has a capital while the address in the second test
 * asks for "flows", so that test also covers the page's comparison without regard to case.
 */
const provider: ProviderRecord = {
  ...{ name: 'Flows', displayName: null, type: 'flows', providerType: 'flows', driverKey: 'flows' },
  ...{ protocols: ['x'], models: ['m'], modelObjects: [{ id: 'm', protocol: 'x' }], isCustom: true },
  ...{ credentialStatus: 'configured', loginStatus: null, authType: 'api_key', supportsDeviceFlow: false },
  ...{ enabled: true, routingStrategy: null, supportsQuota: false, isLocal: false, groupCategory: null },
};
const driver = {
  ...{ id: '@a.flows:flows', driverKey: 'flows', name: 'Flows', defaultProtocols: ['x'] },
  uiPanel: { entry: 'panel.html', actions: ['@a.flows:check'] },
};
/** Looks for ways out, begins to listen once it has loaded, then asks the page for what it may. */
const panelPage = `<!-- <head> --><p id="out">…</p><script>
  let reached = '';
  const attempts = [
    fetch(document.baseURI, { mode: 'no-cors' }).then(() => { reached += 'network '; }, () => {}),
    new Promise((resolve) => {
      try { reached += parent.document.title ? 'page ' : 'page '; } catch {}
      if (localStorage.getItem('secret')) reached += 'storage ';
      resolve();
    }),
  ];
  const listen = () => addEventListener('message', async ({ data, ports }) => {
    await Promise.all(attempts);
    const ask = (id, method, payload) => new Promise((resolve) => {
      ports[0].addEventListener('message', ({ data: reply }) => { if (reply.id === id) resolve(reply); });
      ports[0].postMessage({ id, method, payload });
    });
    ports[0].start();
    const context = await ask(1, 'getContext', {});
    const action = await ask(2, 'invokeAction', { action: '@a.flows:check' });
    const other = await ask(3, 'invokeAction', { action: '@a.flows:delete' });
    await ask(4, 'invokeAction', { action: '@a.flows:check', payload:
      [data.type, context.result.selectedModelId, action.result, other.error, reached] });
  });
  addEventListener('load', () => setTimeout(listen, 50));
</script>`;

let root: Root;
// The language is set before anything is drawn, because the tests find fields by their English
// labels.
beforeEach(async () => {
  await page.viewport(1100, 800);
  setAppLocale('en-US');
  root = createRoot(document.body.appendChild(document.createElement('main')));
});
// Unmounting comes first, so that the page's effects take back their listeners before its
// container is removed and the next test begins.
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

/**
 * The address has to be set before the first render, which already reads the wanted provider from
 * it. The bridge has to be scripted before this call, as the refresh reads through it.
 */
function openPage(hash: string): void {
  window.location.hash = hash;
  root.render(<SpaceMemoryPage />);
  // The window still knows what the test before has told.
  void capabilityCatalog.refresh();
}

it("saves an extension's settings through its own tools", async () => {
  const { loadTool, saveTool } = zuli.settings;
  // Answers the load tool with one robot that carries a flag for its token but not the token
  // itself. Every other tool, saving included, succeeds with an empty output.
  const runTool = vi.fn(async ({ tool }: { tool: string }) => ({
    success: true,
    output: tool === loadTool ? { robots: [{ id: 'r1', appId: 'a1', hasUserAccessToken: true }] } : {},
  }));
  // Holds the id and the settings alone; the double cast stands in for the other fields of the
  // record.
  const extension = {
    id: zuli.id,
    settings: zuli.settings,
  } as Partial<InstalledExtensionDto> as InstalledExtensionDto;
  scriptBridge({
    getSpaceCapabilities: async () => ({ snapshot: {} }),
    getProviderDetails: async () => [],
    listInstalledExtensions: async () => [extension],
    listExtensionBundles: async () => [],
    runTool,
  });
  openPage('#space-memory?tab=connections');

  // The card of a settings form is found by its save tool, which is part of the entry's id.
  await page.getByTestId(`capability-card-plugin-settings:${saveTool}`).click();
  // The flag alone brings up this text. The field itself stays empty, since the token was never
  // handed over.
  await expect.element(page.getByText('Secret stored')).toBeVisible();
  await expect.element(page.getByLabelText('UserAccessToken', { exact: true })).toHaveValue('');
  await page.getByLabelText('Name').fill('Night shift');
  await page.getByRole('switch', { name: 'Enabled Zuli bot #1' }).click();
  // Checked while the drawer is open, so its fields and switches are covered as well as the page
  // behind it.
  expect((await axe.run(document.body, { runOnly: ['wcag2a', 'wcag2aa'] })).violations).toEqual([]);
  await page.getByTestId('btn-save-detail-config').click();
  // Waiting for the drawer to close makes sure that saving has ended before the last call is
  // looked at.
  await expect.element(page.getByTestId('capability-detail-drawer')).not.toBeInTheDocument();
  // The last call, because the form was loaded through the same function before. What was loaded
  // goes back unchanged, the two edits are added, and no token is sent for the field that was left
  // empty.
  expect(runTool.mock.lastCall).toEqual([
    {
      tool: saveTool,
      arguments: {
        robots: [{ id: 'r1', appId: 'a1', hasUserAccessToken: true, name: 'Night shift', enabled: false }],
      },
    },
  ]);
});

it("shuts an extension's panel off from everything but its port, and saves what the user changed", async () => {
  // Bait for the panel: if its frame shared the app's storage, it would find this and report
  // "storage ".
  localStorage.setItem('secret', 'text');
  const seen: unknown[] = [];
  // What the bridge gives back as the provider. Saving replaces it, so the list shows the new name
  // once it is read again.
  let stored = provider;
  const bridge = scriptBridge({
    getSpaceCapabilities: async () => ({ snapshot: { providerDrivers: [driver] } }),
    getProviderDetails: async () => [stored],
    listInstalledExtensions: async () => [],
    listExtensionBundles: async () => [],
    loadProviderPanel: async () => ({ entry: 'panel.html', contentType: 'text/html', html: panelPage }),
    // Of the panel's requests only the last carries a payload, its report, so nothing else is
    // recorded. The answer "checked" is what the report has to repeat for the allowed action.
    async invokeProviderPanelAction({ payload }) {
      if (payload) seen.push(payload);
      return 'checked';
    },
    async upsertCustomProvider(input) {
      // The accounts and the proxy that a save sends aren't taken over into the record that is
      // read back.
      stored = { ...stored, ...input, accounts: undefined, proxy: undefined };
      return { success: true, requiresRestart: false };
    },
  });
  openPage('#space-memory?tab=providers&provider=flows');

  await expect.element(page.getByTestId('driver-panel-frame')).toBeVisible();
  // The panel begins to listen 50 ms after its load event, and a message sent before that is lost
  // to it. The report therefore arrives only if the port is handed over once the panel can hear
  // it.
  await vi.waitFor(() => expect(seen).toHaveLength(1), 15_000);
  // In order: the type of the message that brought the port, the selected model, the answer to the
  // declared action, the error for the undeclared one, and the ways out that worked. The empty
  // text at the end means that network, page and storage were all out of reach.
  expect(seen).toEqual([['tessarin-panel-port', 'm', 'checked', 'ACTION_NOT_ALLOWED', '']]);

  const name = page.getByTestId('detail-title-name-input');
  await page.getByTestId('detail-title-name-display').click();
  await expect.element(name).toHaveFocus();
  await userEvent.keyboard('{Escape}'); // Ends the renaming alone.
  await page.getByTestId('detail-title-name-display').click();
  await page.getByTestId('detail-credential-input').click(); // So does a click into another field, which has the focus then.
  await expect.element(page.getByTestId('detail-credential-input')).toHaveFocus();
  await page.getByTestId('detail-title-name-display').click();
  await name.fill('Film flows');
  await userEvent.keyboard('{Escape}{Escape}'); // The second would leave the provider.
  // The question about leaving appears because the new name is typed but not saved. Staying keeps
  // it, so Enter can save it further on.
  await page.getByTestId('btn-keep-editing').click();
  await page.getByTestId('detail-title-name-display').click();
  await userEvent.keyboard('{Enter}');
  // The row's test id holds the name, so this passes only after the list has been read again with
  // the saved record.
  await expect.element(page.getByTestId('provider-group-row-Film flows')).toBeVisible();
  await expect.element(page.getByTestId('capability-detail-drawer')).not.toBeInTheDocument();
  // The whole list of calls is compared, so this also proves that none of the cancelled renamings
  // saved anything. The original name tells which record the new one replaces.
  expect(bridge.calls.filter(([member]) => member === 'upsertCustomProvider')).toEqual([
    ['upsertCustomProvider', { name: 'Film flows', originalName: 'Flows', displayName: 'Film flows' }],
  ]);
});

it('saves with a provider the account that is still being written', async () => {
  let stored = provider;
  // Merges what is sent into the record, so that reading after the save finds it.
  const save = vi.fn(async (input: object) => {
    stored = { ...stored, ...input };
    return { success: true, requiresRestart: false };
  });
  scriptBridge({
    getSpaceCapabilities: async () => ({ snapshot: {} }),
    getProviderDetails: async () => [stored],
    listInstalledExtensions: async () => [],
    listExtensionBundles: async () => [],
    upsertCustomProvider: save,
  });
  openPage('#space-memory?tab=providers');

  await page.getByRole('button', { name: /Configure/ }).click();
  await page.getByTestId('btn-add-provider-account').click();
  await page.getByTestId('input-new-account-alias').fill('Team');
  // A half-written account counts as unsaved input, so Escape asks first instead of closing the
  // drawer.
  await userEvent.keyboard('{Escape}');
  await page.getByTestId('btn-keep-editing').click();
  await page.getByTestId('btn-save-detail-config').click();
  expect(save).not.toHaveBeenCalled(); // Its key is missing.
  await page.getByTestId('input-new-account-key').fill('secret');
  await page.getByTestId('btn-save-detail-config').click();
  await expect.element(page.getByTestId('capability-detail-drawer')).not.toBeInTheDocument();
  // The account was never confirmed on its own: the drawer's save button alone has to pick it up
  // from the open fields. Other accounts may stand beside it in the list.
  expect(save.mock.lastCall?.[0]).toMatchObject({
    name: 'Flows',
    accounts: expect.arrayContaining([expect.objectContaining({ alias: 'Team', key: 'secret' })]),
  });
});
