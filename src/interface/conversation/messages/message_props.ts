import type { ApprovalDecision } from '../../../shared/api/sessions/types';
import type { ChatMessage } from '../../messages/records/chat_message';
import type { ProviderDisplayNames } from '../../tool_cards/card/row_badges';

interface MessageDisplay {
  /** Who writes to the agent. */
  userSenderLabel?: string;
  /** Who answers. */
  speakerName?: string;
  providerDisplayNames?: ProviderDisplayNames;
  /** The message stands in the drawer of a member, where it says everything. */
  inDrawer?: boolean;
  hideMemberPrefix?: boolean;
  isCanonicalSummary?: boolean;
}

/** Facts that a message has to know of those around it. */
export interface MessageRun {
  isPrevTool?: boolean;
  isNextTool?: boolean;
  /** Something below says already that the turn is running. */
  suppressStreamingIndicator?: boolean;
}

export interface MessageHandlers {
  /** Applies and sends the decision. A rejection is shown to the user. */
  onApprovalDecision?(decision: ApprovalDecision): unknown;
  onRetryUserMessage?(message: ChatMessage): void;
  onOpenModelSettings?(errorCode: string | undefined, message: ChatMessage): void;
  onOpenAddProject?(): void;
}

export interface ChatMessageItemProps {
  message: ChatMessage;
  /** For messages that name none. */
  sessionId?: string;
  display?: MessageDisplay;
  run?: MessageRun;
  handlers?: MessageHandlers;
  /** Shows what was read from and sent to channels as such, not as calls of tools. */
  readableChannelTurns?: boolean;
}

/** With nothing left out. */
export type MessageViewProps = Omit<Required<ChatMessageItemProps>, 'sessionId'> & { sessionId?: string };
