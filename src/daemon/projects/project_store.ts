/*
 * Keeps the list of projects in `projects.json`, together with the folders linked to each, and
 * supplies a first project for a list that is new. Records are replaced, not altered: an edit goes
 * through `change`, which builds a new record and hands the file a whole new list. `change` and
 * `remove` find a record by object identity, so callers must pass the one that the list holds now,
 * as `require` returns it, and go on with the record they get back. Folders given to `register`
 * and `link` are first checked and normalised by `requireFolder`.
 */
import { existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { basename, isAbsolute, join, resolve } from 'node:path';
import { isRecord } from '../../shared/api/json_record';
import { inSystemLanguage } from '../common/language';
import { notFound, Refusal } from '../common/refusal';
import { followUp } from '../state/follow_up';
import { JsonFile } from '../state/json_file';
import { newId } from '../state/new_id';
import { samplePicture } from './sample_picture';

export interface LinkedDirectory {
  readonly id: string;
  readonly name: string;
  /**
   * Normalised by `requireFolder`, so that `link` can compare it as text to keep a folder from
   * being linked twice.
   */
  readonly path: string;
  readonly readOnly: boolean;
  /**
   * True for one folder of a project at most, as `markPrimary` clears the others. That folder then
   * comes before `rootPath` in `rootsOf`.
   */
  readonly isPrimary: boolean;
}

export interface ProjectRecord {
  readonly id: string;
  readonly name: string;
  /**
   * The key by which `register` recognises a folder that already has a project.
   */
  readonly rootPath: string;
  readonly linkedDirectories: readonly LinkedDirectory[];
  readonly createdAtUnixMs: number;
  readonly updatedAtUnixMs: number;
}

interface ProjectList {
  projects: readonly ProjectRecord[];
}

/**
 * Looks only for an array under `projects`; the records in it are not examined.
 */
const isProjectList = (value: unknown): value is ProjectList =>
  isRecord(value) && Array.isArray(value.projects);

/**
 * A missing path gives undefined here instead of an exception, so it gets the same refusal as a
 * plain file or a relative path. `resolve` drops a trailing slash: `/work/app/` and `/work/app`
 * become the same text, which the comparisons in `register` and `link` rely on.
 */
function requireFolder(path: string): string {
  if (isAbsolute(path) && statSync(path, { throwIfNoEntry: false })?.isDirectory()) return resolve(path);
  throw new Refusal('invalid_argument', { zh: `不是文件夹：${path}`, en: `Not a folder: ${path}` });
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
  // Files that are there are the user's, who has only lost the list of the projects.
  if (!existsSync(folder)) {
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'README.md'), `# ${name}\n\n${hint}\n`);
    writeFileSync(join(folder, 'landscape.png'), samplePicture);
  }
  return newProject(name, folder);
}

/** Whether the path names the folder as it was in another home, maybe on another system. */
const hasMoved = (path: string, folder: string): boolean =>
  path !== folder && /[\\/]projects[\\/]default$/.test(path) && existsSync(folder) && !existsSync(path);

export class ProjectStore {
  private readonly file: JsonFile<ProjectList>;

  constructor(folder: string, projectsFolder: string) {
    const ownFolder = join(projectsFolder, 'default');
    this.file = new JsonFile(join(folder, 'projects.json'), isProjectList, () => ({
      projects: [createFirstProject(ownFolder)],
    }));
    // Hands the list that was just made to `replace` at once, instead of waiting for the first
    // change to do it.
    if (this.file.isNew) this.file.replace(this.file.value);
    const [first] = this.list();
    // Only the first project is considered. If it has `/old/projects/default`, which is gone,
    // while the present default folder exists, its `rootPath` becomes the present one; its id,
    // name and linked folders stay.
    if (first && hasMoved(first.rootPath, ownFolder))
      followUp(() => this.change(first, { rootPath: ownFolder }));
  }

  list(): readonly ProjectRecord[] {
    return this.file.value.projects;
  }

  require(projectId: string): ProjectRecord {
    const project = this.list().find((candidate) => candidate.id === projectId);
    if (!project) throw notFound({ zh: '项目', en: 'Project' }, projectId);
    return project;
  }

  has(projectId: string): boolean {
    return this.list().some((project) => project.id === projectId);
  }

  /** The project of a folder; a folder that is known already keeps its project. */
  register(path: string, name: string | null): ProjectRecord {
    const rootPath = requireFolder(path);
    const known = this.list().find((project) => project.rootPath === rootPath);
    // The given name is ignored in this case; only `rename` changes the name of a known project.
    if (known) return known;
    const project = newProject(name ?? basename(rootPath), rootPath);
    this.file.replace({ projects: [...this.list(), project] });
    return project;
  }

  rename(project: ProjectRecord, name: string): ProjectRecord {
    return this.change(project, { name });
  }

  remove(project: ProjectRecord): void {
    // Takes the project off the list only; its folder on the disk is not touched.
    this.file.replace({ projects: this.list().filter((other) => other !== project) });
  }

  link(project: ProjectRecord, directory: Omit<LinkedDirectory, 'id'>): ProjectRecord {
    const path = requireFolder(directory.path);
    if (project.linkedDirectories.some((other) => other.path === path)) {
      throw new Refusal('already_exists', {
        zh: `项目中已经有这个文件夹：${path}`,
        en: `The folder already belongs to the project: ${path}`,
      });
    }
    // `path` follows the spread so that the normalised path replaces the one that was passed in.
    const linked = { ...directory, id: newId('dir'), path };
    const linkedDirectories = [...project.linkedDirectories, linked];
    // A folder that isn't primary leaves the present primary one as it is. `markPrimary` compares
    // objects, so it must get the same `linked` that went into the array.
    return this.change(project, {
      linkedDirectories: linked.isPrimary ? markPrimary(linkedDirectories, linked) : linkedDirectories,
    });
  }

  unlink(project: ProjectRecord, directoryId: string): ProjectRecord {
    const directory = this.requireDirectory(project, directoryId);
    // If this was the primary folder, no other takes over the mark, and `rootsOf` puts `rootPath`
    // first again.
    const linkedDirectories = project.linkedDirectories.filter((other) => other !== directory);
    return this.change(project, { linkedDirectories });
  }

  setPrimary(project: ProjectRecord, directoryId: string): ProjectRecord {
    const directory = this.requireDirectory(project, directoryId);
    return this.change(project, { linkedDirectories: markPrimary(project.linkedDirectories, directory) });
  }

  private requireDirectory(project: ProjectRecord, directoryId: string): LinkedDirectory {
    const directory = project.linkedDirectories.find((candidate) => candidate.id === directoryId);
    if (!directory) throw notFound({ zh: '项目中的文件夹', en: 'Folder of the project' }, directoryId);
    return directory;
  }

  private change(project: ProjectRecord, changes: Partial<ProjectRecord>): ProjectRecord {
    // The time comes last, so `changes` cannot set it.
    const changed = { ...project, ...changes, updatedAtUnixMs: Date.now() };
    // `map` keeps the project's place in the list, which matters because the constructor looks at
    // the first one.
    this.file.replace({ projects: this.list().map((other) => (other === project ? changed : other)) });
    return changed;
  }
}

/**
 * Makes copies, with the mark on one folder alone. `primary` must be an element of `directories`
 * itself; an equal copy would leave them all unmarked.
 */
const markPrimary = (directories: readonly LinkedDirectory[], primary: LinkedDirectory): LinkedDirectory[] =>
  directories.map((directory) => ({ ...directory, isPrimary: directory === primary }));
