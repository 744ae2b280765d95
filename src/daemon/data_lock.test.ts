/*
 * Lets two starters compete for one folder within a single process and checks that exactly one
 * gets it. They pass for two processes because `process.pid` is changed between their calls, and
 * real listening ports answer for them.
 */
import { once } from 'node:events';
import fs, { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { recordOf } from '../shared/api/json_record';
import { lockFolder } from './data_lock';

const ownId = process.pid;
let folder: string;
let servers: Server[] = [];

/**
 * Port 0 lets the system choose a free one. The server stays open until `afterEach`, so an owner
 * with this port counts as alive.
 */
async function listen(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  servers.push(server);
  await once(server, 'listening');
  return Number(recordOf(server.address()).port);
}

/**
 * The lock also checks that the process exists, so a second starter borrows the id of the parent
 * process.
 */
const runAs = (pid: number) => Object.defineProperty(process, 'pid', { value: pid, writable: true });

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'lock-'));
});
afterEach(() => {
  vi.restoreAllMocks();
  // Named imports of `node:fs` follow a changed or restored function only after this call.
  syncBuiltinESMExports();
  runAs(ownId);
  for (const server of servers) server.close();
  servers = [];
  rmSync(folder, { recursive: true });
});

test('only one daemon gets the folder when two come just as another leaves', async () => {
  const release = await lockFolder(folder, await listen());
  const port = await listen();
  servers[0]?.close();
  // Not awaited: it has read the old owner and is waiting for the closed port when `release`
  // empties the lock, so the other starter can overtake it.
  const early = lockFolder(folder, port);
  release();
  runAs(process.ppid);
  const outcomes = await Promise.allSettled([early, lockFolder(folder, port)]);
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
});

test('only one daemon gets a folder without links, though its lock is empty at first', async () => {
  const ports = [await listen(), await listen()] as const;
  let late: Promise<unknown> | undefined;
  vi.spyOn(fs, 'linkSync').mockImplementation(() => {
    throw Object.assign(new Error('EPERM: operation not permitted, link'), { code: 'EPERM' });
  });
  const { copyFileSync } = fs;
  // Plays the moment in which a copy is still empty: the second starter comes just then and passes
  // the empty lock by.
  vi.spyOn(fs, 'copyFileSync').mockImplementationOnce((from, to) => {
    writeFileSync(to, '', { flag: 'wx' });
    runAs(process.ppid);
    late = lockFolder(folder, ports[1]);
    copyFileSync(from, to);
  });
  syncBuiltinESMExports();
  // The first call runs as far as the copy without a pause, so `late` is set before the array
  // reads it.
  const outcomes = await Promise.allSettled([lockFolder(folder, ports[0]), late]);
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
});
