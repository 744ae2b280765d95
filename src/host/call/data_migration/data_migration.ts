/*
 * Runs the daemon in its migration mode before normal use, once for the data directory and the
 * desktop profile, and a second time if a partition of the earlier product has to move. The
 * sources are checked before the first run, so a refused one leaves everything untouched. Any
 * failure comes out as a single error with the `TESSARIN_DATA_MIGRATION` prefix.
 */
import { execFile } from 'node:child_process';
import { join, resolve } from 'node:path';
import { promisify } from 'node:util';
import { messageOf } from '../../../shared/api/failure';
import { parseRecord, recordOf } from '../../../shared/api/json_record';
import type { MigrationSources } from '../../common/user_data_dir';
import type { DaemonCommand } from '../daemon_proc/daemon_path_resolver';
import { inactiveProductPartition } from './product_partition';

/**
 * Holds for each run by itself; a run that exceeds it is killed and fails, as does one that prints
 * more than the limit below.
 */
const MIGRATION_TIMEOUT_MS = 120_000;
const MAX_OUTPUT_BYTES = 1024 * 1024;

interface DataMigrationOptions extends MigrationSources {
  daemon: DaemonCommand;
  dataDir: string;
  userDataDir: string;
  environment?: NodeJS.ProcessEnv;
}

/** Lets the daemon prepare the data directory and take over what an earlier installation left. */
export async function migrateReraviziVesktopData(options: DataMigrationOptions): Promise<void> {
  try {
    await migrate(options);
  } catch (error) {
    // A failed run carries what it printed to stderr, which says more than the message of the
    // error; the checks made here have only a message.
    const { stderr } = recordOf(error);
    const cause = (typeof stderr === 'string' && stderr.trim()) || messageOf(error);
    throw new Error(
      'TESSARIN_DATA_MIGRATION: native data/profile preparation failed or old profile is active; ' +
        `close the old instance and inspect the migration conflict without deleting data. Details: ${cause}`,
    );
  }
}

async function migrate(options: DataMigrationOptions): Promise<void> {
  const dataDir = resolve(options.dataDir);
  const userDataDir = resolve(options.userDataDir);
  const { legacyUserDataDir, legacyProductPartitionDir } = options;
  if (legacyUserDataDir && legacyProductPartitionDir) throw new Error('Two profile sources');
  const partition = legacyProductPartitionDir && inactiveProductPartition(resolve(legacyProductPartitionDir));

  const run = (profile: string[]) => {
    const migration = ['--migrate-data-only', '--data-dir', dataDir, ...profile];
    const environment = { ...(options.environment ?? process.env), TESSARIN_DATA_DIR: dataDir };
    return runMigrationMode(options.daemon, migration, dataDir, environment);
  };
  const move = (from: string, to: string) => ['--migrate-profile-from', from, '--migrate-profile-to', to];

  const source = legacyUserDataDir && resolve(legacyUserDataDir);
  // Runs even without a profile to move, since the data directory must be prepared anyway. A
  // source equal to the target counts as none, so a profile never moves into itself.
  await run(source && source !== userDataDir ? move(source, userDataDir) : []);
  if (partition) await run(move(partition, join(userDataDir, 'Partitions', 'tessarin-desktop')));
}

/** The run's input stays open as long as the host lives, so that the run can end with it. */
async function runMigrationMode(
  { command, args }: DaemonCommand,
  migration: string[],
  dataDir: string,
  environment: NodeJS.ProcessEnv,
): Promise<void> {
  const { stdout } = await promisify(execFile)(command, [...args, ...migration], {
    timeout: MIGRATION_TIMEOUT_MS,
    maxBuffer: MAX_OUTPUT_BYTES,
    env: environment,
    windowsHide: true,
  });
  const target = parseRecord(stdout)?.target_root;
  // Exit code 0 isn't enough: the answer must name the directory that was asked for. Resolving it
  // first lets `/data/` pass for `/data`.
  if (typeof target !== 'string' || resolve(target) !== dataDir) {
    throw new Error('Another data directory was prepared');
  }
}
