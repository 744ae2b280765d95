import type { RecentProjectEvents } from '../../shared/api/project_records';
import { GW_RECENT_EVENTS_CAPACITY, type ProjectEventsInput } from '../../shared/api/resource_records';
import type { ProjectTodo, ProjectTodoQuery } from '../../shared/api/task_records';
import { findRequest, listenerOperation } from './bridge_operation';
import { getPage } from './page';

async function fetchProjectTodos(query: ProjectTodoQuery, daemonBase: string): Promise<ProjectTodo[]> {
  const { projectId, parentId, status, assignee } = query;
  const parameters = new URLSearchParams({
    projectId,
    ...(parentId && { parentId }),
    ...(status && { status }),
    ...(assignee && { assignee }),
  });
  const response = await getPage()?.fetch(
    `${daemonBase.replace(/\/$/, '')}/api/v1/project-todos?${parameters}`,
  );
  if (!response) return [];
  if (!response.ok) {
    throw new Error(`Failed to list project todos (${response.status}): ${await response.text()}`);
  }
  const answer: { todos?: ProjectTodo[] } | null = await response.json();
  return answer?.todos ?? [];
}

/** Takes a project's id with further fields, or the whole request; without the bridge it asks the daemon itself. */
export async function listProjectTodos(
  input: string | ProjectTodoQuery,
  options?: Partial<ProjectTodoQuery>,
  daemonBase?: string,
): Promise<ProjectTodo[]> {
  const request = typeof input === 'string' ? { projectId: input, ...options } : input;
  const projectId = request.projectId?.trim();
  if (!projectId) return [];
  const query = { ...request, projectId };
  const list = findRequest('listProjectTodos');
  if (list) return list(query);
  const base = daemonBase?.trim();
  return base ? fetchProjectTodos(query, base) : [];
}

/** Every task of a project, parents before their children. */
export async function fetchAllProjectTodos(projectId: string, daemonBase?: string): Promise<ProjectTodo[]> {
  const todos = new Map<string, ProjectTodo>();
  const parents: (string | null)[] = [null];
  for (const parentId of parents) {
    for (const todo of await listProjectTodos({ projectId, parentId }, undefined, daemonBase)) {
      if (todos.has(todo.id)) continue;
      todos.set(todo.id, todo);
      parents.push(todo.id);
    }
  }
  return [...todos.values()];
}

/** The latest events of one project, or of all of them. */
export async function listRecentProjectEvents(
  request: ProjectEventsInput = {},
): Promise<RecentProjectEvents> {
  const projectId = request.projectId?.trim() || null;
  const list = findRequest('listProjectEvents');
  if (!list) return { projectId, bufferCapacity: GW_RECENT_EVENTS_CAPACITY, events: [] };
  return list({ ...request, projectId });
}

export const onProjectEventChanged = listenerOperation('onProjectEventChanged');
