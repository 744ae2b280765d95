import type { RecentProjectEvents } from '../project_records';
import type {
  ProjectEventsInput,
  ProjectResourceReadResult,
  ProjectResourceRequest,
  ProjectResourceSibling,
  RevealTarget,
} from '../resource_records';
import type { ProjectTodo, ProjectTodoQuery } from '../task_records';
import { byDaemon, packedRequest, relayedRequest, request } from './table_entry';

/**
 * listProjectTodos accepts two forms: ('p1', options) sends { projectId: 'p1', ...options }, while
 * a query object is sent as it is and the second argument is ignored. The options are spread last,
 * so a `projectId` among them wins over the first argument; absent options add nothing.
 * chooseProjectDirectory may answer `null`, so check it before using the path.
 */
export const workspaceBridge = {
  chooseProjectDirectory: request<void, string | null>('desktop:choose-project-directory', 'own'),
  isDirectory: request<string, boolean>('desktop:is-directory', 'reads'),
  openPath: request<string, void>('desktop:open-path', 'own'),
  revealInFinder: request<RevealTarget, boolean>('desktop:reveal-in-finder', 'own'),
  listProjectEvents: relayedRequest<ProjectEventsInput | undefined, RecentProjectEvents>(
    'desktop:project-events-list',
    'reads',
  ),
  listProjectTodos: packedRequest<
    [input: string | ProjectTodoQuery, options?: Partial<ProjectTodoQuery>],
    ProjectTodoQuery,
    ProjectTodo[]
  >('desktop:project-todos-list', 'reads', (input, options) =>
    typeof input === 'string' ? { projectId: input, ...options } : input,
  ),
  readProjectResource: byDaemon(
    request<ProjectResourceRequest, ProjectResourceReadResult>('desktop:project-resource-read', 'reads'),
  ),
  listProjectResourceSiblings: request<ProjectResourceRequest, ProjectResourceSibling[]>(
    'desktop:project-resource-siblings',
    'reads',
  ),
  revealProjectResourceInFinder: request<ProjectResourceRequest, boolean>(
    'desktop:project-resource-reveal',
    'own',
  ),
};
