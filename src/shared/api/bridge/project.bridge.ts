/*
 * Describes the requests that list and change projects, link directories to them, and read team
 * activity and space settings. The answers are relayed from the daemon as it gave them, so their
 * types are its promise and not something checked here. The changes are marked `announced`, which
 * means the other windows hear of them without a forced read.
 */
import type { JsonRecord } from '../json_record';
import type {
  AssociateDirectoryInput,
  LinkedDirectoryInput,
  Project,
  RegisterProjectInput,
} from '../project_records';
import type { SessionScope } from '../sessions/types';
import type { SpaceSettings } from '../space_settings';
import { byDaemon, relayedRequest } from './table_entry';

/**
 * Changes to a project answer with the resulting Project, except removeProject, which answers a
 * loose JsonRecord. saveSpaceSettings takes the full SpaceSettings type and not a partial one, so
 * a caller that alters one value starts from what getSpaceSettings gave.
 */
export const projectBridge = {
  listProjects: relayedRequest<void, Project[]>('desktop:project-list', 'reads'),
  registerProject: relayedRequest<RegisterProjectInput, Project>('desktop:project-register', 'announced'),
  renameProject: relayedRequest<{ projectId: string; name: string }, Project>(
    'desktop:project-rename',
    'announced',
  ),
  removeProject: relayedRequest<{ projectId: string }, JsonRecord>('desktop:project-remove', 'announced'),
  associateDirectory: relayedRequest<AssociateDirectoryInput, Project>(
    'desktop:project-associate-directory',
    'announced',
  ),
  disassociateDirectory: relayedRequest<LinkedDirectoryInput, Project>(
    'desktop:project-disassociate-directory',
    'announced',
  ),
  setPrimaryDirectory: relayedRequest<LinkedDirectoryInput, Project>(
    'desktop:project-set-primary-directory',
    'announced',
  ),
  getTeamActivity: byDaemon(relayedRequest<SessionScope, JsonRecord>('desktop:team-activity-get', 'reads')),
  getSpaceSettings: byDaemon(relayedRequest<void, SpaceSettings>('desktop:space-settings-get', 'reads')),
  saveSpaceSettings: byDaemon(
    relayedRequest<SpaceSettings, SpaceSettings>('desktop:space-settings-save', 'announced'),
  ),
};
