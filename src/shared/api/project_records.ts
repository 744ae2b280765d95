import type { JsonRecord } from './json_record';

/** The project of everything that belongs to no other. */
export const DEFAULT_PROJECT_ID = 'default_project';

export interface LinkedDirectory {
  id: string;
  /** The alias: paths that begin with `@` and this name lie in the directory. */
  name?: string;
  path?: string;
  readOnly?: boolean;
  isPrimary?: boolean;
}

/** A project as the daemon lists it. */
export interface Project {
  id: string;
  name?: string;
  /** The project's own folder, beside the linked ones. */
  rootPath?: string;
  linkedDirectories?: readonly LinkedDirectory[];
  createdAtUnixMs?: number;
  updatedAtUnixMs?: number;
}

export interface RegisterProjectInput {
  path: string;
  name?: string;
}

export interface AssociateDirectoryInput {
  projectId: string;
  path: string;
  name?: string;
  isPrimary?: boolean;
  readOnly?: boolean;
}

export interface LinkedDirectoryInput {
  projectId: string;
  directoryId: string;
}

/** A change that the daemon reports of its projects, groups and plugin renderers. */
export interface ProjectEvent {
  event?: string;
  action?: string;
  topic?: string;
  teamId?: string;
  projectId?: string;
  project?: Project;
  payload?: JsonRecord;
  [member: string]: unknown;
}

/** The last events of one project, or of all of them. */
export interface RecentProjectEvents {
  projectId: string | null;
  bufferCapacity: number;
  events: ProjectEvent[];
}
