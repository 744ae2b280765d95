import { existsSync } from 'node:fs';
import type { AppPort } from '../../../platform/app_port';
import { chooseMigrationSources, readUserDataDirArgument, resolveProfile } from '../../common/user_data_dir';
import type { DaemonCommand } from '../daemon_proc/daemon_path_resolver';
import { migrateReraviziVesktopData } from './data_migration';

interface ProfilePreparation {
  app: Pick<AppPort, 'getPath' | 'setPath'>;
  dataDir: string;
  commandLine: readonly string[];
  isProduction: boolean;
  /** Asked at every attempt: one that fails may have been replaced by the next. */
  resolveDaemon(): DaemonCommand;
  environment?: NodeJS.ProcessEnv;
}

/**
 * Settles the profile directory, takes over an earlier installation and points the desktop at the profile.
 * Has to run before the single-instance lock: taking it creates the folder whose absence starts the migration.
 *
 * Answers what is left to do before a daemon starts. That is much only at an application's first start: later ones
 * don't wait for the daemon's look at a data directory that it knows.
 */
export async function prepareProfileDirectory(preparation: ProfilePreparation): Promise<() => Promise<void>> {
  const { app, dataDir, environment = process.env } = preparation;
  const folders = {
    applicationDataDir: app.getPath('applicationData'),
    unnamedProfileDir: app.getPath('userData'),
    dataDir,
  };
  const profile = resolveProfile(folders, readUserDataDirArgument(preparation.commandLine), environment);
  const sources = chooseMigrationSources(profile, folders, preparation.isProduction, environment);
  const migrate = () =>
    migrateReraviziVesktopData({
      daemon: preparation.resolveDaemon(),
      dataDir,
      userDataDir: profile.userDataDir,
      environment,
      ...sources,
    });
  let migration: Promise<void> | undefined;
  const migrateOnce = () => {
    migration ??= migrate().catch((error) => {
      migration = undefined; // The next start of a daemon tries again.
      throw error;
    });
    return migration;
  };
  if (Object.keys(sources).length > 0 || !existsSync(dataDir)) await migrateOnce();
  app.setPath('userData', profile.userDataDir);
  app.setPath('sessionData', profile.userDataDir);
  return migrateOnce;
}
