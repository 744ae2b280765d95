import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { setTimeout as wait } from 'node:timers/promises';
import { messageOf } from '../shared/api/failure';
import { LockConflict, lockFolder } from './data_lock';
import { migrateProfile } from './migrate_profile';
import { readCommand, type ServeCommand } from './process_contract';
import { Daemon, STATE_FOLDER } from './server/daemon';
import { startServer } from './server/http_server';
import { removeLeftovers } from './state/leftovers';

async function serve({ dataDir, token, port }: ServeCommand): Promise<void> {
  const stateFolder = join(dataDir, STATE_FOLDER);
  mkdirSync(stateFolder, { recursive: true });
  let daemon: Daemon | null = null;
  const server = await startServer({ token, port }, () => {
    if (!daemon) throw new Error('The daemon is still starting.');
    return daemon;
  });
  const unlock = await lockFolder(stateFolder, Number(new URL(server.url).port)).catch((error: unknown) => {
    const marker =
      error instanceof LockConflict ? 'TESSARIN_DAEMON_LOCK_CONFLICT' : 'TESSARIN_DAEMON_LOCK_ERROR';
    throw new Error(`${marker} ${messageOf(error)}`);
  });

  const end = () => {
    daemon?.close();
    server.close();
    unlock();
    process.exit(0);
  };
  process.once('SIGTERM', end);
  process.once('SIGINT', end);
  // The host keeps this pipe open for as long as it lives.
  process.stdin.once('end', end).once('error', end).resume();

  daemon = new Daemon(dataDir);
  // A failure that concerns no caller, as on a full disk, is no reason to end all conversations.
  process.on('uncaughtException', (error) => console.error(error));
  // A pipe may cut the line anywhere. It always comes in two pieces here, so a host that takes half an
  // address for a whole one fails at once and not now and then.
  const line = `TESSARIN_DAEMON_READY ${server.url}\n`;
  process.stdout.write(line.slice(0, -3));
  await wait(10);
  process.stdout.write(line.slice(-3));
  for (const name of [STATE_FOLDER, 'attachments', 'plugin']) await removeLeftovers(join(dataDir, name));
  await daemon.settle().catch(console.error);
}

async function main(): Promise<void> {
  const command = readCommand(process.argv.slice(2), process.env);
  if (command.kind === 'serve') return serve(command);
  if (command.kind === 'scale') {
    const { scalePicture, turnPicture } = await import('./model_answers/scale_picture');
    const remake = command.keepsSize ? turnPicture : scalePicture;
    process.stdout.write((await remake(await buffer(process.stdin))) ?? '');
    return;
  }
  if (command.kind === 'read') {
    const { readOffice } = await import('./attachments/office/office_text');
    process.stdout.write(JSON.stringify(readOffice(await buffer(process.stdin))));
    return;
  }
  // A host that is gone leaves nobody to migrate for.
  process.stdin.once('end', () => process.exit(1)).resume();
  mkdirSync(command.dataDir, { recursive: true });
  if (command.profile) await migrateProfile(command.profile);
  process.stdout.write(`${JSON.stringify({ target_root: command.dataDir })}\n`, () => process.exit());
}

main().catch((error: unknown) => {
  process.stderr.write(`${messageOf(error)}\n`);
  process.exit(1);
});
