/*
 * English texts for the to-do lists of a conversation, a project and an agent, each list with its
 * own empty text. The key `statusCancelled` has a double l, unlike `statusCanceled` among the
 * project tasks.
 */
import type { todo as reference } from '../zh_cn/todo';

export const todo: typeof reference = {
  title: 'Conversation to-dos',
  empty: 'No to-dos yet',
  count: '{{count}} items',
  toggle: 'TODO',
  statusPending: 'To do',
  statusInProgress: 'In progress',
  statusCompleted: 'Completed',
  statusCancelled: 'Canceled',
  projectSection: 'Project to-dos',
  agentSection: 'Agent to-dos',
  projectEmpty: 'No to-dos in this project',
  groupEmpty: 'No to-dos for this agent',
  refreshProject: 'Refresh project to-dos',
  refreshAgentTodos: 'Refresh agent to-dos',
  current: 'Current',
  leader: 'Lead',
  writable: 'Editable',
  readonly: 'Read-only',
};
