import { packedRequest, request } from './table_entry';

export const workspaceBridge = {
  chooseProjectDirectory: request<void, unknown>('desktop:choose-project-directory'),
  isDirectory: request<unknown, unknown>('desktop:is-directory'),
  openPath: request<unknown, unknown>('desktop:open-path'),
  revealInFinder: request<unknown, unknown>('desktop:reveal-in-finder'),
  listProjectEvents: request<unknown, unknown>('desktop:project-events-list'),
  listProjectTodos: packedRequest<[input: unknown, options?: Record<string, unknown>], unknown, unknown>(
    'desktop:project-todos-list',
    (input, options) => (typeof input === 'string' ? { projectId: input, ...options } : input),
  ),
  readProjectResource: request<unknown, unknown>('desktop:project-resource-read'),
  listProjectResourceSiblings: request<unknown, unknown>('desktop:project-resource-siblings'),
  revealProjectResourceInFinder: request<unknown, unknown>('desktop:project-resource-reveal'),
};
