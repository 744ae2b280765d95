/*
 * Serves the workspace files of a team. Each handler checks the team id and normalises paths and
 * names before it sends anything, so bad input is refused without a request. Listing and uploading
 * also rebuild the answer with fixed fields, so callers can rely on its shape.
 */
import { teamBridge } from '../../../shared/api/bridge/team.bridge';
import { listOf, recordOf } from '../../../shared/api/json_record';
import { textOrEmpty } from '../../../shared/api/json_value';
import { queryOf } from '../../call/daemon_http/daemon_request';
import { requiredId, trimmedText } from '../dto/request_checks';
import { teamUploadForm, teamWorkspaceFileName, teamWorkspacePath } from '../dto/team_files.dto';
import type { TeamRequests } from './team_requests';

const ROUTE = '/api/v1/teams/files';

export function registerTeamFilesIpc(team: TeamRequests): void {
  team.gate.handle(teamBridge.listTeamWorkspaceFiles, async (binding, input) => {
    const teamId = requiredId(input, 'teamId');
    const folder = trimmedText(input, 'subpath');
    // A blank folder skips the path check, which would refuse an empty path, and is then left out
    // of the query. ' \a\b\ ' becomes 'a/b' and is sent as 'a%2Fb'.
    const subpath = folder && teamWorkspacePath(folder, 'subpath');
    const answer = recordOf(
      await team.get(binding, `${ROUTE}${queryOf({ teamId, subpath, query: trimmedText(input, 'query') })}`),
    );
    // Missing fields get defaults: the requested team id, an empty root and no entries. Only a
    // literal true marks the list as truncated.
    return {
      teamId: textOrEmpty(answer.teamId) || teamId,
      rootPath: textOrEmpty(answer.rootPath),
      truncated: answer.truncated === true,
      entries: listOf(answer.entries),
    };
  });
  team.gate.handle(teamBridge.createTeamWorkspaceFolder, (binding, input) => {
    const teamId = requiredId(input, 'teamId');
    return team.post(binding, `${ROUTE}/mkdir`, {
      teamId,
      path: teamWorkspacePath(recordOf(input).path, 'path'),
    });
  });
  team.gate.handle(teamBridge.renameTeamWorkspaceEntry, (binding, input) => {
    const { fromPath, newName } = recordOf(input);
    // The path loses its leading slash, so '/a/b' becomes 'a/b'. The new name is a single name,
    // and one with a separator is refused.
    return team.post(binding, `${ROUTE}/rename`, {
      teamId: requiredId(input, 'teamId'),
      fromPath: teamWorkspacePath(fromPath, 'fromPath'),
      newName: teamWorkspaceFileName(newName),
    });
  });
  team.gate.handle(teamBridge.deleteTeamWorkspaceEntry, (binding, input) => {
    const teamId = requiredId(input, 'teamId');
    return team.post(binding, `${ROUTE}/delete`, {
      teamId,
      path: teamWorkspacePath(recordOf(input).path, 'path'),
    });
  });
  team.gate.handle(teamBridge.uploadTeamWorkspaceFiles, async (binding, input) => {
    const answer = recordOf(await team.post(binding, `${ROUTE}/upload`, teamUploadForm(input)));
    // Only an explicit false reports failure, so an answer without `ok` counts as success.
    return { ok: answer.ok !== false, entries: listOf(answer.entries) };
  });
}
