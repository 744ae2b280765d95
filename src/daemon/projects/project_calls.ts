/*
 * Holds the daemon's calls about projects: methods that answer with records, and routes that deal
 * with single files. A change takes one path: the fields are read, the store makes the change, and
 * an event is added before the project is returned. Calls about files work on the project's
 * folders instead of its record. Nothing is kept here; all state belongs to the daemon that is
 * passed in.
 */
import { basename, dirname } from 'node:path';
import type { JsonRecord } from '../../shared/api/json_record';
import { requireAnswer } from '../common/answering_folder';
import {
  optionalBoolean,
  optionalName,
  optionalNumber,
  optionalText,
  requiredName,
  requiredText,
} from '../common/request_fields';
import type { MethodTable, RouteTable } from '../wire/method_table';
import type { ProjectEvents } from './project_events';
import { findProjectFile, listImagesBeside, listProjectFiles, type ProjectFolders } from './project_files';
import type { ProjectRecord, ProjectStore } from './project_store';
import { sendFile } from './send_file';

interface Parts {
  foldersOf(projectId: string): ProjectFolders;
  projectEvents: ProjectEvents;
  projects: ProjectStore;
}

/** Announces a change of a project and answers the project. */
function announced(daemon: Parts, project: ProjectRecord, operation: string): { project: ProjectRecord } {
  // Callers come here only after the store has made the change, so one that throws leaves no
  // event.
  daemon.projectEvents.add(project, operation);
  return { project };
}

function requestedProject(daemon: Parts, request: JsonRecord): ProjectRecord {
  // `projectId` wins when both are given; `id` is required only in its absence.
  return daemon.projects.require(optionalText(request, 'projectId') ?? requiredText(request, 'id'));
}

export const projectMethods: MethodTable<Parts> = {
  GetProjects: (daemon) => ({ projects: daemon.projects.list() }),

  async RegisterProject(daemon, request) {
    const path = requiredText(request, 'path');
    // Comes before the store is touched, so a folder that fails this check leaves nothing
    // registered.
    await requireAnswer(path);
    const project = daemon.projects.register(path, optionalName(request, 'name'));
    return announced(daemon, project, 'registered');
  },

  RenameProject(daemon, request) {
    const project = daemon.projects.rename(requestedProject(daemon, request), requiredName(request, 'name'));
    return announced(daemon, project, 'renamed');
  },

  /** The folder on disk stays; the sessions go with the next storage clean-up. */
  RemoveProject(daemon, request) {
    // Fetched before the removal, because the event and the answer still need the record
    // afterwards.
    const project = requestedProject(daemon, request);
    daemon.projects.remove(project);
    announced(daemon, project, 'removed');
    return { success: true, projectId: project.id };
  },

  async AssociateDirectory(daemon, request) {
    const path = requiredText(request, 'path');
    await requireAnswer(path);
    // Without a name, the folder goes by the last part of its path: `/work/docs` becomes `docs`.
    // It is neither primary nor read-only unless the request says so.
    const project = daemon.projects.link(requestedProject(daemon, request), {
      path,
      name: optionalName(request, 'name') ?? basename(path),
      isPrimary: optionalBoolean(request, 'isPrimary') ?? false,
      readOnly: optionalBoolean(request, 'readOnly') ?? false,
    });
    return announced(daemon, project, 'directory_added');
  },

  DisassociateDirectory(daemon, request) {
    const directoryId = requiredText(request, 'directoryId');
    const project = daemon.projects.unlink(requestedProject(daemon, request), directoryId);
    return announced(daemon, project, 'directory_removed');
  },

  SetPrimaryDirectory(daemon, request) {
    const directoryId = requiredText(request, 'directoryId');
    const project = daemon.projects.setPrimary(requestedProject(daemon, request), directoryId);
    return announced(daemon, project, 'directory_changed');
  },

  async ListProjectFiles(daemon, request) {
    const filter = { subpath: optionalText(request, 'subpath'), query: optionalText(request, 'query') };
    return { files: await listProjectFiles(requestedFolders(daemon, request), filter) };
  },

  GetGlobalWorkspaceEvents: (daemon, request) =>
    daemon.projectEvents.list(requiredText(request, 'projectId'), optionalNumber(request, 'limit')),

  // Uses the same list as the method above, with null where that one requires a project.
  GetRecentProjectEvents: (daemon, request) =>
    daemon.projectEvents.list(null, optionalNumber(request, 'limit')),
};

/**
 * Takes only `projectId`, without the fallback to `id` that `requestedProject` has. The methods
 * above may use this constant because they run only after the module has loaded.
 */
const requestedFolders = (daemon: Parts, request: JsonRecord) =>
  daemon.foldersOf(requiredText(request, 'projectId'));

export const projectRoutes: RouteTable<Parts> = {
  async 'POST /api/v1/projects/resources/read'(daemon, call) {
    const request = await call.json();
    // The answer goes out through `call`, so nothing is returned here.
    await sendFile(call, requestedFolders(daemon, request), requiredText(request, 'path'));
  },

  async 'POST /api/v1/projects/resources/inspect'(daemon, call) {
    const request = await call.json();
    const path = requiredText(request, 'path');
    // Has to come before the siblings are listed: a path that leads out of the project is rejected
    // here, so the folder around it is never read. The images are looked for beside the file that
    // was found, not beside the path as it was requested.
    const resolvedPath = await findProjectFile(requestedFolders(daemon, request), path);
    return { resolvedPath, siblings: await listImagesBeside(dirname(resolvedPath)) };
  },
};
