/*
 * English texts for the panel of project tasks, its toggles and the states of a task. A proposed
 * task reads “Awaiting decision”, as a proposed node does in the flow texts, so both should change
 * together.
 */
import type { gwt as reference } from '../zh_cn/gwt';

export const gwt: typeof reference = {
  panelTitle: 'Project tasks',
  emptyTitle: 'No project tasks yet',
  emptyDesc: 'Once an agent breaks down the project goal, its tasks appear here.',
  projectTasksToggle: 'Project tasks',
  projectGoalToggle: 'Project Goal',
  inspectorToggle: 'Task details',
  statusProposed: 'Awaiting decision',
  statusPending: 'Not started',
  statusInProgress: 'In progress',
  statusBlocked: 'Blocked',
  statusDone: 'Completed',
  statusCanceled: 'Canceled',
  statusFailed: 'Failed',
  assignee: 'Assignee',
  unassigned: 'Unassigned',
  totalTasks: '{{count}} tasks',
  refresh: 'Refresh tasks',
  untitledTask: 'Untitled task',
};
