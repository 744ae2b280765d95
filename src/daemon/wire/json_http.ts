/*
 * Reads request bodies up to a byte limit and writes JSON answers.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Refusal } from '../common/refusal';

const MAX_JSON_BYTES = 64 * 1024 * 1024;

const tooLarge = () =>
  new Refusal('resource_exhausted', { zh: '请求过大。', en: 'The request is too large.' });

export async function readBody(request: IncomingMessage, maximumBytes = MAX_JSON_BYTES): Promise<Buffer> {
  // Whoever says so in advance gets an answer; to end the others' request is to cut them off.
  if (Number(request.headers['content-length']) > maximumBytes) throw tooLarge();
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request) {
    // A missing length header passes the check above, so the bytes are counted as they arrive, and
    // a chunk over the limit is not kept.
    size += chunk.length;
    if (size > maximumBytes) throw tooLarge();
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export function answerJson(response: ServerResponse, status: number, value: unknown): void {
  // Headers can go out only once; a route that has begun its own response keeps it.
  if (response.headersSent) return;
  const body = Buffer.from(JSON.stringify(value ?? {}), 'utf8');
  response.writeHead(status, { 'content-type': 'application/json', 'content-length': body.length });
  response.end(body);
}
