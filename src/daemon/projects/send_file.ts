import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { Refusal } from '../common/refusal';
import type { HttpCall } from '../wire/method_table';
import { findProjectFile, mediaTypeOf, type ProjectFolders } from './project_files';

/** Sends a file of the given folders as it stands; refuses a path that leads out of them. */
export async function sendFile(
  { response }: Pick<HttpCall, 'response'>,
  folders: ProjectFolders,
  path: string,
): Promise<void> {
  const file = await findProjectFile(folders, path);
  const entry = await stat(file);
  if (!entry.isFile()) throw new Refusal('not_found', 'The resource is not a file.', 'NOT_FOUND');
  response.writeHead(200, {
    'content-type': mediaTypeOf(file),
    'content-length': entry.size,
    etag: `W/"${entry.size}-${Math.trunc(entry.mtimeMs)}"`,
  });
  await pipeline(createReadStream(file), response);
}
