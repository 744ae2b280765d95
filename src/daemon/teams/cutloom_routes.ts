/*
 * Serves files from a team's folders: three routes send the one that the request names in `path`,
 * while the manifest joins two fixed JSON files in one answer.
 */
import { readFile } from 'node:fs/promises';
import { CUTLOOM_PROJECT_FILE, CUTLOOM_STATUS_FILE } from '../../shared/api/cutloom_records';
import { type JsonRecord, parseRecord } from '../../shared/api/json_record';
import { requiredText } from '../common/request_fields';
import { findProjectFile, type ProjectFolders } from '../projects/project_files';
import { sendFile } from '../projects/send_file';
import type { HttpRoute, RouteTable } from '../wire/method_table';
import { teamOf } from './team_routes';
import type { TeamStore } from './team_store';

interface Parts {
  teams: TeamStore;
  foldersOf(projectId: string): ProjectFolders;
}

/**
 * The team's id doubles as the project id by which its folders are found.
 */
const foldersOf = (daemon: Parts, request: JsonRecord) => daemon.foldersOf(teamOf(daemon, request).id);

const sendTeamFile: HttpRoute<Parts> = (daemon, call) =>
  sendFile(call, foldersOf(daemon, call.parameters), requiredText(call.parameters, 'path'));

/** Files that the video editing has written; the editing itself is an extension's. */
export const cutloomRoutes: RouteTable<Parts> = {
  'GET /api/v1/cutloom/project': sendTeamFile,
  'GET /api/v1/cutloom/status': sendTeamFile,
  'GET /api/v1/cutloom/media': sendTeamFile,

  async 'GET /api/v1/cutloom/manifest'(daemon, { parameters }) {
    const read = async (path: string) => {
      // Only a failed search becomes null. An error from `foldersOf` comes before the `catch` is
      // attached, and one from `readFile` after it, so both fail the request.
      const file = await findProjectFile(foldersOf(daemon, parameters), path).catch(() => null);
      // `undefined` would drop the key from the JSON answer; null keeps it.
      return file === null ? null : (parseRecord(await readFile(file, 'utf8')) ?? null);
    };
    return { project: await read(CUTLOOM_PROJECT_FILE), status: await read(CUTLOOM_STATUS_FILE) };
  },
};
