/*
 * Lays a made bridge over the real one, so that sign-ins and messenger robots can be played
 * through without the services behind them. The state lives inside installMadeServices: screens
 * read and change it through the override, and a test changes it through window.madeServices.
 * Calls that are not replaced still go to the real bridge. A sign-in has to be started before
 * confirmSignIn has any effect, and a scan shows only at the next poll.
 */
import type { JsonRecord } from '../src/shared/api/json_record';
import type { ProviderAccount, ProviderRecord } from '../src/shared/api/provider_records';

/** What a test does in the place of the people and services around the application. */
export interface MadeServices {
  /** The user confirms the sign-in that runs, on the provider's page. */
  confirmSignIn(): void;
  /** The phone scans the code. */
  scan(): void;
  /** The addresses that were opened in the system's browser. */
  openedPages: string[];
}

declare global {
  interface Window {
    madeServices: MadeServices;
  }
}

/**
 * Signs in and keeps messenger robots, neither of which the stand-in daemon does. Runs in the page, before the screens
 * that use it: OpenAI's sign-in has a code, Google's has none; the robots' first list fails.
 */
export function installMadeServices(): void {
  // What follows is declared inside the function, and the imports are only types, so it can be
  // sent to the page as source text.
  const bridge = window.reraviziVesktop;
  const listeners = {
    device: new Set<(event: JsonRecord) => void>(),
    google: new Set<(event: JsonRecord) => void>(),
  };
  const makeProvider = (name: string, displayName: string): ProviderRecord => ({
    ...{ name, displayName, type: name, providerType: name, driverKey: name, officialProvider: name },
    ...{ protocols: ['openai-responses'], models: [], modelObjects: [], isCustom: false, isLocal: false },
    ...{ credentialStatus: 'not_configured', loginStatus: 'not_logged_in', authType: 'oauth' },
    ...{ supportsDeviceFlow: true, enabled: true, routingStrategy: null, supportsQuota: false },
    groupCategory: null,
  });
  // Replaced as a whole on each change, so a list that a screen was given earlier stays as it was.
  let providers = [makeProvider('codex', 'Codex'), makeProvider('antigravity', 'Antigravity')];
  // Holds one sign-in at a time; its kind chooses which listeners tell reaches, and while it is
  // null tell reaches none.
  let signingIn: { name: string; kind: keyof typeof listeners } | null = null;
  const tell = (event: JsonRecord) => {
    for (const listener of signingIn ? listeners[signingIn.kind] : []) listener(event);
  };

  let robots: object[] = [];
  let failures = 1;
  let isScanned = false;
  const robot = { id: 'cli_scan', appId: 'cli_scan', name: 'Night shift', enabled: true, hasAppSecret: true };
  const image = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`;
  const tools: Record<string, (input: { robots?: object[] }) => object> = {
    list() {
      // Counts down from 1: the first call reaches 0 and throws, the second reaches -1 and
      // answers.
      failures -= 1;
      if (failures >= 0) throw new Error('The messenger does not answer.');
      return { robots };
    },
    save({ robots: saved = [] }) {
      robots = saved;
      return { robots };
    },
    qr_begin: () => ({ deviceCode: 'd', qrDataUrl: image, userCode: 'WXYZ', interval: 2 }),
    qr_poll() {
      if (!isScanned) return { status: 'pending' };
      // The robot joins the list before the poll reports it, so a list that is asked for
      // afterwards has it.
      robots = [...robots, robot];
      return { status: 'authorized', robot };
    },
  };

  window.madeServices = {
    openedPages: [],
    confirmSignIn() {
      const account: ProviderAccount = { accountId: 'acct_7f3', alias: 'Work plan', authType: 'oauth' };
      providers = providers.map((provider) =>
        provider.name === signingIn?.name
          ? { ...provider, loginStatus: 'logged_in', credentialStatus: 'configured', accounts: [account] }
          : provider,
      );
      // Told only after the provider has its account, so a screen that reloads on this event finds
      // it signed in.
      tell({ eventType: 'success' });
    },
    scan() {
      isScanned = true;
    },
  };
  const override: Partial<typeof bridge> = {
    ...bridge,
    getProviderDetails: async () => providers,
    // Takes over nothing but the accounts; an unknown name adds no provider.
    async upsertCustomProvider({ name, accounts }) {
      providers = providers.map((provider) =>
        provider.name === name ? { ...provider, accounts } : provider,
      );
      return { success: true, requiresRestart: false };
    },
    async openExternal(address) {
      window.madeServices.openedPages.push(address);
    },
    async startDeviceLogin() {
      // Must be set before tell, which looks here for the listeners. The prompt goes out during
      // this call, so the screen has to be listening already.
      signingIn = { name: 'codex', kind: 'device' };
      tell({ eventType: 'prompt', prompt: { userCode: 'ABCD-1234' } });
    },
    async startGoogleIdentityLogin() {
      signingIn = { name: 'antigravity', kind: 'google' };
      return {};
    },
    onDeviceLoginEvent(listener) {
      listeners.device.add(listener);
      return () => listeners.device.delete(listener);
    },
    onGoogleIdentityEvent(listener) {
      listeners.google.add(listener);
      return () => listeners.google.delete(listener);
    },
    async runTool({ tool, arguments: input = {} }) {
      try {
        // Cuts the name down to what follows its last dot: "a.b.qr_poll" becomes "qr_poll". A name
        // without a dot stays whole, and an unknown tool gives an undefined output.
        return { success: true, output: tools[tool.replace(/.*\.(?=\w+$)/, '')]?.(input) };
      } catch (error) {
        // A tool that throws, as the first list does, gives an unsuccessful result; the promise
        // does not reject.
        return { success: false, errorMessage: error instanceof Error ? error.message : '' };
      }
    },
  };
  // Without configurable, installing a second time in the same page would throw.
  Object.defineProperty(window, '__desktopBridgeOverride', { value: override, configurable: true });
}
