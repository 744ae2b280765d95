/*
 * Builds the browser parts that are shared between windows once, and makes a browser for a given
 * window from them on request. The proxy service and the relay exporter work with the same
 * keychain cipher. Agents come in through the relay broker or through the control server, which
 * looks up its browser in the host's state at each request. The control server is only built here:
 * the host starts it once the daemon runs, and stops it at shutdown.
 */
import type { Platform } from '../../platform/platform';
import type { WindowPort } from '../../platform/window_port';
import { BrowserExtensionService } from '../bizservice/browser/browser_extension_service';
import { BrowserProxyService } from '../bizservice/browser/browser_proxy_service';
import { InAppBrowserOrchestrator } from '../bizservice/browser/in_app_browser_orchestrator';
import { RelayBroker } from '../bizservice/browser/relay_broker';
import { RelayExtensionExporter } from '../bizservice/browser/relay_extension_exporter';
import type { HostState } from '../bizservice/window/host_state';
import { BrowserProxyStorage } from '../call/storage/browser_proxy_storage';
import { createKeychainCipher } from '../call/storage/keychain_cipher';
import { DIRECT_TAB_PROXY } from '../domainservice/browser/browser_tab';
import { BrowserControlServer } from '../openservice/control/browser_control_server';

interface BrowserServicesOptions {
  platform: Platform;
  state: HostState;
  dataDir: string;
  /** Shows the browser's screen in the window. */
  presentBrowser(window: WindowPort): void;
}

/** Services that the browsers of all windows share, and the two ways on which agents reach a browser. */
export class BrowserServices {
  /**
   * The host spreads an instance into the ports of its IPC handlers. That copies own fields but no
   * methods or class getters, so the public members here have to stay plain fields.
   */
  readonly proxyService: BrowserProxyService;
  readonly relayExporter: RelayExtensionExporter;
  readonly relayBroker: RelayBroker;
  readonly control: BrowserControlServer;
  private readonly extensions: BrowserExtensionService;

  constructor(private readonly options: BrowserServicesOptions) {
    const { platform, state, dataDir, presentBrowser } = options;
    const { app, views } = platform;
    const cipher = createKeychainCipher(app.sealer);
    this.proxyService = new BrowserProxyService({ storage: new BrowserProxyStorage(dataDir), cipher });
    views.setLoginRule((challenge) => this.proxyService.handleProxyLogin(challenge));
    this.extensions = new BrowserExtensionService({
      dataDir,
      directSession: views.fromPartition(DIRECT_TAB_PROXY.partition).extensions,
    });
    this.relayExporter = new RelayExtensionExporter({
      dataDir,
      cipher,
      resourcesPath: app.resourcesPath,
      isPackaged: app.isPackaged,
    });
    this.relayBroker = new RelayBroker(this.relayExporter);
    this.control = new BrowserControlServer({
      dataDir,
      // Looked up at each call, since the primary window can change. Without a live one the key is
      // -1, for which no binding is expected, and the kept browser answers; it also answers when
      // the window's binding has no browser.
      getBrowser: () =>
        state.windowBindings.get(state.livePrimaryWindow?.page.id ?? -1)?.inAppBrowser ?? state.keptBrowser,
      presentBrowser() {
        const window = state.livePrimaryWindow;
        // A method's name is not in scope in its own body, so this calls the function from the
        // options and not itself. Without a live window nothing is shown.
        if (window) presentBrowser(window);
      },
      protectPort: (port) => views.protectPort(port),
    });
  }

  /**
   * Only the window differs from call to call; the proxy and extension services are the shared
   * ones.
   */
  createBrowser(window: WindowPort): InAppBrowserOrchestrator {
    const { platform, presentBrowser } = this.options;
    const { views, desktop } = platform;
    return new InAppBrowserOrchestrator({
      window,
      views,
      proxies: this.proxyService,
      extensions: this.extensions,
      openExternal: (url) => desktop.openExternal(url),
      present: presentBrowser,
    });
  }
}
