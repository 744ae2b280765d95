import { mkdirSync, statSync, writeFileSync } from 'node:fs';
import { basename, isAbsolute, join, resolve } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { inSystemLanguage } from '../common/language';
import { Refusal } from '../common/refusal';
import { JsonFile } from '../state/json_file';
import { newId } from '../state/new_id';
import { samplePicture } from './sample_picture';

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

function requireFolder(path: string): string {
  if (isAbsolute(path) && statSync(path, { throwIfNoEntry: false })?.isDirectory()) return resolve(path);
  throw new Refusal('invalid_argument', `Not a folder: ${path}`);
}

function newProject(name: string, rootPath: string): ProjectRecord {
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

/** A project to begin with, with something in it to read and to look at. */
function createFirstProject(folder: string): ProjectRecord {
  const name = inSystemLanguage({ zh: '默认项目', en: 'First project' });
  const hint = inSystemLanguage({
    zh: '把文件放在这里，智能体就能读到。',
    en: 'Agents can read the files that you put here.',
  });
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'README.md'), `# ${name}\n\n${hint}\n`);
  writeFileSync(join(folder, 'landscape.png'), samplePicture);
  return newProject(name, folder);
}

export class ProjectStore {
  private readonly file: JsonFile<ProjectList>;

  constructor(folder: string, projectsFolder: string) {
    this.file = new JsonFile(join(folder, 'projects.json'), isProjectList, () => ({
      projects: [createFirstProject(join(projectsFolder, 'default'))],
    }));
    if (this.file.isNew) this.file.save();
  }

  list(): readonly ProjectRecord[] {
    return this.file.value.projects;
  }

  require(projectId: string): ProjectRecord {
    const project = this.list().find((candidate) => candidate.id === projectId);
    if (!project) throw new Refusal('not_found', `Project not found: ${projectId}`);
    return project;
  }

  has(projectId: string): boolean {
    return this.list().some((project) => project.id === projectId);
  }

  /** The project of a folder; a folder that is known already keeps its project. */
  register(path: string, name: string | null): ProjectRecord {
    const rootPath = requireFolder(path);
    const known = this.list().find((project) => project.rootPath === rootPath);
    if (known) return known;
    const project = newProject(name ?? basename(rootPath), rootPath);
    this.file.value.projects.push(project);
    this.file.save();
    return project;
  }

  rename(project: ProjectRecord, name: string): ProjectRecord {
    return this.change(project, () => {
      project.name = name;
    });
  }

  remove(project: ProjectRecord): void {
    this.file.value.projects = this.list().filter((other) => other !== project);
    this.file.save();
  }

  link(project: ProjectRecord, directory: Omit<LinkedDirectory, 'id'>): ProjectRecord {
    const path = requireFolder(directory.path);
    if (project.linkedDirectories.some((other) => other.path === path)) {
      throw new Refusal('already_exists', `The folder already belongs to the project: ${path}`);
    }
    return this.change(project, () => {
      const linked = { ...directory, id: newId('dir'), path };
      project.linkedDirectories.push(linked);
      if (directory.isPrimary) this.markPrimary(project, linked);
    });
  }

  unlink(project: ProjectRecord, directoryId: string): ProjectRecord {
    const directory = this.requireDirectory(project, directoryId);
    return this.change(project, () => {
      project.linkedDirectories = project.linkedDirectories.filter((other) => other !== directory);
    });
  }

  setPrimary(project: ProjectRecord, directoryId: string): ProjectRecord {
    const directory = this.requireDirectory(project, directoryId);
    return this.change(project, () => this.markPrimary(project, directory));
  }

  private markPrimary(project: ProjectRecord, directory: LinkedDirectory): void {
    for (const other of project.linkedDirectories) other.isPrimary = other === directory;
  }

  private requireDirectory(project: ProjectRecord, directoryId: string): LinkedDirectory {
    const directory = project.linkedDirectories.find((candidate) => candidate.id === directoryId);
    if (!directory) throw new Refusal('not_found', `Folder not found in the project: ${directoryId}`);
    return directory;
  }

  private change(project: ProjectRecord, edit: () => void): ProjectRecord {
    edit();
    project.updatedAtUnixMs = Date.now();
    this.file.save();
    return project;
  }
}
