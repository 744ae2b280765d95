import { statfs } from 'node:fs/promises';
import { Worker } from 'node:worker_threads';
import { daemonFailures } from '../../shared/api/failure';
import { Refusal } from './refusal';

/** A disk that sleeps needs up to ten seconds. */
const LIMIT_MS = 15_000;
/** A call that hangs keeps a thread, and there are four of them for all files. */
const MOST_SHARED_THREADS = 2;
const ASK_IN_OWN_THREAD = `require('node:fs').statfsSync(require('node:worker_threads').workerData)`;

/** The folders that haven't answered yet; a server that is back answers what it was asked before. */
const asked = new Map<string, Promise<void>>();
const silent = new Set<string>();

function ask(folder: string): Promise<void> {
  const asking = new Promise<void>((resolve) => {
    const timer = setTimeout(() => {
      silent.add(folder);
      resolve();
    }, LIMIT_MS);
    // To say that there is no such folder is an answer, too.
    const end = () => {
      clearTimeout(timer);
      asked.delete(folder);
      silent.delete(folder);
      resolve();
    };
    // The system may know what a folder holds without its server, but not how full that is.
    if (asked.size < MOST_SHARED_THREADS) statfs(folder).then(end, end);
    else new Worker(ASK_IN_OWN_THREAD, { eval: true, workerData: folder }).on('error', end).on('exit', end);
  });
  asked.set(folder, asking);
  return asking;
}

/** Whether the server of a folder is known to be away. Whoever reads there all the same waits for it, with everybody else. */
export const isSilent = (folder: string): boolean => silent.has(folder);

export const noAnswer = (folder: string) =>
  new Refusal(
    'failed_precondition',
    { zh: `文件夹没有响应：${folder}`, en: `The folder doesn’t answer: ${folder}` },
    daemonFailures.folderSilent,
  );

/** Waits until the folders have answered, or for as long as a disk may need. */
export async function awaitFolders(folders: readonly string[]): Promise<void> {
  // One after the other: many at once would take threads of their own.
  for (const folder of folders) await (asked.get(folder) ?? ask(folder));
}

/** To be awaited before anything reads in folders that the user has chosen: they may lie on a server that is away. */
export async function requireAnswer(...folders: readonly string[]): Promise<void> {
  for (const folder of folders) {
    await awaitFolders([folder]);
    if (isSilent(folder)) throw noAnswer(folder);
  }
}
