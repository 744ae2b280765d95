/*
 * Runs the two browser cards of the settings in a real browser, against scripted answers for the
 * bridge and the relay transport. Each test keeps the other side's data in a local variable that
 * the scripted operations return, presses through the card as a user would, and at the end
 * compares what was sent with one ordered list. The scripts are in place before a card is
 * rendered, since it loads its data without a press.
 */
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { BrowserProxyPresetDto, BrowserProxySettings } from '../../shared/api/browser_records';
import { createEmptyRelayStatus } from '../../shared/api/browser_relay_address';
import type { BrowserRelayConfig } from '../../shared/api/browser_relay_records';
import { setBrowserRelayTransport } from '../data/browser_relay_operations';
import { scriptBridge } from '../data/testing/scripted_bridge';
import { AppToaster } from '../design/app_toaster';
import '../design/design.css';
import { notify } from '../design/notify';
import { setAppLocale } from '../stores/locale_store';
import { BrowserProxyPresetsCard } from './browser_proxies/browser_proxy_presets_card';
import { BrowserRelayCard } from './browser_relay/browser_relay_card';

const element = (testId: string) => page.getByTestId(testId);
const press = (testId: string) => userEvent.click(element(testId));

let root: Root;

beforeEach(async () => {
  await page.viewport(960, 900);
  setAppLocale('en-US');
  root = createRoot(document.body.appendChild(document.createElement('div')));
});

afterEach(() => {
  notify.dismiss();
  root.unmount();
  document.body.replaceChildren();
  // The transport is set for the whole module, so without this it would outlast the test that set
  // it.
  setBrowserRelayTransport(null);
});

it('keeps proxies, and passwords that it never sees', async () => {
  const stored: BrowserProxyPresetDto = {
    id: 'us',
    name: 'US',
    scheme: 'http',
    host: 'h',
    port: 8080,
    hasPassword: true,
    username: 'mia',
  };
  // Saving returns these settings unchanged, so the preset keeps its password and the user name
  // mia however often it is saved; only the default choice and the deletion alter them.
  let settings: BrowserProxySettings = { presets: [stored], defaultPresetId: null };
  // Stays set until the test clears it, and so fails a save that gets as far as the bridge. The
  // card is expected to show the text without the code in brackets.
  let failure: Error | undefined = new Error('[PROXY_DUPLICATE_NAME] US is taken');
  const bridge = scriptBridge({
    listBrowserProxies: async () => settings,
    async saveBrowserProxyPreset() {
      if (failure) throw failure;
      return settings;
    },
    async setDefaultBrowserProxy(defaultPresetId) {
      settings = { ...settings, defaultPresetId };
      return settings;
    },
    async deleteBrowserProxyPreset() {
      settings = { presets: [], defaultPresetId: null };
      return settings;
    },
  });
  const changes = () =>
    bridge.calls.filter(([name]) => name !== 'listBrowserProxies').map(([, value]) => value);
  root.render(<BrowserProxyPresetsCard />);

  await press('browser-proxy-add-btn');
  await expect.element(element('browser-proxy-save-btn')).toBeDisabled();
  await userEvent.fill(element('browser-proxy-name-input'), ' US ');
  await userEvent.fill(element('browser-proxy-pass-input'), ' pw ');
  // One above the highest port: the card turns it down itself, so this attempt leaves no entry
  // among the changes.
  await userEvent.fill(element('browser-proxy-port-input'), '65536');
  await press('browser-proxy-save-btn');
  await expect.element(element('browser-proxy-settings-error')).toHaveTextContent('1 to 65535');
  // Gets through as port 1080, and the scripted failure answers. The same draft is then saved
  // again, which is why the expected list begins with two equal entries.
  await userEvent.fill(element('browser-proxy-port-input'), '1080x');
  await press('browser-proxy-save-btn');
  await expect.element(element('browser-proxy-settings-error')).toHaveTextContent(/^US is taken$/);
  failure = undefined;
  await press('browser-proxy-save-btn');
  await expect.element(element('browser-proxy-editor-form')).not.toBeInTheDocument();
  await expect.element(element('browser-proxy-add-btn')).toHaveFocus();

  await press('browser-proxy-edit-us');
  // An emptied user name is left out of what is sent, and so is the untouched password: leaving
  // the password out keeps the stored one, while clearing it below sends an empty text.
  await userEvent.fill(element('browser-proxy-user-input'), '');
  await press('browser-proxy-save-btn');
  await press('browser-proxy-edit-us');
  await userEvent.click(page.getByText('Clear saved password'));
  await expect.element(element('browser-proxy-pass-input')).toBeDisabled();
  await press('browser-proxy-save-btn');

  await press('browser-proxy-default-select');
  await press('browser-proxy-default-option-us');
  // The editor is open on the very preset that gets deleted, and has to go with it.
  await press('browser-proxy-edit-us');
  await press('browser-proxy-delete-us');
  await expect.element(element('browser-proxy-empty')).toBeVisible();
  await expect.element(element('browser-proxy-editor-form')).not.toBeInTheDocument();

  const added = { name: 'US', scheme: 'socks5', host: '127.0.0.1', port: 1080, password: ' pw ' };
  const kept = { id: 'us', name: 'US', scheme: 'http', host: 'h', port: 8080 };
  expect(changes()).toEqual([added, added, kept, { ...kept, username: 'mia', password: '' }, 'us', 'us']);
});

it('sets up the relay, and shows its token only while the user wants to see it', async () => {
  let config: BrowserRelayConfig = {
    host: '127.0.0.1',
    port: 19_820,
    wsUrl: 'ws://a',
    tokenConfigured: true,
    tokenMasked: 'kyt••••one',
    tokenUpdatedAt: null,
    encrypted: true,
    defaultExportDir: '/data/relay',
    lastExportDir: null,
    lastExportedAt: null,
    extensionVersion: '1.0',
  };
  // Copies, port changes and exports share one list, so the final comparison also covers their
  // order and shows that no further one was sent.
  const sent: unknown[] = [];
  const pairing = { host: 'h', port: 1, wsUrl: 'ws://a', pairToken: 'secret-one', pairingText: '{"all":1}' };
  scriptBridge({ writeClipboardText: async (text) => void sent.push(['copy', text]) });
  setBrowserRelayTransport({
    getStatus: async () => createEmptyRelayStatus(),
    getConfig: async () => config,
    revealToken: async () => pairing,
    getPairingInfo: async () => pairing,
    async rotateToken() {
      config = { ...config, tokenMasked: 'kyt••••two' };
      return config;
    },
    async updatePort(port) {
      sent.push(['port', port]);
      config = { ...config, port, wsUrl: 'ws://b' };
      return config;
    },
    async exportExtension(input) {
      sent.push(['export', input]);
      return {
        ok: false,
        sourceDir: '',
        targetDir: '',
        copiedFiles: [],
        exportedAt: '',
        error: '[UNSAFE] Not there',
      };
    },
  });
  root.render(
    <>
      <BrowserRelayCard />
      <AppToaster />
    </>,
  );

  const token = element('relay-token-value');
  await expect.element(token).toHaveTextContent('kyt••••one');
  await expect.element(page.getByText('Load Unpacked')).toBeVisible();
  await press('relay-token-copy-btn');
  await press('relay-pairing-copy-btn');
  // Copying fetches the full token but must not reveal it on the screen.
  await expect.element(token).toHaveTextContent('kyt••••one');
  await press('relay-token-toggle-btn');
  await expect.element(token).toHaveTextContent('secret-one');
  // Rotating while the token is shown has to bring back the masked form, now of the new token.
  await press('relay-token-rotate-btn');
  await expect.element(token).toHaveTextContent('kyt••••two');

  // Only 65535 arrives at updatePort; the value below 1024, the fraction and the empty text are
  // stopped before it.
  for (const port of ['1023', '2000.5', '', '65535']) {
    await userEvent.fill(element('relay-port-input'), port);
    await press('relay-port-save-btn');
  }
  await expect.element(element('relay-ws-url')).toHaveTextContent('ws://b');
  // A blank directory is sent as no directory at all, hence the empty input in the expected list.
  await userEvent.fill(element('relay-export-dir-input'), ' ');
  await press('relay-export-btn');
  await expect.element(page.getByText('Not there', { exact: true })).toBeVisible();
  config = { ...config, extensionVersion: null };
  await press('relay-refresh-btn');
  await expect.element(page.getByText('no browser extension to export')).toBeVisible();
  await expect.element(page.getByText(/3.steps?/i)).not.toBeInTheDocument();
  expect(sent).toEqual([
    ['copy', 'secret-one'],
    ['copy', '{"all":1}'],
    ['port', 65_535],
    ['export', {}],
  ]);
});
