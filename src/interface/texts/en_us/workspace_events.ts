/*
 * English texts for the panel of recent daemon events, which can be scoped to space, project or
 * agent. The capacity line needs two figures: how many events are shown and how many are kept at
 * most.
 */
import type { workspaceEvents as reference } from '../zh_cn/workspace_events';

export const workspaceEvents: typeof reference = {
  button: 'Events',
  panelTitle: 'Workspace events',
  panelDesc: 'What the daemon reported recently, newest first.',
  empty: 'No events yet',
  loading: 'Loading events…',
  error: 'Couldn’t load events. Try again.',
  retry: 'Retry',
  capacity: 'Latest {{count}} of up to {{capacity}} events',
  scopeSpace: 'Space',
  scopeProject: 'Project',
  scopeAgent: 'Agent',
  sequenceLabel: 'Sequence',
  noProjectHint: 'Select a project to see its events.',
};
