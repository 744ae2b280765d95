/*
 * Turns one item of an assistant's message into the component that shows it. `AssistantItem` wraps
 * the item and decides whether to draw it again, `ItemContent` chooses by the item's kind, and
 * `PartContent` chooses by the type of a single part that is no tool's. What the items have in
 * common travels in `surroundings`, which is compared by identity: a caller that builds it anew at
 * each render has every item drawn again.
 */
import { TriangleAlert } from 'lucide-react';
import { memo, type ReactElement } from 'react';
import { plainChatError } from '../../messages/records/chat_errors';
import type {
  ChatMessage,
  ErrorPart,
  FilePart,
  MessagePart,
  StatusPart,
  ToolPart,
} from '../../messages/records/chat_message';
import { isToolPart } from '../../messages/records/message_reading';
import { toToolUiPart } from '../../messages/tools/tool_ui_part';
import { MarkdownResource } from '../../rich_content/elements/resource_renderer';
import { Markdown } from '../../rich_content/markdown/markdown';
import { useMessages } from '../../texts/message_formatter';
import type { ProviderDisplayNames } from '../../tool_cards/card/row_badges';
import { ToolCallCard } from '../../tool_cards/card/tool_call_card';
import { ToolGroup } from '../../tool_cards/groups/tool_group';
import { ReasoningBlock } from '../activity/reasoning_block';
import { ReasoningGroup } from '../activity/reasoning_group';
import { ToolApprovalCard } from '../approvals/tool_approval_card';
import { AttachmentChip } from '../cards/attachment_chip';
import { AttachmentImage } from '../cards/attachment_image';
import { isImageLikePart } from '../cards/attachment_part';
import { ChannelTurnCard } from '../cards/channel_turn_card';
import { InlineAskCard } from '../cards/inline_ask_card';
import { FoldedText } from './folded_text';
import { type ItemPlace, isSameItem, type MessageItem } from './message_items';
import type { MessageHandlers } from './message_props';
import { formatReasoningText } from './prose_lines';

/** The properties that the items of a message have in common. */
export interface ItemSurroundings
  extends Pick<ChatMessage, 'status' | 'verdict'>,
    Pick<MessageHandlers, 'onApprovalDecision' | 'onOpenAddProject'> {
  sessionId?: string;
  memberPrefix?: string;
  providerDisplayNames?: ProviderDisplayNames;
}

interface AssistantItemProps {
  item: MessageItem;
  /**
   * Written to `data-item`, where styles can tell the items apart.
   */
  place: ItemPlace;
  /**
   * Lets reasoning count as under way only at the end of a message.
   */
  isLast: boolean;
  surroundings: ItemSurroundings;
}

/** Draws an item again only when one of its parts has changed. */
export const AssistantItem = memo(
  function AssistantItem({ place, ...props }: AssistantItemProps) {
    // A property added to this component also needs a line in the comparison below, or a change of
    // it alone would leave the old picture standing.
    return (
      <div className="message-part" data-item={place}>
        <ItemContent {...props} />
      </div>
    );
  },
  (before, { item, place, isLast, surroundings }) =>
    before.place === place &&
    before.isLast === isLast &&
    before.surroundings === surroundings &&
    isSameItem(before.item, item),
);

function ItemContent({ item, isLast, surroundings }: Omit<AssistantItemProps, 'place'>) {
  const { sessionId, memberPrefix, providerDisplayNames } = surroundings;
  // A group and a single call get the same properties, so a call keeps its prefix and provider
  // names when others join it.
  const card = { sessionId, memberPrefix, providerDisplayNames, resourceComponent: MarkdownResource };
  switch (item.kind) {
    case 'tool-group':
      // `surroundings` takes the place of the message here: it carries the message's `status` and
      // `verdict`.
      return <ToolGroup toolParts={item.parts.map((part) => toToolUiPart(part, surroundings))} {...card} />;
    case 'reasoning-group':
      // A group that another item follows is shown as finished, even if it still says that it
      // streams.
      return <ReasoningGroup parts={item.parts} isStreaming={isLast && item.isStreaming} />;
    case 'ask':
      // The card keeps the answer and the draft under this id, so it must not change while the
      // question stands. `||` rather than `??` lets an empty call id give way to the part's own.
      return <InlineAskCard id={item.part.callId || item.part.id} ask={item.ask} sessionId={sessionId} />;
    case 'channel-turn':
      return <ChannelTurnCard view={item.view} />;
    case 'folded-text':
      return <FoldedText parts={item.parts} />;
    default:
      // The check also narrows the type: what is left is just what `PartContent` accepts.
      return isToolPart(item.part) ? (
        <ToolCallCard toolPart={toToolUiPart(item.part, surroundings)} {...card} />
      ) : (
        <PartContent part={item.part} isLast={isLast} surroundings={surroundings} />
      );
  }
}

interface PartContentProps {
  /**
   * Tool parts are taken out before, so the switch below needs no case for them.
   */
  part: Exclude<MessagePart, ToolPart>;
  isLast: boolean;
  surroundings: ItemSurroundings;
}

/** Its type has the compiler ask for every kind of part. */
function PartContent({ part, isLast, surroundings }: PartContentProps): ReactElement {
  const { status, sessionId, onApprovalDecision, onOpenAddProject } = surroundings;
  const { state, id } = part;
  const isStreaming = state === 'streaming';
  // A `default` here would silence the compiler: it is the missing return for an unhandled type
  // that clashes with `ReactElement`.
  switch (part.type) {
    case 'reasoning':
    case 'thinking':
      // The last reasoning part counts as under way while the message streams, even if the part
      // itself is marked 'done'. Once a text follows, `isLast` is false and the same part shows as
      // finished, whatever its state.
      return (
        <ReasoningBlock
          id={id}
          text={formatReasoningText(part.text)}
          isStreaming={isLast && (isStreaming || state === 'running' || status === 'streaming')}
          durationMs={part.durationMs}
        />
      );
    case 'tool-approval':
      return (
        <ToolApprovalCard part={part} onDecision={onApprovalDecision} onOpenAddProject={onOpenAddProject} />
      );
    case 'text':
      // Text goes by its own state alone, unlike reasoning: neither its position nor the message's
      // status matters.
      return (
        <div data-testid="assistant-text-part" data-streaming={isStreaming}>
          <Markdown text={part.text} streaming={isStreaming} streamId={id} withoutRules />
        </div>
      );
    case 'image':
    case 'attachment':
      return <FileCard part={part} sessionId={sessionId} />;
    case 'status':
    case 'error':
      return <Outcome part={part} />;
  }
}

/** A picture or another file. */
export function FileCard({ part, sessionId }: { part: FilePart; sessionId?: string }) {
  const card = isImageLikePart(part) ? (
    <AttachmentImage part={part} sessionId={sessionId} />
  ) : (
    <AttachmentChip part={part} />
  );
  // An empty note counts as none, and the card is returned without the grid around it.
  if (!part.note) return card;
  return (
    <div className="grid max-w-full gap-micro">
      {card}
      <small className="flex w-none min-w-full gap-control-tight text-warning-foreground-aa text-xs">
        <TriangleAlert aria-hidden className="mt-micro size-icon-2xs shrink-0" />
        {part.note}
      </small>
    </div>
  );
}

/** How something went that left no other trace. */
function Outcome({ part }: { part: StatusPart | ErrorPart }) {
  // An error is put into plain words first, a status shows its own text. When either comes out
  // empty, a general text keeps the line from being blank.
  const translate = useMessages();
  return part.type === 'error' ? (
    <p className="message-failure">{plainChatError(part.errorText) || translate('chat.error')}</p>
  ) : (
    <span className="message-mark">{part.text || translate('chat.statusStopped')}</span>
  );
}
