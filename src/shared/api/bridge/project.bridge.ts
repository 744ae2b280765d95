import { request } from './table_entry';

export const projectBridge = {
  listProjects: request<void, unknown>('desktop:project-list'),
  registerProject: request<unknown, unknown>('desktop:project-register'),
  renameProject: request<unknown, unknown>('desktop:project-rename'),
  removeProject: request<unknown, unknown>('desktop:project-remove'),
  associateDirectory: request<unknown, unknown>('desktop:project-associate-directory'),
  disassociateDirectory: request<unknown, unknown>('desktop:project-disassociate-directory'),
  setPrimaryDirectory: request<unknown, unknown>('desktop:project-set-primary-directory'),
  getTeamActivity: request<unknown, unknown>('desktop:team-activity-get'),
  getSpaceSettings: request<void, unknown>('desktop:space-settings-get'),
  saveSpaceSettings: request<unknown, unknown>('desktop:space-settings-save'),
};
