import type { JsonRecord } from './json_record';

export const TASK_STATUSES = ['queued', 'starting', 'running', 'unknown', 'completed', 'failed'] as const;

export interface TaskListQuery {
  spaceId?: string;
  /** From 1 to 200. */
  limit?: number;
  status?: (typeof TASK_STATUSES)[number];
}

/** The run of a tool, as the daemon keeps it. */
export interface ExecutionTaskItem {
  execId?: string;
  taskId?: string;
  spaceId?: string;
  toolId?: string;
  mode?: string;
  status?: string;
  createdAtUnixMs?: number;
  updatedAtUnixMs?: number;
  startedAtUnixMs?: number;
  finishedAtUnixMs?: number;
  input?: JsonRecord;
  result?: {
    value?: { stdout?: string; stderr?: string };
    preview?: string;
    artifacts?: { uri?: string; name?: string; mimeType?: string }[];
  };
  progress?: unknown;
  validation?: { status?: string; message?: string };
  error?: { message?: string; details?: unknown };
}

export interface TaskList {
  items?: ExecutionTaskItem[];
}

/** Either id names the task. */
export interface TaskInput {
  execId?: string;
  taskId?: string;
}

export interface ToolRunInput {
  tool: string;
  arguments: JsonRecord;
}

export interface ToolRunResult {
  success?: boolean;
  output?: unknown;
  errorMessage?: string;
}

/** A task of a project's list. */
export interface ProjectTodo {
  id: string;
  [member: string]: unknown;
}

export interface ProjectTodoQuery {
  projectId: string;
  /** Null for the tasks that have no parent. */
  parentId?: string | null;
  status?: string;
  assignee?: string;
}

/** A problem or a wish that an agent has reported. */
export interface ToolFeedback {
  feedbackId?: string;
  toolName?: string;
  title?: string;
  problem?: string;
  suggestion?: string;
  status?: string;
  category?: string;
  resolution?: string;
  createdAtUnixMs?: number;
  sameTitleHistory?: boolean;
}
