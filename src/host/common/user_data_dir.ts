import { existsSync } from 'node:fs';
import { basename, join, resolve } from 'node:path';

/** The folder of the windows' storage, and those that earlier versions used. */
interface ProfileResolution {
  userDataDir: string;
  isSit: boolean;
  /** The user named the folder on the command line. */
  isCustom: boolean;
  legacyProfileDir: string | undefined;
  legacyUserDataDir: string;
}

interface ProfileFolders {
  applicationDataDir: string;
  /** The profile that the desktop gives to an application without a name. */
  unnamedProfileDir: string;
  dataDir: string;
}

export interface MigrationSources {
  legacyUserDataDir?: string;
  legacyProductPartitionDir?: string;
}

const USER_DATA_DIR_ARGUMENT = '--user-data-dir';

/** The folder that the command line names, if it names one. */
export function readUserDataDirArgument(commandLine: readonly string[]): string | undefined {
  const index = commandLine.findIndex(
    (argument) => argument === USER_DATA_DIR_ARGUMENT || argument.startsWith(`${USER_DATA_DIR_ARGUMENT}=`),
  );
  const argument = commandLine[index];
  if (argument === undefined) return undefined;
  const value =
    argument === USER_DATA_DIR_ARGUMENT
      ? commandLine[index + 1]
      : argument.slice(USER_DATA_DIR_ARGUMENT.length + 1);
  if (!value?.trim() || value.startsWith('--')) {
    throw new Error('TESSARIN_DATA_MIGRATE_FAILED: --user-data-dir requires an explicit directory');
  }
  return value;
}

function isSitDataEnvironment(dataDir: string, environment: NodeJS.ProcessEnv = process.env): boolean {
  const isNamedSit = [environment.TESSARIN_ENV, environment.TESSARIN_MODE].some(
    (value) => value?.trim().toLowerCase() === 'sit',
  );
  return isNamedSit || /[/\\]\.tessarin-sit[/\\]*$/.test(dataDir);
}

export function resolveProfile(
  folders: ProfileFolders,
  explicitDir: string | undefined,
  environment: NodeJS.ProcessEnv = process.env,
): ProfileResolution {
  const applicationDataDir = resolve(folders.applicationDataDir);
  const isSit = isSitDataEnvironment(folders.dataDir, environment);
  const explicit = explicitDir?.trim();
  const legacyProfileName = `${basename(folders.unnamedProfileDir).toLowerCase()}-profile`;
  return {
    userDataDir: explicit ? resolve(explicit) : join(applicationDataDir, isSit ? 'tessarin-SIT' : 'tessarin'),
    isSit,
    isCustom: Boolean(explicit),
    legacyProfileDir: explicit ? undefined : join(resolve(folders.dataDir), legacyProfileName),
    legacyUserDataDir: join(applicationDataDir, isSit ? 'Tessarin-SIT' : 'Tessarin'),
  };
}

/** Whether there is an earlier profile for a target that doesn't exist yet. */
function shouldMigrateLegacyProfile(legacyDir: string, targetDir: string): boolean {
  return resolve(legacyDir) !== resolve(targetDir) && existsSync(legacyDir) && !existsSync(targetDir);
}

/** The part of an earlier installation that moves into the profile: one folder, one partition or nothing. */
export function chooseMigrationSources(
  profile: ProfileResolution,
  folders: ProfileFolders,
  isProduction: boolean,
  environment: NodeJS.ProcessEnv = process.env,
): MigrationSources {
  const explicit = environment.TESSARIN_LEGACY_USER_DATA_DIR?.trim();
  if (explicit) return { legacyUserDataDir: explicit };
  const { userDataDir, legacyProfileDir, legacyUserDataDir, isCustom, isSit } = profile;
  if (legacyProfileDir && shouldMigrateLegacyProfile(legacyProfileDir, userDataDir)) {
    return { legacyUserDataDir: legacyProfileDir };
  }
  if (isCustom || existsSync(userDataDir)) return {};
  if (shouldMigrateLegacyProfile(legacyUserDataDir, userDataDir)) return { legacyUserDataDir };
  if (isSit || !isProduction) return {};
  return { legacyProductPartitionDir: join(folders.unnamedProfileDir, 'Partitions', 'yurn-desktop') };
}
