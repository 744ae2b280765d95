/*
 * Draws one message by choosing the component for its role and wrapping it in an error boundary
 * and a resource scope. The ids of that scope come from the message first, then from the list or
 * the scope around it.
 */
import { memo, useMemo } from 'react';
import {
  ProjectResourceScopeProvider,
  useProjectResourceScope,
} from '../../rich_content/project_resource_scope';
import { AssistantMessage } from './assistant_message';
import { MessageBoundary } from './message_boundary';
import type { ChatMessageItemProps, MessageViewProps } from './message_props';
import { SystemNotice } from './system_notice';
import { UserMessage } from './user_message';
import './messages.css';

/**
 * One object for all left-out props keeps their identity between renders; a literal in the
 * parameter list would be new each time.
 */
const NONE = {};

/** One message of a conversation. Its files and links belong to its own session and turn. */
export const ChatMessageItem = memo(function ChatMessageItem({
  message,
  sessionId: listSessionId,
  display = NONE,
  run = NONE,
  handlers = NONE,
  readableChannelTurns = false,
}: ChatMessageItemProps) {
  const around = useProjectResourceScope();
  const { projectId, spaceId } = around ?? {};
  const sessionId = message.sessionId || listSessionId;
  // Only the scope falls back on the session around it; the view gets the id without that
  // fallback, so it may be undefined.
  const scopeSessionId = sessionId || around?.sessionId;
  const turnId = message.turnId || around?.turnId;
  // A new object here would make each reader of the context render again, even with the same ids.
  const scope = useMemo(
    () => ({ projectId, spaceId, sessionId: scopeSessionId, turnId }),
    [projectId, spaceId, scopeSessionId, turnId],
  );
  const view: MessageViewProps = { message, sessionId, display, run, handlers, readableChannelTurns };
  const Message = {
    user: UserMessage,
    system: SystemNotice,
    assistant: AssistantMessage,
    tool: AssistantMessage,
  }[message.role];
  return (
    <ProjectResourceScopeProvider value={scope}>
      <MessageBoundary message={message}>
        <Message {...view} />
      </MessageBoundary>
    </ProjectResourceScopeProvider>
  );
});
