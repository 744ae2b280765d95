import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import type { OutgoingHttpHeaders } from 'node:http';
import type { Writable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refusal } from '../common/refusal';
import { findProjectFile, mediaTypeOf, type ProjectFolders } from './project_files';

/** As much of an HTTP response as a file needs. */
type FileReceiver = Writable & { writeHead(status: number, headers: OutgoingHttpHeaders): unknown };

/** Sends a file of the given folders as it stands; refuses a path that leads out of them. */
export async function sendFile(
  { response }: { response: FileReceiver },
  folders: ProjectFolders,
  path: string,
): Promise<void> {
  const file = await findProjectFile(folders, path);
  const entry = await stat(file);
  if (!entry.isFile())
    throw new Refusal(
      'not_found',
      entry.isDirectory()
        ? { zh: `${path} 是文件夹，不能预览。`, en: `${path} is a folder, which has no preview.` }
        : { zh: `${path} 不是文件。`, en: `${path} is no file.` },
      'NOT_FOUND',
    );
  response.writeHead(200, {
    'content-type': mediaTypeOf(file),
    'content-length': entry.size,
    etag: `W/"${entry.size}-${Math.trunc(entry.mtimeMs)}"`,
  });
  // The bytes that a growing file has gained by now would run on into the next answer.
  await pipeline(entry.size > 0 ? createReadStream(file, { end: entry.size - 1 }) : [], response);
}
