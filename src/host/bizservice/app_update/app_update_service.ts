import type { AppUpdateClientInfo } from '../../../shared/api/app_update_records';
import {
  type InstalledApp,
  readBundledBuildMeta,
  readNearbyPackageVersion,
} from '../../call/install/build_meta';
import { resolveActiveRuntimeRenderer } from '../../call/install/runtime_renderer';
import { pickClientVersion } from '../../common/client_version';

/** What the rest of the host does once an update has been installed. */
interface UpdateHooks {
  restartDaemon?: () => Promise<boolean>;
  reloadWindows?: () => void;
}

/** Knows which version of the client runs. */
export class AppUpdateService {
  private readonly hooks: UpdateHooks = {};

  constructor(
    private readonly app: InstalledApp,
    private readonly dataDir: string,
  ) {}

  setDaemonRestarter(restarter: () => Promise<boolean>): void {
    this.hooks.restartDaemon = restarter;
  }

  setRendererReloader(reloader: () => void): void {
    this.hooks.reloadWindows = reloader;
  }

  getClientInfo(): AppUpdateClientInfo {
    const { app } = this;
    const { version, source } = pickClientVersion(
      readNearbyPackageVersion(app),
      app.version,
      app.runtimeVersion,
    );
    const installed = resolveActiveRuntimeRenderer(this.dataDir, readBundledBuildMeta(app));
    return {
      version: installed?.version ?? version,
      versionSource: source,
      platform: process.platform,
      arch: process.arch,
      packageKey: `${process.platform}-${process.arch}`,
    };
  }

  /** Updates have no source yet, so a start has nothing to ask for. */
  async maybeStartupCheck(): Promise<void> {}
}
