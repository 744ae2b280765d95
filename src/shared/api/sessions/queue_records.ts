import type { ChatContentPart } from './chat_content';
import type { FileReference, ModelTargetInput } from './chat_requests';
import type { SessionScope } from './session_records';

export const QUEUE_CONSUMPTION_MODES = ['one_by_one', 'continuous', 'merge'] as const;

export type QueueConsumptionMode = (typeof QUEUE_CONSUMPTION_MODES)[number];

/** A message that waits for its turn, as the daemon keeps it. */
export interface QueueItem {
  queueItemId?: string;
  status?: string;
  position?: number;
  content?: string;
  attachmentIds?: string[] | null;
  mode?: string;
  holdReason?: string | null;
  /** The message was a steer whose turn ended before it was taken. */
  degradedFromSteer?: boolean;
  sourceSteerId?: string | null;
  createdAtUnixMs?: number;
}

/** The daemon's message queue of one session. */
export interface QueueState {
  sessionId?: string;
  projectId?: string;
  items?: QueueItem[];
  consumptionMode?: QueueConsumptionMode;
  frozen?: boolean;
  frozenReason?: string | null;
}

export type QueueStateInput = SessionScope;

export interface QueueItemInput extends SessionScope {
  queueItemId: string;
}

export interface QueueEnqueueInput extends SessionScope, ModelTargetInput {
  /** May only be blank when there is an attachment. */
  content: string;
  attachmentIds?: string[];
  /** The message's parts in order, where it has more than text. */
  contentParts?: ChatContentPart[];
  fileReferences?: FileReference[];
  degradedFromSteer?: boolean;
  sourceSteerId?: string;
  sourceSteerRequestId?: string;
}

export interface QueueEditInput extends QueueItemInput {
  content: string;
}

export interface QueueReserveInput extends SessionScope {
  reservingRequestId: string;
}

export interface QueueReleaseInput extends SessionScope {
  queueItemIds: string[];
  reason: string;
}

export interface QueueModeInput extends SessionScope {
  mode: QueueConsumptionMode;
}

export interface QueueReorderInput extends SessionScope {
  orderedIds: string[];
}

export interface QueueResumeInput extends SessionScope, ModelTargetInput {
  spaceId?: string;
  workspaceRoot?: string;
  sharedAssetRoot?: string;
  teamId?: string;
}
