/*
 * Decides which page a window shows and finds the bridge script and the icon on disk. A load first
 * tries the development server, if one is configured and asked for, and falls back to the built
 * page when that fails. If the built page is missing as well, the window gets a page that explains
 * the error. While a development server is in use its origin stands in a public set, which tells
 * others whose pages to accept. The functions at the end are independent of the loader and try a
 * list of places in order.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { WindowPort } from '../../platform/window_port';
import { messageOf } from '../../shared/api/failure';
import { BUILD_COMMAND, buildStartupErrorPageUrl } from './startup_error_page';

const DEV_SERVER_URL_VARIABLE = 'TESSARIN_DEV_SERVER_URL';
const DEV_SERVER_PROBE_TIMEOUT_MS = 2000;

interface InterfaceLoaderOptions {
  environment: NodeJS.ProcessEnv;
  /** The entry page of the installed interface bundle, else of the one shipped with the application. */
  resolveActiveIndexPath(): string;
  /** Runs a load of the built interface into the window. */
  followLoad(window: WindowPort, load: () => Promise<void>): Promise<void>;
}

/** Loads the interface into windows: from a development server when one is asked for, else as built. */
export class InterfaceLoader {
  /** Pages from these origins are the application's own. */
  readonly activeDevServerOrigins = new Set<string>();
  /**
   * The address is looked up for each load, so without this flag each new window would repeat the
   * warning.
   */
  private didWarnIgnoredDevServerUrl = false;

  constructor(private readonly options: InterfaceLoaderOptions) {}

  /**
   * Gives the address only if it is set, development mode is asked for, and it is a valid http or
   * https address. Otherwise the answer is undefined, which leads to the built page.
   */
  resolveConfiguredDevServerUrl(): string | undefined {
    const { environment } = this.options;
    const url = environment[DEV_SERVER_URL_VARIABLE]?.trim();
    if (!url) return undefined;
    if (!this.isDevModeExplicitlyRequested()) {
      if (!this.didWarnIgnoredDevServerUrl) {
        this.didWarnIgnoredDevServerUrl = true;
        console.warn(
          `[desktop-app] Ignoring ${DEV_SERVER_URL_VARIABLE} because dev mode was not explicitly requested (TESSARIN_ENV=${environment.TESSARIN_ENV ?? '<unset>'}). Loading the built bundle instead.`,
        );
      }
      return undefined;
    }
    // Has to come before the protocol check, where new URL would throw on a malformed address.
    if (!URL.canParse(url)) {
      console.warn(`[desktop-app] Ignoring malformed ${DEV_SERVER_URL_VARIABLE}: ${url}`);
      return undefined;
    }
    if (!['http:', 'https:'].includes(new URL(url).protocol)) {
      console.warn(`[desktop-app] Ignoring ${DEV_SERVER_URL_VARIABLE} with unsupported protocol: ${url}`);
      return undefined;
    }
    return url;
  }

  async loadAppEntry(window: WindowPort, spaceId: string | undefined): Promise<void> {
    const devServerUrl = this.resolveConfiguredDevServerUrl();
    if (devServerUrl) {
      const url = new URL(devServerUrl);
      if (spaceId) url.searchParams.set('spaceId', spaceId);
      // Added before the load, so that the page already counts as the application's own while it
      // loads. A failure takes the origin out again.
      this.activeDevServerOrigins.add(url.origin);
      try {
        // The error is caught just below, so an unreachable server and a failed load take the same
        // way to the built page.
        if (!(await this.isDevServerReachable(devServerUrl)))
          throw new Error(`dev server is not reachable at ${devServerUrl}`);
        await window.page.loadUrl(url.href);
        console.log(`[desktop-app] Successfully loaded dev server: ${url.href}`);
        return;
      } catch (error) {
        this.activeDevServerOrigins.delete(url.origin);
        console.warn(
          `[desktop-app] Dev server load failed (${messageOf(error)}); falling back to the built bundle.`,
        );
      }
    }
    await this.loadBuiltBundle(window, spaceId);
  }

  async loadBuiltBundle(window: WindowPort, spaceId: string | undefined): Promise<void> {
    const path = this.options.resolveActiveIndexPath();
    // Checked beforehand so that a missing build gives a readable page in the window instead of a
    // failed load.
    if (!existsSync(path)) {
      const message = `Production bundle not found at ${path}. Run "${BUILD_COMMAND}" before starting the application.`;
      console.error(`[desktop-app] ${message}`);
      await window.page.loadUrl(buildStartupErrorPageUrl('interface', message));
      return;
    }
    await this.options.followLoad(window, () =>
      window.page.loadFile(path, spaceId ? { query: { spaceId } } : undefined),
    );
    console.log(`[desktop-app] Successfully loaded: ${path}`);
  }

  /** Moves every window onto the active interface after an update; routes and spaces stay. */
  reloadAllWindowsToActiveBundle(windows: readonly WindowPort[]): void {
    for (const window of windows) {
      if (window.isDestroyed || window.page.isDestroyed) continue;
      // A window whose address can't be parsed gets the active page without query or fragment.
      const address = URL.canParse(window.page.url) ? new URL(window.page.url) : undefined;
      if (address?.protocol === 'http:' || address?.protocol === 'https:') {
        window.page.reload();
        continue;
      }
      const path = this.options.resolveActiveIndexPath();
      const place = {
        query: Object.fromEntries(address?.searchParams ?? []),
        fragment: address?.hash.slice(1) ?? '',
      };
      // Not awaited: a window that fails to load is logged and does not hold up the others.
      this.options
        .followLoad(window, () => window.page.loadFile(path, place))
        .catch((error: unknown) =>
          console.error('[desktop-app] Failed to hot-reload active renderer bundle:', error),
        );
    }
  }

  /**
   * Case and surrounding blanks don't matter, so ' DEV ' counts. One of the two variables is
   * enough.
   */
  private isDevModeExplicitlyRequested(): boolean {
    const { TESSARIN_ENV, TESSARIN_DEV_SERVER } = this.options.environment;
    return (
      TESSARIN_ENV?.trim().toLowerCase() === 'dev' ||
      ['1', 'true'].includes(TESSARIN_DEV_SERVER?.trim().toLowerCase() ?? '')
    );
  }

  private async isDevServerReachable(url: string): Promise<boolean> {
    try {
      const signal = AbortSignal.timeout(DEV_SERVER_PROBE_TIMEOUT_MS);
      // An answer with any status counts, even a 404 or a redirect that is not followed; only a
      // failed or timed-out request means there is no server.
      const response = await fetch(url, { redirect: 'manual', signal });
      // The content is not needed, and cancelling it ends the transfer.
      await response.body?.cancel();
      return true;
    } catch (error) {
      console.warn(`[desktop-app] Dev server probe failed for ${url}: ${messageOf(error)}`);
      return false;
    }
  }
}

function firstExisting(candidates: readonly string[]): string | undefined {
  return candidates.find((path) => existsSync(path));
}

interface HostFolders {
  /** The folder of the host's own code. */
  codeFolder: string;
  workingDirectory: string;
  isPackaged: boolean;
}

/** The working directory may be anybody's, so an installed application takes no code from there. */
function foldersToSearch({ codeFolder, workingDirectory, isPackaged }: HostFolders): string[] {
  // For the code folder /x/dist/host these are /x/dist and /x/dist/host, in this order.
  const own = [join(codeFolder, '..'), codeFolder];
  return isPackaged ? own : [...own, workingDirectory, join(workingDirectory, 'tessarin-dapp')];
}

/**
 * Answers a path in any case: if no candidate exists, it is the first one, so the caller can't
 * tell from the result that the script is missing.
 */
export function resolveBridgeScriptPath(folders: HostFolders): string {
  // The first two entries are the host's own folders. The rest is empty for an installed
  // application, which therefore looks only beside its own code.
  const [beside = '', inside = '', ...others] = foldersToSearch(folders);
  const candidates = [
    join(beside, 'bridge/bridge.js'),
    join(inside, 'bridge/bridge.js'),
    join(folders.codeFolder, 'bridge.js'),
    ...others.map((folder) => join(folder, 'dist/bridge/bridge.js')),
  ];
  return firstExisting(candidates) ?? join(beside, 'bridge/bridge.js');
}

export function resolveAppIconPath(
  env: string | undefined,
  environment: NodeJS.ProcessEnv,
  folders: HostFolders & { applicationPath: string },
): string | undefined {
  const places = [folders.applicationPath, ...foldersToSearch(folders)];
  // Either the resolved environment or the variable can ask for the test icons.
  const wantsTestIcons = [env, environment.TESSARIN_ENV].some((name) => name?.trim().toLowerCase() === 'sit');
  const inAll = (name: string) => places.map((folder) => join(folder, 'build', name));
  // A name is looked for in all its places before the next name has its turn, so icon.png in the
  // last folder wins over icon.icns in the first. Plain icon.icns is searched only in the
  // application path and the host's two own folders.
  return firstExisting([
    ...(wantsTestIcons ? [...inAll('icon_sit.png'), ...inAll('icon_sit.icns')] : []),
    ...inAll('icon.png'),
    ...inAll('icon.icns').slice(0, 3),
  ]);
}
