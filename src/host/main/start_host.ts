import type { AppPort } from '../../platform/app_port';
import type { Platform } from '../../platform/platform';
import { resolveDaemonExecutable } from '../call/daemon_proc/daemon_path_resolver';
import { prepareProfileDirectory } from '../call/data_migration/profile_preparation';
import { installPlatformGuards } from '../call/platform_guard/epipe_guard';
import { resolveReraviziVataDir } from '../common/data_dir';
import { readUserDataDirArgument } from '../common/user_data_dir';
import { resolveAppEnv } from './app_environment';

const NOTICE_DELAY_MS = 500;

interface StartOptions {
  /** The folder of the host's own code. */
  codeFolder: string;
  commandLine: readonly string[];
  /** Completes the desktop, of which only the application itself is there yet. */
  loadPlatform(): Promise<Platform>;
}

/** The user may first have to say what becomes of unsaved work there. */
async function takeOver(app: AppPort): Promise<boolean> {
  const notice = setTimeout(
    () => console.log('[single-instance] Waiting for the running tessarin to end.'),
    NOTICE_DELAY_MS,
  );
  try {
    return await app.replaceOtherInstance();
  } finally {
    clearTimeout(notice);
  }
}

/**
 * Starts the host. The order matters: the profile is settled before the single-instance lock, which is scoped by it.
 * The browser starts with the lock and needs longest, so most of the host's own code loads beside it.
 */
export async function startHost(app: AppPort, options: StartOptions): Promise<void> {
  installPlatformGuards(app);
  app.setName('tessarin');
  const dataDir = resolveReraviziVataDir();
  process.env.TESSARIN_DATA_DIR = dataDir;
  // PowerShell 7 hands on where its own modules are, and Windows PowerShell then doesn't find those that it needs.
  if (process.platform === 'win32') delete process.env.PSModulePath;
  const environmentHints = {
    environment: process.env,
    executablePath: process.execPath,
    applicationPath: app.applicationPath,
    workingDirectory: process.cwd(),
  };
  try {
    const prepareData = await prepareProfileDirectory({
      app,
      dataDir,
      commandLine: options.commandLine,
      isProduction: resolveAppEnv(app.version, environmentHints) === 'prod',
      resolveDaemon: () => resolveDaemonExecutable(app),
    });
    if (app.requestSingleInstanceLock() || (await takeOver(app))) {
      const { runHost } = await import('./host_application');
      runHost(await options.loadPlatform(), {
        codeFolder: options.codeFolder,
        dataDir,
        environmentHints,
        hasUsualProfile: readUserDataDirArgument(options.commandLine) === undefined,
        prepareData,
      });
      return;
    }
  } catch (error) {
    const { showStartFailure } = await import('./start_failure');
    showStartFailure(await options.loadPlatform(), error);
    return;
  }
  console.log('[single-instance] Production instance already running. Exiting second instance.');
  app.exit(0);
}
