import { randomBytes, timingSafeEqual } from 'node:crypto';
import { rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { join } from 'node:path';
import { readJsonRecord } from '../../common/json_file';
import { replaceFileSync } from '../../common/replace_file';

/** How a program on this computer finds the endpoint that drives the browser. */
interface BrowserRuntime {
  host: string;
  port: number;
  pid: number;
  bearerToken: string;
}

const RUNTIME_FILE = 'electron-browser.json';

export const generateBrowserControlToken = (): string => randomBytes(32).toString('hex');

/** Only the user who runs the application can read the file, whatever the process creates otherwise. */
export function writeBrowserRuntimeFile(runtimeDir: string, runtime: BrowserRuntime): string {
  const { host, port, pid, bearerToken } = runtime;
  const file = join(runtimeDir, RUNTIME_FILE);
  replaceFileSync(file, JSON.stringify({ host, port, pid, bearerToken }), { isPrivate: true });
  return file;
}

/** Leaves the file of another application that works on the same data. */
export function removeBrowserRuntimeFile(runtimeDir: string): void {
  const file = join(runtimeDir, RUNTIME_FILE);
  if (readJsonRecord(file)?.pid === process.pid) rmSync(file, { force: true });
}

function verifyBrowserAuthorization(
  header: string | string[] | undefined,
  expectedToken: string | undefined,
): boolean {
  const text = Array.isArray(header) && header.length === 1 ? header[0] : header;
  if (!expectedToken || typeof text !== 'string') return false;
  const token = /^bearer\s+(\S+)$/i.exec(text.trim())?.[1];
  if (!token) return false;
  const [given, expected] = [Buffer.from(token), Buffer.from(expectedToken)];
  return given.length === expected.length && timingSafeEqual(given, expected);
}

/** Answers a request that may not go on, and says so. */
export function authorizeBrowserRequest(
  request: IncomingMessage,
  response: ServerResponse,
  expectedToken: string | undefined,
): boolean {
  if (verifyBrowserAuthorization(request.headers.authorization, expectedToken)) return true;
  const refusal = { error: 'UNAUTHORIZED', message: 'Missing or invalid Bearer token' };
  response.writeHead(401, { 'content-type': 'application/json' }).end(JSON.stringify(refusal));
  return false;
}
