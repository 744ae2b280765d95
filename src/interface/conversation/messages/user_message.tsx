/*
 * Draws one message on the user's side of a conversation. Its parts are first searched for agent
 * mails; where there are some, their cards take the place of the bubble. Otherwise the parts worth
 * showing are filtered, grouped and drawn in one bubble, texts as Markdown and files as cards,
 * with a mark above it if an event sent the message. A failed sending adds its notice below in
 * either case, and the buttons there hand the whole message back to the handlers from the props.
 */
import { RotateCw, Zap } from 'lucide-react';
import { useMemo } from 'react';
import { Button } from '../../design/button';
import { parseAgentMailBlocks } from '../../messages/agent_mail';
import type { ChatMessage, FilePart, MessagePart, TextPart } from '../../messages/records/chat_message';
import { isFile, isText } from '../../messages/records/message_reading';
import { Markdown } from '../../rich_content/markdown/markdown';
import { useMessages } from '../../texts/message_formatter';
import { AgentMailCard } from '../mail/agent_mail_card';
import { FileCard } from './assistant_item';
import { speakerOf } from './message_names';
import type { MessageViewProps } from './message_props';
import { withNumberedLists } from './prose_lines';

/**
 * Whitespace alone would leave an empty bubble, and parts of other kinds have no drawing here. The
 * type guard also narrows the filtered list to what `groupFiles` accepts.
 */
const isShown = (part: MessagePart): part is FilePart | TextPart =>
  isFile(part) || (isText(part) && part.text.trim() !== '');

/** Files that came together stand together. */
function groupFiles(parts: readonly (FilePart | TextPart)[]): (TextPart | FilePart[])[] {
  // Keeps the order of the parts: file a, file b, a text and file c become [[a, b], text, [c]], so
  // a text between files separates them.
  const groups: (TextPart | FilePart[])[] = [];
  for (const part of parts) {
    // Undefined at the first part, and a bare part after a text. Neither is an array, so the next
    // file opens a new group.
    const latest = groups.at(-1);
    if (!isFile(part)) groups.push(part);
    else if (Array.isArray(latest)) latest.push(part);
    else groups.push([part]);
  }
  return groups;
}

/** The user's message, or one that came in the user's place: an event, or mails between agents. */
export function UserMessage({ message, sessionId, display, handlers }: MessageViewProps) {
  const { id, role, parts, inputMode } = message;
  const mails = useMemo(() => parseAgentMailBlocks(parts), [parts]);
  const shownParts = parts.filter(isShown);
  const speaker = speakerOf(message, display.userSenderLabel);
  // A single mail decides for the cards; `shownParts` matters only without one.
  const isMail = mails.length > 0;
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no form.
    <div
      role="group"
      className="message"
      // A mail names its sender itself.
      aria-label={isMail ? undefined : speaker}
      data-slot="message-item"
      // Messages in an agent's session that is looked into have all come in from somebody else.
      data-testid={display.hideMemberPrefix ? 'agent-session-inbound' : undefined}
      data-message-id={id}
      data-message-role={role}
      data-mail={isMail || undefined}
    >
      {mails.map((mail, index) => (
        <AgentMailCard key={`${mail.mailId}:${index}`} mail={mail} />
      ))}
      {!isMail && shownParts.length > 0 && (
        <>
          <EventSender message={message} label={speaker} />
          <div
            className="user-bubble"
            data-user-mode={inputMode === 'queue' || inputMode === 'steer' ? inputMode : 'normal'}
          >
            {groupFiles(shownParts).map((group) =>
              Array.isArray(group) ? (
                <div key={group[0]?.id} className="user-files" data-many={group.length > 1 || undefined}>
                  {group.map((part) => (
                    <FileCard key={part.id} part={part} sessionId={sessionId} />
                  ))}
                </div>
              ) : (
                <Markdown key={group.id} text={withNumberedLists(group.text)} isTyped />
              ),
            )}
          </div>
        </>
      )}
      {message.failedReason !== undefined && (
        <SendFailure message={message} reason={message.failedReason} handlers={handlers} />
      )}
    </div>
  );
}

/** Says of a message that an event has sent it. */
function EventSender({ message, label }: { message: ChatMessage; label: string }) {
  // A label that begins with this word is enough, even where `senderKind` names no event.
  if (message.senderKind !== 'event' && !label.startsWith('事件')) return null;
  return (
    <span className="message-mark" data-testid="message-sender-label" data-sender-kind="event">
      <Zap aria-hidden />
      {label}
    </span>
  );
}

interface SendFailureProps extends Pick<MessageViewProps, 'message' | 'handlers'> {
  reason: string;
}

/**
 * Drawn for an empty reason too, since the caller tests for undefined alone. The alert and the way
 * to the model settings are then left out, and retrying is all that can be offered.
 */
function SendFailure({ message, reason, handlers }: SendFailureProps) {
  const translate = useMessages();
  // Both are optional: without its handler, a button isn't drawn.
  const { onOpenModelSettings, onRetryUserMessage } = handlers;
  const { id, rawError, failedErrorCode } = message;
  return (
    <div className="send-failure" data-testid={`message-failed-${id}`} title={rawError}>
      {reason && <span role="alert">{translate('daemonAssistant.sendFailed', { reason })}</span>}
      {reason && onOpenModelSettings && (
        <Button
          size="xs"
          variant="link"
          testid={`open-model-settings-${id}`}
          onClick={() => onOpenModelSettings(failedErrorCode, message)}
        >
          {translate('chat.openModelSettings')}
        </Button>
      )}
      {onRetryUserMessage && (
        <Button
          size="xs"
          variant="destructive-outline"
          testid={`message-retry-${id}`}
          onClick={() => onRetryUserMessage(message)}
        >
          <RotateCw aria-hidden />
          {translate('common.retry')}
        </Button>
      )}
    </div>
  );
}
