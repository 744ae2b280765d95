/*
 * Turns the arguments and the environment into one of four commands, told apart by `kind`. The
 * commands for pictures and documents are known by the first argument, a migration by its flag,
 * and no arguments at all mean serving, which is set up by the environment alone. Nothing is
 * started here, and no folder is checked for being there.
 */
import { isAbsolute, resolve } from 'node:path';
import { READ_ARGUMENT } from './common/read_argument';
import { SCALE_ARGUMENT, TURN_ARGUMENT } from './common/scale_argument';

export interface ServeCommand {
  kind: 'serve';
  dataDir: string;
  token: string;
  /** 0 for a free one. */
  port: number;
}

interface MigrateCommand {
  kind: 'migrate';
  dataDir: string;
  profile: { from: string; to: string } | null;
}

/** A picture comes in and goes out through the standard streams. */
interface ScaleCommand {
  kind: 'scale';
  /** It is only turned upright. */
  keepsSize: boolean;
}

/** A document comes in, and its text goes out. */
interface ReadCommand {
  kind: 'read';
}

/** The command in the arguments and the environment; throws with a sentence when they make no sense. */
export function readCommand(
  args: readonly string[],
  environment: Readonly<Record<string, string | undefined>>,
): ServeCommand | MigrateCommand | ScaleCommand | ReadCommand {
  const isTurn = args[0] === TURN_ARGUMENT;
  if (isTurn || args[0] === SCALE_ARGUMENT) return { kind: 'scale', keepsSize: isTurn };
  if (args[0] === READ_ARGUMENT) return { kind: 'read' };
  // The flag may stand at any position, so `readMigration` goes through all the arguments again.
  if (args.includes('--migrate-data-only')) return readMigration(args);
  const [unknown] = args;
  if (unknown !== undefined) throw new Error(`Unknown argument: ${unknown}`);

  // Trimming makes a value of mere spaces count as not set.
  const token = environment.TESSARIN_DAEMON_TOKEN?.trim();
  const dataDir = environment.TESSARIN_DATA_DIR?.trim();
  if (!token) throw new Error('TESSARIN_DAEMON_TOKEN is not set.');
  if (!dataDir) throw new Error('TESSARIN_DATA_DIR is not set.');
  const address = environment.ASPNETCORE_URLS ?? '';
  // The port is also 0 when the address names its scheme's default: for http with port 80, `port`
  // is empty, and `Number('')` is 0.
  const port = URL.canParse(address) ? Number(new URL(address).port) : 0;
  return { kind: 'serve', dataDir: resolve(dataDir), token, port };
}

function readMigration(args: readonly string[]): MigrateCommand {
  const folders = new Map<string, string>();
  const withFolder = ['--data-dir', '--migrate-profile-from', '--migrate-profile-to'];
  for (let index = 0; index < args.length; index += 1) {
    const name = args[index] ?? '';
    if (name === '--migrate-data-only') continue;
    if (!withFolder.includes(name)) throw new Error(`Unknown argument: ${name}`);
    // Steps on to the flag's value; the loop's own step then leads to the next flag. A flag in
    // place of the value is refused, as it is no absolute path. When a flag is repeated, its last
    // folder counts.
    index += 1;
    const folder = args[index];
    if (!folder || !isAbsolute(folder)) throw new Error(`${name} needs an absolute folder.`);
    folders.set(name, resolve(folder));
  }

  const dataDir = folders.get('--data-dir');
  const from = folders.get('--migrate-profile-from');
  const to = folders.get('--migrate-profile-to');
  if (!dataDir) throw new Error('--data-dir is missing.');
  // True when just one of the two is given.
  if (!from !== !to) throw new Error('--migrate-profile-from and --migrate-profile-to go together.');
  return { kind: 'migrate', dataDir, profile: from && to ? { from, to } : null };
}
