import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '../server/refusal';
import { isRecord } from '../server/request_fields';
import { JsonFile } from '../state/json_file';
import { newId } from '../state/new_id';

/** Sessions of the built-in assistant belong to this project, which is in no list. */
export const ASSISTANT_PROJECT_ID = '__assistant__';

export interface LinkedDirectory {
  id: string;
  name: string;
  path: string;
  readOnly: boolean;
  isPrimary: boolean;
}

export interface ProjectRecord {
  id: string;
  name: string;
  rootPath: string;
  linkedDirectories: LinkedDirectory[];
  createdAtUnixMs: number;
  updatedAtUnixMs: number;
}

interface ProjectList {
  projects: ProjectRecord[];
}

const isProjectList = (value: unknown): value is ProjectList =>
  isRecord(value) && Array.isArray(value.projects);

export class ProjectStore {
  private readonly file: JsonFile<ProjectList>;

  constructor(
    folder: string,
    private readonly projectsFolder: string,
  ) {
    this.file = new JsonFile(join(folder, 'projects.json'), isProjectList, () => ({
      projects: [this.newProject('默认项目', join(this.projectsFolder, 'default'))],
    }));
    this.file.save();
  }

  list(): readonly ProjectRecord[] {
    return this.file.value.projects;
  }

  require(projectId: string): ProjectRecord {
    const project = this.list().find((candidate) => candidate.id === projectId);
    if (!project) throw new Refusal('not_found', `Project not found: ${projectId}`);
    return project;
  }

  /** Refuses an id that can own no session. */
  requireOwner(projectId: string): void {
    if (projectId !== ASSISTANT_PROJECT_ID) this.require(projectId);
  }

  private newProject(name: string, rootPath: string): ProjectRecord {
    mkdirSync(rootPath, { recursive: true });
    const now = Date.now();
    return {
      id: newId('prj'),
      name,
      rootPath,
      linkedDirectories: [],
      createdAtUnixMs: now,
      updatedAtUnixMs: now,
    };
  }
}
