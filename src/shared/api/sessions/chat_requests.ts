import type { ChatContentPart } from './chat_content';

export interface FileReference {
  relativePath: string;
  expectedHash?: string | null;
}

/** The model that a turn asks for: a model group, or one model of a provider. */
export interface ModelTargetInput {
  groupId?: string | null;
  providerInstanceId?: string | null;
  providerName?: string | null;
  modelId?: string | null;
  wireProtocol?: string | null;
}

interface ChatTurnInput extends ModelTargetInput {
  /** Chosen by the window; it names the stream until its end. */
  requestId: string;
  sessionId: string;
  userPrompt: string;
  content?: ChatContentPart[];
  attachmentIds?: string[];
  spaceId: string;
  reasoningEffort?: string | null;
  /** Queued messages that this turn consumes. */
  queueItemIds?: string[];
}

export interface StartChatInput extends ChatTurnInput {
  projectId: string;
  mode: 'solo' | 'team';
  fileReferences?: FileReference[];
  resetModelToDefault?: boolean;
}

export type StartAssistantChatInput = ChatTurnInput;

/** Something the user says into a running turn. */
export interface SteerChatInput {
  sessionId: string;
  steerContent?: string;
  text?: string;
  parts?: ChatContentPart[];
  content?: ChatContentPart[];
  attachmentIds?: string[];
  projectId?: string;
  spaceId?: string;
  modelId?: string;
  providerName?: string;
  workspaceRoot?: string;
  sharedAssetRoot?: string;
  teamId?: string;
  source?: string;
}

/** The daemon's answer to a steer. */
export interface SteerChatAnswer {
  success?: boolean;
  sessionId?: string;
  turnId?: string;
  steerId?: string;
  outcome?: string | { status?: string; steerId?: string };
  status?: string;
}
