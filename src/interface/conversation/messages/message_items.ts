import { isNonBlankText } from '../../../shared/api/json_value';
import type { ChatMessage, MessagePart, TextPart, ToolPart } from '../../messages/records/chat_message';
import { dividedParts } from '../../messages/records/long_text';
import { isText, isToolCall, isToolPart } from '../../messages/records/message_reading';
import { type ChannelTurnView, parseChannelToolCall } from '../../messages/tools/channel_tool_call';
import { type InlineAsk, inlineAskOfPart, isAskToolName } from '../../messages/tools/inline_ask';
import { groupReasoningParts, groupToolParts, type PartGroupItem } from '../../tool_cards/groups/part_groups';
import { foldLongText } from './long_answer';

/** The content of one place in an assistant's message. */
export type MessageItem =
  | PartGroupItem
  | { kind: 'ask'; part: ToolPart; ask: InlineAsk }
  | { kind: 'channel-turn'; part: ToolPart; view: ChannelTurnView }
  | { kind: 'folded-text'; key: string; parts: readonly TextPart[] };

export type ItemPlace = 'activity' | 'text' | 'card';

/** A finished call of a messaging or connector tool; others answer null. */
function readChannelTurn(part: ToolPart): MessageItem | null {
  const { type, state, name, resultText, isError } = part;
  const isOver = state === 'done' || state === 'success' || (type === 'tool-result' && state === undefined);
  if (!isOver) return null;
  const argumentsJson = isToolCall(part) ? part.argumentsJson : undefined;
  const view = parseChannelToolCall({ name, argumentsJson, output: resultText, state, isError });
  return !view || view.failed ? null : { kind: 'channel-turn', part, view };
}

function showAsk(item: PartGroupItem): MessageItem {
  if (item.kind !== 'single' || !isToolPart(item.part) || !isAskToolName(item.part.name)) return item;
  const found = inlineAskOfPart(item.part);
  return found ? { kind: 'ask', ...found } : item;
}

interface ItemOptions {
  isLive: boolean;
  /** Shows what was read from and sent to channels as such, not as calls of tools. */
  showsChannelTurns?: boolean;
}

/** The parts of an assistant's message as they are shown: routine calls and reasoning are folded. */
export function readMessageItems(
  parts: readonly MessagePart[],
  { isLive, showsChannelTurns = false }: ItemOptions,
): readonly MessageItem[] {
  const items: MessageItem[] = [];
  let run: MessagePart[] = [];
  const closeRun = (isStreaming: boolean) => {
    items.push(...groupReasoningParts(groupToolParts(run), isStreaming).map(showAsk));
    run = [];
  };
  for (const part of dividedParts(parts)) {
    const turn = showsChannelTurns && isToolPart(part) ? readChannelTurn(part) : null;
    if (turn) {
      closeRun(false);
      items.push(turn);
    } else run.push(part);
  }
  closeRun(isLive);
  return foldLongText(items);
}

export const keyOfItem = (item: MessageItem, index: number): string =>
  `${'key' in item ? item.key : item.part.id}:${index}`;

const partsOf = (item: MessageItem): readonly MessagePart[] => ('parts' in item ? item.parts : [item.part]);

/** Items are made anew with every change of the message; the parts tell whether there is anything to redraw. */
export function isSameItem(left: MessageItem, right: MessageItem): boolean {
  const parts = partsOf(right);
  return (
    left.kind === right.kind &&
    partsOf(left).length === parts.length &&
    partsOf(left).every((part, index) => part === parts[index]) &&
    (left.kind !== 'reasoning-group' ||
      (right.kind === 'reasoning-group' && left.isStreaming === right.isStreaming))
  );
}

export interface WordRules {
  /** Of a member at work, a conversation shows what it does, not what it says. */
  showsWords: boolean;
  /** The message ends with its error, which some texts only repeat. */
  hasError: boolean;
}

/** How an item stands among the others: as a line of activity, as text, as a card; null when it doesn't show. */
export function placeOfItem(item: MessageItem, { showsWords, hasError }: WordRules): ItemPlace | null {
  switch (item.kind) {
    case 'tool-group':
      return 'activity';
    case 'reasoning-group':
      return showsWords ? 'activity' : null;
    case 'folded-text':
      return showsWords ? 'text' : null;
    case 'single':
      break;
    default:
      return 'card';
  }
  const { part } = item;
  switch (part.type) {
    case 'tool-call':
    case 'tool-result':
      return 'activity';
    case 'tool-approval':
      return part.state === 'pending_approval' ? 'card' : 'activity';
    case 'reasoning':
    case 'thinking':
      return showsWords && part.text.trim() ? 'activity' : null;
    case 'text': {
      const text = part.text.trimStart();
      return showsWords && text && !(hasError && text.startsWith('\u26a0\ufe0f')) ? 'text' : null;
    }
    case 'image':
    case 'attachment':
    case 'status':
    case 'error':
      return 'card';
  }
}

export const hasWords = (parts: readonly MessagePart[]): boolean =>
  parts.some((part) => isText(part) && part.text !== '');

/** The words of a message, for the clipboard. */
export const copyTextOf = (parts: readonly MessagePart[]): string =>
  parts.flatMap((part) => (isText(part) && part.text) || []).join('\n\n');

/** Whether the message adds nothing but lines of tool calls, which then stand close to those around it. */
export function isPureToolMessage(
  { role, memberId }: Pick<ChatMessage, 'role' | 'memberId'>,
  parts: readonly MessagePart[],
  isInDrawer: boolean,
): boolean {
  if (role !== 'assistant') return false;
  if (memberId) {
    const isWaiting = ({ type, state }: MessagePart) =>
      type === 'tool-approval' || state === 'pending_approval';
    return !isInDrawer && !parts.some(isWaiting);
  }
  const shown = parts.filter((part) => !isText(part) || isNonBlankText(part.text));
  return shown.length > 0 && shown.every(isToolPart);
}
