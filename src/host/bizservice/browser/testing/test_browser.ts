import { randomUUID } from 'node:crypto';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { FakeViews } from '../../../../platform/testing/fake_views';
import { FakeWindow } from '../../../../platform/testing/fake_window';
import { BrowserProxyStorage } from '../../../call/storage/browser_proxy_storage';
import { createKeychainCipher } from '../../../call/storage/keychain_cipher';
import { BrowserExtensionService } from '../browser_extension_service';
import { BrowserProxyService } from '../browser_proxy_service';
import { InAppBrowserOrchestrator } from '../in_app_browser_orchestrator';

/** Seals by turning the text around. */
export const fakeSealer = {
  isAvailable: () => true,
  // Works on bytes, not characters: 'abc' is sealed as the bytes of 'cba'.
  seal: (text: string) => Buffer.from(text).reverse(),
  // Buffer.from copies the bytes first, since reverse works in place and would otherwise turn the
  // caller's sealed data around.
  unseal: (sealed: Uint8Array) => Buffer.from(sealed).reverse().toString(),
};

/** A window's browser whose pages are fakes. Its files lie where there are none. */
export function createTestBrowser(dataDir = join(tmpdir(), `no-browser-${randomUUID()}`)) {
  const views = new FakeViews();
  const window = new FakeWindow({ width: 1280, height: 840 });
  // Collects the addresses meant for the system's browser, so a test can check them while nothing
  // opens.
  const external: string[] = [];
  const proxies = new BrowserProxyService({
    storage: new BrowserProxyStorage(dataDir, {}),
    cipher: createKeychainCipher(fakeSealer),
  });
  const extensions = new BrowserExtensionService({
    dataDir,
    directSession: views.fromPartition('persist:inapp-browser').extensions,
  });
  const browser = new InAppBrowserOrchestrator({
    window,
    views,
    proxies,
    extensions,
    openExternal: async (url) => void external.push(url),
    present() {},
  });
  return { browser, views, window, external, proxies, extensions };
}
