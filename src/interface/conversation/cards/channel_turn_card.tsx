/*
 * Shows one exchange with an outside channel as a card: a heading with the channel, its kind,
 * direction and target, and a body below. The tool's name picks the title, while `kind` decides
 * about the body: the text of a reply, or a count of what was read or set. Everything comes from
 * the view that is passed in; the card keeps no state.
 */
import { MessageSquareText } from 'lucide-react';
import { Badge } from '../../design/badge';
import { ScrollBox } from '../../design/scroll_box';
import { describeInternalIdentifier } from '../../messages/names/internal_identifiers';
import type { ChannelTurnView } from '../../messages/tools/channel_tool_call';
import { type FormatMessage, useMessages } from '../../texts/message_formatter';
import type { MessageKey } from '../../texts/message_keys';
import '../../messages/tools/channel_turn.css';

/**
 * A tool that isn't listed gets the general title for reading a connector.
 */
const titles: ReadonlyMap<string, MessageKey> = new Map([
  ['connector.attach_stream', 'chat.connectorAttachStreamTitle'],
  ['chat.list', 'chat.zuliChatListTitle'],
  ['chat.history', 'chat.zuliChatHistoryTitle'],
  ['message.send', 'chat.zuliMessageSendTitle'],
]);

/**
 * For a read, the direction is that of the latest message, and may be null. Otherwise only
 * `message.send` has one; for other tools the badge is left out.
 */
function directionOf({ tool, kind, latestDirection }: ChannelTurnView): 'inbound' | 'outbound' | null {
  if (kind === 'read') return latestDirection;
  return tool === 'message.send' ? 'outbound' : null;
}

/** An exchange between the agent and a channel outside. */
export function ChannelTurnCard({ view }: { view: ChannelTurnView }) {
  const translate = useMessages();
  const { tool, family, kind, connectorId, connectorName, target } = view;
  const connector = translate('chat.channelTurnKindConnector');
  // Prefers the connector's name, then a readable form of its id, then the general word, so the
  // title always has something to fill in.
  const channel = connectorName || (connectorId && describeInternalIdentifier(connectorId)) || connector;
  const direction = directionOf(view);
  return (
    <article
      className="channel-turn"
      data-testid="channel-turn-card"
      data-channel-turn={kind}
      data-connector-id={connectorId ?? undefined}
    >
      <header>
        <MessageSquareText aria-hidden data-testid="channel-turn-icon" />
        <span data-testid="channel-turn-title">
          {translate(titles.get(tool) ?? 'chat.connectorReadTitle', { channel })}
        </span>
        <Badge size="2xs" variant="secondary" testid="channel-turn-kind">
          {family === 'zuli' ? translate('chat.channelTurnKindZuli') : connector}
        </Badge>
        {direction && (
          <Badge size="2xs" variant="info" testid="channel-turn-direction">
            {translate(direction === 'inbound' ? 'chat.channelTurnInbound' : 'chat.channelTurnOutbound')}
          </Badge>
        )}
        {target && (
          <small title={target} data-testid="channel-turn-target">
            {translate('chat.connectorTargetLabel')}
            {describeInternalIdentifier(target)}
          </small>
        )}
      </header>
      <ChannelTurnBody view={view} translate={translate} />
    </article>
  );
}

function ChannelTurnBody({ view, translate }: { view: ChannelTurnView; translate: FormatMessage }) {
  const { kind, content, messageCount: count, latestContent } = view;
  // The trimmed text only decides whether there is something to show; the content itself appears
  // with its spaces and breaks. A blank reply goes on to the count below.
  if (kind === 'reply' && content.trim()) {
    return (
      <ScrollBox className="whitespace-pre-wrap font-sans text-xs" data-testid="channel-turn-body">
        {content}
      </ScrollBox>
    );
  }
  // A read without messages still gets a body, which says that nothing was there. For the other
  // kinds a count of 0 means no body.
  if (kind !== 'read' && count === 0) return null;
  // A read of 3 messages uses the read text with 3, and another kind with 2 uses the config text.
  // With 0, which only a read can have here, the empty text replaces both.
  const counted = kind === 'read' ? 'chat.channelTurnReadCount' : 'chat.channelTurnConfigCount';
  return (
    <div data-testid="channel-turn-body">
      {translate(count > 0 ? counted : 'chat.channelTurnReadEmpty', { count })}
      {kind === 'read' && latestContent && (
        <p>
          {translate('chat.channelTurnLatest')}
          {latestContent}
        </p>
      )}
    </div>
  );
}
