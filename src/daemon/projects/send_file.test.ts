/*
 * Checks that `sendFile` sends only the bytes that a file had when it was measured, even if it
 * grows before it is read.
 */
import { appendFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { text } from 'node:stream/consumers';
import { expect, test } from 'vitest';
import { sendFile } from './send_file';

test.each(['', 'Line 1'])('sends of a file that grows meanwhile what it had before: %j', async (content) => {
  const rootPath = mkdtempSync(join(tmpdir(), 'tessarin-send-'));
  const path = join(rootPath, 'app.log');
  writeFileSync(path, content);
  // The header is written between measuring and reading, so appending here hits exactly that gap,
  // for the empty file too.
  const response = Object.assign(new PassThrough(), { writeHead: () => appendFileSync(path, 'Line 2') });
  const [received] = await Promise.all([
    text(response),
    sendFile({ response }, { rootPath, linkedDirectories: [] }, 'app.log'),
  ]);
  expect(received).toBe(content);
  rmSync(rootPath, { recursive: true });
});
