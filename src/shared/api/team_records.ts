import type { JsonRecord } from './json_record';

/** The space of somebody who names none. */
export const UNNAMED_SPACE_ID = 'spc_default_workstation';

/** A step of a goal's plan. */
export interface PlanItem {
  id: string;
  content?: string;
  status?: string;
  /** The member's id, or its agent's. */
  assignedTo?: string | null;
  completionCondition?: string | null;
  blockedBy?: string[];
  unmetBlockedBy?: string[];
}

export interface TeamGoal {
  goalId: string;
  title?: string;
  completionCondition?: string | null;
  projectId?: string;
  tasks?: PlanItem[];
}

/** An agent of the space with a post in a project group. */
export interface TeamMember {
  id: string;
  agentId?: string;
  title?: string;
  description?: string;
  isLead?: boolean;
}

/** The latest answer of a member, or in what a job or a connector has begun. */
export interface TeamAnswer {
  /** The member, job or connector. */
  ownerId: string;
  sessionId: string;
  answeredAtUnixMs: number;
}

/** A project group: agents who work under one lead on a shared folder. */
export interface Team {
  id: string;
  spaceId?: string;
  title?: string;
  description?: string;
  /** The absolute path of the shared folder. */
  assetFolder?: string;
  /** Only false switches the group off. */
  enabled?: boolean;
  members?: TeamMember[];
  goals?: TeamGoal[];
  activeTaskCount?: number;
  pendingTaskCount?: number;
  blockedTaskCount?: number;
  busyMemberCount?: number;
  memberCount?: number;
  /** Without those that were the lead's to tell. */
  latestAnswers?: TeamAnswer[];
}

export interface TeamReference {
  spaceId?: string;
  teamId: string;
}

export interface TeamMemberReference extends TeamReference {
  memberId: string;
}

export interface TeamCreateInput {
  spaceId?: string;
  title: string;
  description: string;
  assetFolder: string;
}

/** Members that are left out stay as they are. */
export interface TeamUpdateInput extends TeamReference {
  title?: string;
  description?: string;
  assetFolder?: string;
  enabled?: boolean;
  [member: string]: unknown;
}

export interface TeamMemberInput extends TeamReference {
  agentId?: string;
  title?: string;
  description?: string;
  [member: string]: unknown;
}

export interface TeamAttachment {
  attachmentId: string;
  name: string;
  mimeType: string;
}

export interface TeamMessageSendInput extends TeamMemberReference {
  spaceId: string;
  message: string;
  /** Into the running turn, or behind it. */
  mode: 'steer' | 'queue';
  attachments: TeamAttachment[];
}

export interface TeamMessageAnswer {
  sessionId?: string;
  steerId?: string;
  turnId?: string;
  outcome?: string | { status?: string; steerId?: string };
  status?: string;
}

/** A job that hands an instruction to the lead at set times. */
export interface TeamSchedule {
  teamId?: string;
  id: string;
  name?: string;
  scheduleExpr?: string;
  timezone?: string;
  promptTemplate?: string;
  enabled?: boolean;
  lastRunAtMs?: number | null;
  lastRunStatus?: string | null;
  nextRunAtMs?: number | null;
}

/** With an id an existing job is changed, without one a new one made. */
export interface TeamScheduleInput {
  teamId: string;
  id?: string;
  name: string;
  scheduleExpr: string;
  timezone: string;
  promptTemplate: string;
  enabled: boolean;
}

export interface TeamScheduleReference {
  teamId: string;
  scheduleId: string;
}

export interface ScheduleRun {
  id: string;
  status?: string;
  triggerSource?: string;
  startedAtMs?: number;
  durationMs?: number;
  summary?: string;
  errorMessage?: string;
  traceSessionId?: string;
  traceAgentId?: string;
}

export type ConnectorCapability = 'tools' | 'ingress' | 'reply';

/** A project group's link to a channel outside. */
export interface TeamConnector {
  teamId?: string;
  id: string;
  name?: string;
  pluginId?: string;
  /** The place at which the connector listens; texts, and whatever else the user has written. */
  scopeConfig?: JsonRecord;
  enabled?: boolean;
  ingressEnabled?: boolean;
  capabilities?: ConnectorCapability[];
  identityId?: string | null;
  /** The absolute address at which it receives calls. */
  webhookUrl?: string | null;
  mountedTools?: { id: string; name?: string; description?: string }[];
}

/** With an id an existing connector is changed, without one a new one made. */
export interface TeamConnectorInput {
  teamId: string;
  id?: string;
  pluginId: string;
  name: string;
  scopeConfig: JsonRecord;
  enabled: boolean;
  ingressEnabled: boolean;
  capabilities: ConnectorCapability[];
  identityId: string | null;
}

export interface TeamConnectorReference {
  teamId: string;
  connectorId: string;
}

export interface ConnectorEvent {
  id: string;
  createdAtMs?: number;
  direction?: string;
  eventType?: string;
  summary?: string;
  actorName?: string;
  actorId?: string;
  actorKind?: string;
  payload?: unknown;
  externalMeta?: JsonRecord;
  traceSessionId?: string;
  traceAgentId?: string;
}

/** A session of a member: its conversation in the group, a side session or a reflection. */
export interface TeamAgentSession {
  sessionId: string;
  teamId?: string;
  agentId?: string;
  memberId?: string;
  role?: string;
  title?: string;
  status?: string;
  createdAtUnixMs?: number;
  updatedAtUnixMs?: number;
  parentSessionId?: string | null;
  originSourceType?: string | null;
  originSourceId?: string | null;
  hasMessages?: boolean;
  /** Paths on which the session holds a write lock. */
  fileScope?: string[];
}

/** The names of the space that nobody has named, by the language in which it was made. */
export const defaultSpaceNames = { zh: '默认空间', en: 'Default space' };
export const isDefaultSpaceName = (name: string): boolean => Object.values(defaultSpaceNames).includes(name);

export interface SpaceRecord {
  id: string;
  name: string;
}
