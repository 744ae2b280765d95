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

export const projectBridge = {
  listProjects: relayedRequest<void, Project[]>('desktop:project-list'),
  registerProject: relayedRequest<RegisterProjectInput, Project>('desktop:project-register'),
  renameProject: relayedRequest<{ projectId: string; name: string }, Project>('desktop:project-rename'),
  removeProject: relayedRequest<{ projectId: string }, JsonRecord>('desktop:project-remove'),
  associateDirectory: relayedRequest<AssociateDirectoryInput, Project>('desktop:project-associate-directory'),
  disassociateDirectory: relayedRequest<LinkedDirectoryInput, Project>(
    'desktop:project-disassociate-directory',
  ),
  setPrimaryDirectory: relayedRequest<LinkedDirectoryInput, Project>('desktop:project-set-primary-directory'),
  getTeamActivity: byDaemon(relayedRequest<SessionScope, JsonRecord>('desktop:team-activity-get')),
  getSpaceSettings: byDaemon(relayedRequest<void, SpaceSettings>('desktop:space-settings-get')),
  saveSpaceSettings: byDaemon(relayedRequest<SpaceSettings, SpaceSettings>('desktop:space-settings-save')),
};
