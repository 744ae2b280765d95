import type { AppPort } from '../../../platform/app_port';
import {
  chooseMigrationSources,
  type ProfileResolution,
  readUserDataDirArgument,
  resolveProfile,
} from '../../common/user_data_dir';
import { migrateReraviziVesktopData } from './data_migration';

interface ProfilePreparation {
  app: Pick<AppPort, 'getPath' | 'setPath'>;
  dataDir: string;
  commandLine: readonly string[];
  isProduction: boolean;
  daemonExecutable: string;
  environment?: NodeJS.ProcessEnv;
}

/**
 * Settles the profile directory, takes over an earlier installation and points the desktop at the profile.
 * Has to run before the single-instance lock: taking it creates the folder whose absence starts the migration.
 */
export function prepareProfileDirectory(preparation: ProfilePreparation): ProfileResolution {
  const { app, dataDir, environment = process.env } = preparation;
  const folders = {
    applicationDataDir: app.getPath('applicationData'),
    unnamedProfileDir: app.getPath('userData'),
    dataDir,
  };
  const profile = resolveProfile(folders, readUserDataDirArgument(preparation.commandLine), environment);
  migrateReraviziVesktopData({
    daemonExecutable: preparation.daemonExecutable,
    dataDir,
    userDataDir: profile.userDataDir,
    environment,
    ...chooseMigrationSources(profile, folders, preparation.isProduction, environment),
  });
  app.setPath('userData', profile.userDataDir);
  app.setPath('sessionData', profile.userDataDir);
  return profile;
}
