import type * as desktopApi from '../data/desktop_api';

/** What the assistant's chat asks of the host. */
export type AssistantClient = Pick<
  typeof desktopApi,
  | 'assistantQueueEnqueue'
  | 'clearSessionContext'
  | 'createAssistantSession'
  | 'getAssistantHistory'
  | 'getPendingApprovals'
  | 'listAssistantSessions'
  | 'resolveApproval'
  | 'startAssistantChat'
  | 'steerAssistantChat'
  | 'stopAssistantChat'
>;
