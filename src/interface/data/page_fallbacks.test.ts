import { describe, expect, it } from 'vitest';
import { openInAppBrowserTab, relayBrowserNeedsExtensionUpdate } from './browser_operations';
import { broadcastCategorySettingsChanged, onCategorySettingsChanged } from './capability_operations';
import { writeClipboardText } from './clipboard_operations';
import { getMobileCompanionStatus, toggleLanCompanion } from './companion_operations';
import { getPage } from './page';
import { removeBridge, scriptBridge } from './testing/scripted_bridge';
import { vaultGetLocal, vaultGetRemote, vaultSaveLocal } from './vault_operations';
import { otherWindows } from './window_channel';

describe('a page that no desktop has opened', () => {
  it('reaches the companion by itself, whatever the status', async () => {
    const requests: unknown[] = [];
    removeBridge({
      fetch: async (address, options) => {
        requests.push([address, options?.body]);
        return Response.json({ success: 'true', pairedDeviceCount: 1 }, { status: 500 });
      },
    });
    expect(await getMobileCompanionStatus()).toEqual({ success: 'true', pairedDeviceCount: 1 });
    expect(await toggleLanCompanion(false)).toBe(false);
    expect(requests).toEqual([
      ['http://127.0.0.1:5080/api/v1/mobile/status', undefined],
      ['http://127.0.0.1:5080/api/v1/mobile/toggle-lan', '{"enabled":false}'],
    ]);
  });

  it('keeps its vault without the keys of providers', async () => {
    removeBridge({ fetch: async () => new Response(null, { status: 401 }) });
    expect(await vaultGetRemote()).toEqual({ success: false, vault: null, error: 'HTTP error 401' });
    expect(await vaultGetLocal()).toEqual({ success: true, metadata: null });
    const providers = [{ name: 'p', key: 'secret', accounts: [{ accountId: 'a', key: 'secret' }] }];
    expect(await vaultSaveLocal({ metadata: { version: 1 }, providers })).toEqual({ success: true });
    expect(await vaultGetLocal()).toEqual({ success: true, metadata: { version: 1 } });
    expect(getPage()?.localStorage.getItem('tessarin_providers')).toBe(
      '[{"name":"p","accounts":[{"accountId":"a"}]}]',
    );
  });

  it('copies and opens addresses by its own means', async () => {
    const done: unknown[] = [];
    removeBridge({
      navigator: { clipboard: { writeText: async (text) => void done.push(text) } },
      open: (...values) => done.push(values),
    });
    await writeClipboardText('text');
    expect(await openInAppBrowserTab({ url: 'https://a.example' })).toBeNull();
    expect(await openInAppBrowserTab('')).toBeNull();
    expect(done).toEqual(['text', ['https://a.example', '_blank', 'noopener,noreferrer']]);
    removeBridge();
    await expect(writeClipboardText('text')).rejects.toThrow('Clipboard write not available');
  });
});

it.each([
  ['an opened tab', 'https://a.example', 't1', '#browser'],
  ['a tab that stays behind', { url: 'https://a.example', stayOnCurrentRoute: true }, 't1', '#work'],
  ['no tab', 'https://a.example', '', '#work'],
])('after %s shows the right screen', async (_name, input, tabId, hash) => {
  scriptBridge({ openInAppBrowserTab: async () => ({ tabId }) }, { location: { hash: '#work' } });
  await openInAppBrowserTab(input);
  expect(getPage()?.location.hash).toBe(hash);
});

it('tells the screens which category has changed, here or in another window', () => {
  removeBridge();
  const heard: string[] = [];
  const remove = onCategorySettingsChanged((category) => heard.push(category));
  const hearFromOthers = (category: string) =>
    otherWindows.dispatchEvent(
      new MessageEvent('message', { data: { kind: 'category-settings', category } }),
    );
  broadcastCategorySettingsChanged('video');
  hearFromOthers('image');
  remove();
  broadcastCategorySettingsChanged('text');
  hearFromOthers('text');
  expect(heard).toEqual(['video', 'image']);
});

it('recognises relay extensions from before uploads', () => {
  const browsers = [
    { extensionVersion: '0.1.0', capabilities: ['page.upload'] },
    { extensionVersion: '0.2.0', capabilities: ['page.read'] },
    { extensionVersion: '0.2.0', capabilities: [] },
    { extensionVersion: '0.2.0', capabilities: ['page.upload'] },
  ];
  expect(browsers.map(relayBrowserNeedsExtensionUpdate)).toEqual([true, true, false, false]);
});
