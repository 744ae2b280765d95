import { readdir, readFile, realpath, stat } from 'node:fs/promises';
import { dirname, extname, isAbsolute, join } from 'node:path';
import type { DesktopPort } from '../../../platform/desktop_port';
import { listOf } from '../../../shared/api/json_record';
import type { ProjectResourceReadResult, ProjectResourceSibling } from '../../../shared/api/resource_records';
import { ASSISTANT_PROJECT_ID } from '../../../shared/api/sessions/types';
import type { WindowBinding } from '../../bizservice/window/window_binding';
import {
  isInsideSandboxRoots,
  loadProjectSandboxRoots,
  type OwnFolders,
  type ProjectRoots,
  type ProjectSandboxRoots,
  readProjectRoots,
  resolveProjectSafePath,
} from '../../domainservice/workspace/project_paths';
import { inferResourceMimeType } from '../dto/resource_mime_type';
import {
  DaemonResources,
  MAX_PROJECT_RESOURCE_SIBLINGS,
  MAX_RESOURCE_BYTES,
  type ResourceScope,
  refuseLargeResource,
} from './daemon_resources';
import type { DaemonRpc } from './handler_ports';

const IMAGE_SIBLING_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.webp', '.gif', '.svg', '.bmp', '.avif'];
const imageSiblingCollator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

export type Shell = Pick<DesktopPort, 'openPath' | 'showItemInFolder'>;

/** The assistant, agents and project groups have folders that only the daemon knows. */
function isDaemonOwnedProject(projectId: string): boolean {
  return projectId === ASSISTANT_PROJECT_ID || projectId.startsWith('agt_') || projectId.startsWith('team_');
}

function refuse(errorCode: string, message: string): ProjectResourceReadResult {
  return { ok: false, errorCode, message };
}

/**
 * Shows what lies at a path: a folder opens, everything else is selected in its folder. On macOS a folder with
 * an extension is a bundle, and opening one would start a program.
 */
export async function revealEntry(
  path: string,
  shell: Shell,
  operatingSystem: NodeJS.Platform = process.platform,
): Promise<void> {
  const isFolder = (await stat(path)).isDirectory();
  const isBundle = operatingSystem === 'darwin' && extname(path) !== '';
  if (isFolder && !isBundle) await shell.openPath(path);
  else shell.showItemInFolder(path);
}

/** Reads, lists and shows the files of projects, never outside a project's own folders. */
export class ProjectResources {
  private readonly daemon: DaemonResources;

  constructor(
    private readonly rpc: DaemonRpc,
    private readonly shell: Shell,
    private readonly ownFolders: OwnFolders,
  ) {
    this.daemon = new DaemonResources(rpc);
  }

  async read(binding: WindowBinding, scope: ResourceScope): Promise<ProjectResourceReadResult> {
    if (!scope.projectId || !scope.path) return refuse('INVALID_ARGUMENT', 'projectId and path are required');
    if (isDaemonOwnedProject(scope.projectId)) return this.daemon.read(binding, scope);

    const project = await this.findProject(binding, scope.projectId);
    if (!project) return refuse('NOT_FOUND', `Project not found: ${scope.projectId}`);
    const resolved = await resolveProjectSafePath(project, scope.path);
    if (!resolved)
      return refuse(
        'FORBIDDEN',
        isAbsolute(scope.path)
          ? 'Access denied: Absolute path does not belong to project Hub or any authorized linked directory.'
          : 'Access denied: Path is outside authorized project boundaries.',
      );
    const { fullPath } = resolved;
    const realPath = await realpath(fullPath).catch(() => undefined);
    if (realPath && !isInsideSandboxRoots(realPath, await loadProjectSandboxRoots(project, this.ownFolders)))
      return refuse(
        'FORBIDDEN',
        'Symlink points to an unauthorized path outside project sandbox boundaries.',
      );
    const local = realPath && (await this.readLocalFile(realPath, fullPath));
    return local || this.daemon.read(binding, { ...scope, path: fullPath });
  }

  /** The images beside a resource, by name; empty on every failure. */
  async listSiblings(binding: WindowBinding, scope: ResourceScope): Promise<ProjectResourceSibling[]> {
    if (!scope.projectId || !scope.path) return [];
    if (isDaemonOwnedProject(scope.projectId))
      return (await this.daemon.inspect(binding, scope))?.siblings ?? [];
    try {
      const found = await this.locate(binding, scope);
      if (!found || !(await stat(found.realPath)).isFile()) return [];
      const request = scope.path.replaceAll('\\', '/');
      const prefix = request.slice(0, request.lastIndexOf('/') + 1);
      return await this.listImages(dirname(found.realPath), prefix, found.roots);
    } catch {
      return [];
    }
  }

  async reveal(binding: WindowBinding, scope: ResourceScope): Promise<boolean> {
    if (!scope.projectId || !scope.path) return false;
    try {
      const path = isDaemonOwnedProject(scope.projectId)
        ? (await this.daemon.inspect(binding, scope))?.resolvedPath
        : (await this.locate(binding, scope))?.realPath;
      if (!path || !isAbsolute(path)) return false;
      const entry = await stat(path);
      if (!entry.isDirectory() && !entry.isFile()) return false;
      await revealEntry(path, this.shell);
      return true;
    } catch {
      return false;
    }
  }

  private async findProject(binding: WindowBinding, projectId: string): Promise<ProjectRoots | undefined> {
    const answer = await this.rpc.readWithReconnect(binding, 'ListProjectsAsync').catch(() => []);
    return listOf(answer)
      .map(readProjectRoots)
      .find((project) => project?.id === projectId);
  }

  /** The real path of a resource of a host-checked project, when that is inside the project. */
  private async locate(
    binding: WindowBinding,
    scope: ResourceScope,
  ): Promise<{ realPath: string; roots: ProjectSandboxRoots } | undefined> {
    const project = await this.findProject(binding, scope.projectId);
    const resolved = project && (await resolveProjectSafePath(project, scope.path));
    if (!resolved) return undefined;
    const realPath = await realpath(resolved.fullPath);
    const roots = await loadProjectSandboxRoots(project, this.ownFolders);
    return isInsideSandboxRoots(realPath, roots) ? { realPath, roots } : undefined;
  }

  /** Reads the checked place, not the name that led there: a link may change in between. */
  private async readLocalFile(
    realPath: string,
    fullPath: string,
  ): Promise<ProjectResourceReadResult | undefined> {
    try {
      const entry = await stat(realPath);
      if (entry.size > MAX_RESOURCE_BYTES) return refuseLargeResource(entry.size);
      if (!entry.isFile()) return undefined;
      return {
        ok: true,
        mime: inferResourceMimeType(fullPath),
        etag: `W/"${entry.size}-${Math.trunc(entry.mtimeMs)}"`,
        bytes: new Uint8Array(await readFile(realPath)),
      };
    } catch {
      return undefined;
    }
  }

  private async listImages(
    folder: string,
    prefix: string,
    roots: ProjectSandboxRoots,
  ): Promise<ProjectResourceSibling[]> {
    const names = (await readdir(folder)).filter(
      (name) => !name.startsWith('.') && IMAGE_SIBLING_EXTENSIONS.includes(extname(name).toLowerCase()),
    );
    const images = await Promise.all(
      names.map(async (name) => {
        try {
          const path = await realpath(join(folder, name));
          const entry = await stat(path);
          if (!entry.isFile() || !isInsideSandboxRoots(path, roots)) return undefined;
          return { name, path: prefix + name, sizeBytes: entry.size };
        } catch {
          return undefined;
        }
      }),
    );
    return images
      .filter((image) => image !== undefined)
      .sort((left, right) => imageSiblingCollator.compare(left.name, right.name))
      .slice(0, MAX_PROJECT_RESOURCE_SIBLINGS);
  }
}
