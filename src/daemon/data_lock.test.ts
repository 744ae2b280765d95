import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { recordOf } from '../shared/api/json_record';
import { lockFolder } from './data_lock';

const folder = mkdtempSync(join(tmpdir(), 'lock-'));
const ownId = process.pid;
let servers: Server[] = [];

async function listen(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  servers.push(server);
  await once(server, 'listening');
  return Number(recordOf(server.address()).port);
}

const runAs = (pid: number) => Object.defineProperty(process, 'pid', { value: pid, writable: true });

afterEach(() => {
  runAs(ownId);
  for (const server of servers) server.close();
  servers = [];
  rmSync(folder, { recursive: true });
});

test('only one daemon gets the folder when two come just as another leaves', async () => {
  const release = await lockFolder(folder, await listen());
  const port = await listen();
  servers[0]?.close();
  const early = lockFolder(folder, port);
  release();
  runAs(process.ppid);
  const outcomes = await Promise.allSettled([early, lockFolder(folder, port)]);
  expect(outcomes.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected']);
});
